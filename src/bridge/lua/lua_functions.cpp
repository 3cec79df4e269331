/*
 * Gives scripts the functions through which they drive the program: commands and their output,
 * parameters, text and files, components of the link, and input. Each is the same C function,
 * call_function, in a closure that holds a row number of the table `functions`. run_function
 * checks the number of arguments, copies them into a Call under protection, lets the C++ function
 * of that row work on the copies, and puts results or an error on the stack in a second protected
 * step. A Lua error is passed on only at the very end, when the C++ objects are gone.
 */
#include "bridge/lua/lua_functions.h"

// GCC 12 finds fault with its own <regex> when the sanitizers are on.
#pragma GCC diagnostic ignored "-Wmaybe-uninitialized"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <iterator>
#include <optional>
#include <regex>

#include "app/shell/display.h"
#include "app/shell/modes.h"
#include "bridge/lua/lua_engine.h"
#include "bridge/lua/lua_hooks.h"
#include "bridge/lua/lua_protect.h"
#include "command/command.h"
#include "command/trust.h"
#include "core/files.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "platform/process.h"
#include "scenery/objects/loading.h"

namespace vortikal {

namespace {

constexpr std::string_view kBlanks = " \n\r\t\f\v";

// An argument copied out of Lua, in each form it has. The number 12 fills text, truth and number,
// and the string "12" does the same; `true` fills only truth. An empty field means that the value
// has no such form.
struct Argument {
  std::optional<std::string> text;  // of strings and numbers
  bool truth = false;
  std::optional<double> number;
  std::optional<std::vector<Vector3>> points;  // of tables
};
/// What a function makes of other arguments than strings, numbers and booleans.
enum class Reads { Nothing, Points, AnyText };

/// One call of the program by a script.
struct Call {
  lua_State* L;
  std::vector<Argument> arguments;
  std::vector<LuaValue> results;
  std::string error;  // not empty: becomes a Lua error

  int count() const { return int(arguments.size()); }
  /// The text of an argument, "" when it isn't there; nothing after a message for another kind of value.
  std::optional<std::string> text(int n) const {
    // A missing argument reads as "" and not as a failure, so functions with optional arguments,
    // such as choose_value, need no test of their own.
    if (n >= count()) return "";
    if (!arguments[n].text) report_message("!was expecting a string");
    return arguments[n].text;
  }
};

// Commands.

std::string trim(std::string_view text) {
  return string_trim(text, kBlanks);
}

// A single line is run as it stands. Several are trimmed and run one after another, and once the
// user interrupts the rest are skipped.
void run_lines(Call& call, const std::string& text) {
  if (text.find('\n') == text.npos)
    execute_command(text);
  else
    for (const std::string& line : string_split(text, "\n", false))
      if (!user_interrupt_requested()) execute_command(trim(line));
  if (lua_settings.stack_check) lua_print_stack(call.L);
}

void execute_plain(Call& call) {
  if (const auto text = call.text(0)) run_lines(call, *text);
}
/// The last argument is the command text; ARG1, ARG2 and so on in it stand for the others.
void execute_with_arguments(Call& call) {
  // The table demands at least one argument, so this is 0 or more.
  const int last = call.count() - 1;
  std::optional<std::string> text = call.text(last);
  if (!text) return;
  // From the highest number down: ARG12 has to be replaced before ARG1, which would otherwise
  // match its first four characters and leave the 2 behind.
  for (int i = last; i >= 1; --i) {
    const std::optional<std::string>& value = call.arguments[i - 1].text;
    // Doesn't stop the command. With a table as second argument, ARG2 becomes INVALID2 after the
    // message.
    if (!value) report_messagef("argument #%d passed to executeVX() is invalid", i);
    const std::string number = std::to_string(i);
    text = string_replace_all(*text, "ARG" + number, value ? *value : "INVALID" + number);
  }
  run_lines(call, *text);
}

/// The arguments as they are, so that names may hold any character; nothing after a message.
std::vector<std::string> all_texts(const Call& call) {
  std::vector<std::string> texts;
  for (int i = 0; i < call.count(); ++i) {
    const std::optional<std::string> text = call.text(i);
    if (!text) return {};
    texts.push_back(*text);
  }
  return texts;
}
void run_words(Call& call) {
  // The table asks for one argument or more, so an empty list means that all_texts has already
  // given its message.
  if (const std::vector<std::string> words = all_texts(call); !words.empty()) run_command(CommandWords(words));
}
/// Answers with the program's exit status and what it printed; -1 when it didn't come to its end.
void run_outside_program(Call& call) {
  const std::vector<std::string> words = all_texts(call);
  if (words.empty()) return;
  const ProcessResult result = run_program(words);
  call.results = {result.started && !result.interrupted ? result.status : -1, result.output};
}

/// The complete lines that a command prints.
std::vector<std::string> capture_lines(const std::string& command) {
  const OutputCapture capture;
  execute_command(command);
  std::vector<std::string> lines = string_split(capture.text(), "\n", false);
  // The output "a\nb\n" splits into a, b and an empty piece, which is taken off. In "a\nb" the
  // unfinished b is dropped in the same way.
  if (!lines.empty()) lines.pop_back();  // what follows the last line end
  return lines;
}
std::vector<std::string> words_of(const std::string& line) {
  return string_split(trim(line), " ");
}

void capture(Call& call) {
  const auto command = call.text(0);
  if (!command) return;
  const std::vector<std::string> lines = capture_lines(*command);
  // A command that prints no complete line gives no result, which an assignment in Lua sees as
  // nil. capture_words does the same, while capture_all_lines answers with an empty table.
  if (!lines.empty()) call.results.push_back(trim(lines[0]));
}
// The key of the first word is all that differs between tcaptureVX, which counts from 0, and
// lcaptureVX, which counts from 1.
void capture_words(Call& call, int first_key) {
  const auto command = call.text(0);
  if (!command) return;
  const std::vector<std::string> lines = capture_lines(*command);
  if (!lines.empty()) call.results.push_back(LuaWords{words_of(lines[0]), first_key});
}
void capture_all_lines(Call& call) {
  const auto command = call.text(0);
  if (!command) return;
  std::vector<LuaWords> answer;
  for (const std::string& line : capture_lines(*command)) answer.push_back({words_of(line)});
  call.results.push_back(answer);
}

// Runs the command `param` and reads the value from the first line it prints, as in "vscale =
// 0.45". Failures come back as ordinary texts, "missing argument" or "unknown", and not as Lua
// errors, so a script has to compare.
LuaValue parameter_value(const std::string& name) {
  if (name.empty()) return "missing argument";
  const OutputCapture capture;
  run_command({"param", name});
  const std::string& text = capture.text();
  const std::string line = text.substr(0, text.find('\n'));
  const std::size_t sign = line.find(" = ");
  if (sign == line.npos) return "unknown";
  const std::string value = line.substr(sign + 3);
  if (value == "true" || value == "on") return true;
  if (value == "false" || value == "off") return false;
  // A point makes it a floating number, so 2.0 and 2 reach Lua as different kinds.
  if (value.find('.') != value.npos) return std::atof(value.c_str());
  // Base 0 also reads 0x1F as 31 and 010 as 8. A value that is a word gives 0.
  return std::strtoll(value.c_str(), nullptr, 0);
}
void read_parameter(Call& call) {
  if (const auto name = call.text(0)) call.results.push_back(parameter_value(trim(*name)));
}

// Text and files.

void echo(Call& call) {
  // Line ends at the end are cut down to one, so "a\n\n" prints as "a\n". If there is nothing else
  // in the text, the search gives npos, npos + 1 wraps to 0, and an empty line is printed.
  if (const auto text = call.text(0)) output_text(text->substr(0, text->find_last_not_of('\n') + 1) + "\n");
}
/// Lua's own `print`, which would not reach the Command Window.
void print(Call& call) {
  // Reads::AnyText in the table has filled in the text of tables and nil as well. The address
  // tells which argument is the first and gets no tab.
  std::string line;
  for (const Argument& argument : call.arguments)
    line += (&argument == &call.arguments.front() ? "" : "\t") + argument.text.value_or("");
  output_text(line + "\n");
}
void show_written(Call& call) {
  // The texts are gathered before the first is printed, so one unsuitable argument leaves nothing
  // written at all.
  for (const std::string& text : all_texts(call)) output_text(text);
}
void seconds(Call& call) {
  call.results.push_back(lua_settings.watch.seconds());
}

/// Lua writes 1e15 as "1e+15", which is no 1.
long long whole_number(const Argument& argument) {
  // Only a text with a point or an exponent goes through the double, and only below 9e18, where it
  // fits a long long. Plain digits are read as they are: 9007199254740993 keeps its last digit,
  // which a double would lose.
  const bool fraction = argument.text->find_first_of(".eE") != std::string::npos;
  return fraction && argument.number && std::abs(*argument.number) < 9e18 ? static_cast<long long>(*argument.number)
                                                                          : std::atoll(argument.text->c_str());
}
// Leaves the work to C's printf, but only after the format is known to hold exactly one conversion
// that suits a number. With %s or a second conversion printf would read arguments that aren't
// there, so such a format becomes a Lua error.
void format_number(Call& call) {
  auto format = call.text(0);
  const auto value = call.text(1);
  if (!format || !value) return;
  // %lf and %ld are what C programmers write; the length of the number is chosen here.
  static const std::regex lengths("(%%)|(%[-+ #.0-9]{0,12})l+");
  *format = std::regex_replace(*format, lengths, "$1$2");
  std::string text;
  if (format_has_one_conversion(*format, "dixX")) {
    // Steps over each doubled %% to the real conversion and puts "ll" before its letter, because
    // whole_number gives a long long: "100%% %5d" becomes "100%% %5lld".
    std::size_t sign = format->find('%');
    while ((*format)[sign + 1] == '%') sign = format->find('%', sign + 2);
    format->insert(format->find_first_of("dixX", sign), "ll");
    text = text_printf(format->c_str(), whole_number(call.arguments[1]));
  } else if (format_has_one_conversion(*format, "eEfFgG")) {
    text = text_printf(format->c_str(), call.arguments[1].number.value_or(std::atof(value->c_str())));
  } else {
    return void(call.error = "bad format `" + *format + "', it must hold one number");
  }
  // A longer text is cut off at 799 bytes without a message.
  call.results.push_back(text.substr(0, 799));
}

void write_file(Call& call) {
  const auto name = call.text(0), text = call.text(1);
  if (name && text) write_whole_file(*name, *text);
}
/// Lua's own `os.tmpname` makes files that stay when a script is interrupted, in a folder open to all.
void temporary_name(Call& call) {
  // Where files may not be written there is no result, and the script gets nil instead of a name.
  if (may_write_files()) call.results.push_back(make_temp_name());
}

/// Scripts end the program in the orderly way too.
void exit_from_script(Call& call) {
  // No argument means status 0. Numbers are rounded, a text that is no number counts as 0, true
  // gives 0 and false gives 1. The second argument that Lua allows is accepted and ignored.
  const Argument status = call.count() ? call.arguments[0] : Argument{.text = "0", .number = 0, .points = {}};
  exit_program(status.text ? round_to_int(status.number.value_or(0)) : !status.truth);
}

/// The expression that stands for a pattern with * and ?.
std::string glob_expression(std::string pattern) {
  static const std::string letter = R"([A-Za-z0-9_\-\ \.])";
  // The rows are applied one after another to the whole pattern: six question marks become a class
  // with {5} and one more class. Runs of * are first made into one, as each would become a repeat
  // of its own and matching would have to try every way of dividing a name among them.
  const std::pair<const char*, std::string> table[] = {{"*", letter + "*"},
                                                       {"?????", letter + "{5}"},
                                                       {"????", letter + "{4}"},
                                                       {"???", letter + "{3}"},
                                                       {"??", letter + "{2}"},
                                                       {"?", letter},
                                                       {".", "\\."}};
  while (pattern.find("**") != pattern.npos) pattern = string_replace_all(pattern, "**", "*");
  for (const auto& [from, to] : table) pattern = string_replace_all(pattern, from, to);
  return pattern;
}
void list_folder(Call& call) {
  const auto pattern = call.text(0);
  if (!pattern) return;
  std::optional<std::regex> wanted;
  if (call.count() == 1) {
    const std::string expression = glob_expression(*pattern);
    if (par.verbose >= 2) output_textf("regex is >>%s<<\n", expression.c_str());
    // Signs that the table doesn't replace keep their meaning in a regular expression, so a
    // pattern such as a lone "(" makes std::regex throw.
    try {
      wanted.emplace(expression);
    } catch (const std::regex_error&) {
      call.error = "bad pattern `" + *pattern + "'";
      return;
    }
  }
  LuaWords names{list_directory(".")};
  // regex_match wants the whole name to fit, not just a part of it. Without an argument there is
  // no expression and every name stays.
  if (wanted) std::erase_if(names.words, [&](const std::string& name) { return !std::regex_match(name, *wanted); });
  call.results.push_back(names);
}

// The link.

void add_scenery(Call& call) {
  if (const auto text = call.text(0)) scenery_add_eobj_from_string(*text);
}

void add_points_as_component(Call& call) {
  if (!call.arguments[0].points) return report_message("!was expecting a table");
  const std::vector<Vector3>& points = *call.arguments[0].points;
  // read_point marks what it can't read with NaN, and this is where such points are found and
  // refused.
  const auto finite = [](const Vector3& p) { return std::isfinite(p.x) && std::isfinite(p.y) && std::isfinite(p.z); };
  if (points.empty() || !std::all_of(points.begin(), points.end(), finite))
    return report_message("!a component needs points with numbers x, y and z");
  static int counter = 0;
  // Closed by default; a second argument decides by its truth value. Fewer than three points stay
  // open in any case.
  const bool closed = points.size() >= 3 && (call.count() < 2 || call.arguments[1].truth);
  // The number goes up only when the component was added, so failures leave no gaps in the names.
  if (append_component(points, closed)) link.name = "Knot #" + std::to_string(++counter);
}

void read_component(Call& call) {
  // Checks all the arguments first, because the function `integer` below reads their numbers
  // without a test.
  for (const Argument& argument : call.arguments)
    if (!argument.number) return report_message("!was expecting a number");
  const auto integer = [&](int n, int otherwise) {
    return n < call.count() ? round_to_int(*call.arguments[n].number) : otherwise;
  };
  const int index = integer(0, 0);
  if (!valid_component(index)) return report_messagef("!no component with index %d", index);
  const ComponentRecord& component = link.component[index];
  const int beads = component.beads();
  int first = integer(1, 1), last = integer(2, -1);
  // Beads count from 1, or from the end when negative: with 10 beads, -1 becomes 10 and -3 becomes
  // 8. The range is tested before the conversion, so both ends lie in 1 to beads afterwards. A
  // component without beads is refused here too, since the default 1 is already too large.
  for (int* place : {&first, &last}) {
    if (*place == 0 || *place > beads || *place < -beads)
      return report_messagef("!bad index of %d, must be in [1, %d] or [-1, %d]", *place, beads, -beads);
    if (*place < 0) *place += beads + 1;
  }
  std::vector<Vector3> points;
  // Goes backwards when first lies after last: 8 and 5 give the beads 8, 7, 6 and 5. Stopping at
  // last + step keeps both ends in.
  for (int i = first, step = first <= last ? 1 : -1; i != last + step; i += step)
    points.push_back(link.position[component.first + i - 1]);
  call.results.push_back(points);
}

// Picks one value with a chance in proportion to its weight; without weights all are equally
// likely. An empty delimiter means a comma if the values hold one, else a blank. Errors are
// returned as texts in place of a value.
std::string choose(const std::string& values_text, const std::string& weights_text, std::string delimiter) {
  if (delimiter.empty()) delimiter = values_text.find(',') == values_text.npos ? " " : ",";
  const std::vector<std::string> values = string_split(values_text, delimiter);
  if (values.empty()) return "bad data t";
  std::vector<double> weights(values.size(), 1);
  if (!weights_text.empty()) {
    weights.clear();
    for (const std::string& weight : string_split(weights_text, delimiter))
      weights.push_back(std::atof(weight.c_str()));
    if (weights.empty()) return "bad data p";
  }
  double sum = 0;
  for (double weight : weights) {
    // Written as a negation so that NaN is refused too.
    if (!(weight > 0)) return "non positive value";
    sum += weight;
  }
  if (weights.size() != values.size())
    return "size mismatch " + std::to_string(weights.size()) + " != " + std::to_string(values.size());
  // With the weights 1, 2 and 1 the sum is 4. A draw of 2.5 isn't below 1, so 1 is taken off; the
  // remaining 1.5 is below 2, and the second value is chosen.
  double draw = random_real_range(0, sum);
  for (std::size_t i = 0; i < values.size(); ++i) {
    if (draw < weights[i]) return values[i];
    draw -= weights[i];
  }
  // Reached when rounding in the subtractions leaves a rest that no weight covers.
  return values.back();
}
void choose_value(Call& call) {
  if (call.count() < 1 || call.count() > 3) return report_message("!expecting 1, 2 or 3 arguments");
  const auto values = call.text(0), weights = call.text(1), delimiter = call.text(2);
  if (values && weights && delimiter) call.results.push_back(choose(*values, *weights, *delimiter));
}

// Input.

void handle_mouse(Call& call) {
  const auto action = call.text(0);
  if (!action) return;
  // Without an argument the action is "", so the count is what tells the wish to turn everything
  // off. The actions below only add to what is already handled.
  if (call.count() == 0) {
    lua_input.mouse = lua_input.motion = lua_input.passive = false;
    set_passive_motion_handler(nullptr);
    output_text("all mouse handling turned off\n");
  } else if (*action == "mouse") {
    lua_input.mouse = true;
    output_text("handling mouse\n");
  } else if (*action == "motion") {
    lua_input.motion = true;
    output_text("handling mouse motion\n");
  } else if (*action == "passive") {
    lua_input.passive = true;
    set_passive_motion_handler(lua_passive_motion_func);
    output_text("handling mouse passive motion\n");
  } else {
    report_messagef("!unknown action `%s'", action->c_str());
  }
}
void handle_keyboard(Call& call) {
  const auto action = call.text(0);
  if (!action) return;
  if (call.count() && *action != "keyboard") return report_messagef("!unknown action `%s'", action->c_str());
  lua_input.keyboard = call.count();
  if (par.verbose >= 2) output_text(call.count() ? "handling keyboard\n" : "keyboard handling turned off\n");
}
/// There is no device that tracks hands.
void finger_tips(Call& call) {
  // An empty table and not nil, so a script that loops over the answer simply does nothing.
  call.results.push_back(std::vector<Vector3>());
}

// One row of the table below. run_function enforces the bounds on the arguments, and some of the
// functions index arguments without a test because of `fewest`.
struct Function {
  const char* name;
  int fewest, most;  // arguments
  void (*run)(Call& call);
  Reads reads = Reads::Nothing;
  const char* table = "_G";  // that holds it
};
constexpr int kAny = 1022;
// The position of a row is stored in its closure, and registration goes through the whole table,
// so a new row is all that a new function needs. Rows named like a function of Lua's own, such as
// print or os.exit, take its place.
const Function functions[] = {
    {"executeVX_orig", 1, 1, execute_plain},
    {"executeVX", 1, kAny, execute_with_arguments},
    {"captureVX", 1, 1, capture},
    {"tcaptureVX", 1, 1, [](Call& call) { capture_words(call, 0); }},
    {"lcaptureVX", 1, 1, [](Call& call) { capture_words(call, 1); }},
    {"mlcaptureVX", 1, 1, capture_all_lines},
    {"echoVX", 1, 1, echo},
    {"paramVX", 1, 1, read_parameter},
    {"timeVX", 0, 0, seconds},
    {"sprintfVX", 2, 2, format_number},
    {"fprintfVX", 2, 2, write_file},
    {"sceneryVX", 1, 1, add_scenery},
    {"addComponentVX", 1, 2, add_points_as_component, Reads::Points},
    {"getComponentVX", 1, 3, read_component},
    {"chooseVX", 0, kAny, choose_value},
    {"mouseVX", 0, 1, handle_mouse},
    {"dirVX", 0, 1, list_folder},
    {"keyboardVX", 0, 1, handle_keyboard},
    {"fingerTipsVX", 0, 0, finger_tips},
    {"commandVX", 1, kAny, run_words},
    {"runVX", 1, kAny, run_outside_program},
    {"print", 0, kAny, print, Reads::AnyText},
    {"write", 0, kAny, show_written, Reads::Nothing, "io"},
    {"tmpname", 0, 0, temporary_name, Reads::Nothing, "os"},
    {"exit", 0, 2, exit_from_script, Reads::Nothing, "os"},
};

// Between Lua and the functions.

/// The point on top of the stack. A missing coordinate is 0, but one that is no number, or a point without any, NaN.
void read_point(lua_State* L, std::vector<Vector3>& points) {
  Vector3 point;
  bool found = false;
  for (const auto& [name, coordinate] : {std::pair("x", &point.x), {"y", &point.y}, {"z", &point.z}}) {
    // A value that is no table, such as the number 5, leaves at once with nothing found and so
    // becomes a point with NaN.
    if (!lua_istable(L, -1)) break;
    const int kind = lua_getfield(L, -1, name);
    found |= kind != LUA_TNIL;
    *coordinate = kind == LUA_TNIL || lua_isnumber(L, -1) ? lua_tonumber(L, -1) : NAN;
    lua_pop(L, 1);
  }
  if (!found) point.x = NAN;
  points.push_back(point);
}
/// The list first to last, then what else the table holds.
void read_points(lua_State* L, int table, std::vector<Vector3>& points) {
  constexpr lua_Integer kMostPoints = 10'000'000;  // a table can claim any length
  const lua_Integer length = luaL_len(L, table);
  if (length > kMostPoints) luaL_error(L, "too many points");
  for (lua_Integer i = 1; i <= length; ++i) {
    lua_geti(L, table, i);
    read_point(L, points);
    lua_pop(L, 1);
  }
  // lua_next visits the list once more, so entries with an integer key from 1 to length are passed
  // over. A table {p, q, extra = r} gives p, q and r; further entries with other keys come in no
  // fixed order.
  for (lua_pushnil(L); lua_next(L, table); lua_pop(L, 1)) {
    const bool listed = lua_isinteger(L, -2) && lua_tointeger(L, -2) >= 1 && lua_tointeger(L, -2) <= length;
    if (!listed) read_point(L, points);
  }
}
// Writes into an Argument that the caller owns outside the protected call, so an error halfway
// leaves no object here without its destructor.
void read_argument(lua_State* L, int i, Reads reads, Argument& argument) {
  argument.truth = lua_toboolean(L, i);
  if (lua_isnumber(L, i)) argument.number = lua_tonumber(L, i);
  if (reads == Reads::Points && lua_istable(L, i)) read_points(L, i, argument.points.emplace());
  if (reads != Reads::AnyText && !lua_isstring(L, i)) return;
  std::size_t length;
  // Pushes the text as a new value, which is popped below, and leaves the argument itself
  // unchanged. For tables it may run a __tostring of the script.
  const char* text = luaL_tolstring(L, i, &length);
  argument.text.emplace(text, length);
  lua_pop(L, 1);
}

/// Runs one of the functions; its results, or with false an error value, are on the stack then.
bool run_function(lua_State* L, const Function& function) {
  const int count = lua_gettop(L);
  if (count < function.fewest || count > function.most) {
    // A wrong number of arguments gives a message and no results instead of a Lua error, so the
    // script goes on.
    report_messagef("!wrong number of arguments (%d) for %s command", count, function.name);
    lua_settop(L, 0);
    return true;
  }
  Call call{L, std::vector<Argument>(std::size_t(count)), {}, {}};
  // lua_protect uses up the values it is given, so it gets copies and the arguments stay in place
  // while the function runs.
  for (int i = 1; i <= count; ++i) lua_pushvalue(L, i);
  const auto read = [&](lua_State* L) {
    for (int i = 1; i <= count; ++i) read_argument(L, i, function.reads, call.arguments[i - 1]);
    return 0;
  };
  if (lua_protect(L, count, 0, read) != LUA_OK) return false;

  {
    const Kept running(lua_vm_of(L).running, L);  // calls from the program go to the coroutine that called it
    function.run(call);
  }
  // Looked at after the function has returned, so that an interrupt during a long command stops
  // the script as well and not just that command.
  if (lua_must_stop(lua_vm_of(L))) call.error = "interrupted";

  // Clears the arguments away, as call_function takes everything on the stack for results.
  lua_settop(L, 0);
  const auto answer = [&](lua_State* L) {
    if (!call.error.empty()) {
      // Level 2 looks past the protected function and call_function, so the message names the line
      // of the script.
      luaL_where(L, 2);
      lua_pushstring(L, call.error.c_str());
      lua_concat(L, 2);
      return lua_error(L);
    }
    for (const LuaValue& result : call.results) lua_push_value(L, result);
    return int(call.results.size());
  };
  return lua_protect(L, 0, LUA_MULTRET, answer) == LUA_OK;
}

/// Raises errors only when no C++ object is left.
int call_function(lua_State* L) {
  // Makes room for the second copy of the arguments that run_function pushes, since Lua grants a C
  // function only LUA_MINSTACK free places.
  luaL_checkstack(L, lua_gettop(L) + LUA_MINSTACK, "too many arguments");
  // The row number from register_lua_functions. A script can change it through debug.setupvalue,
  // so it is kept within the table.
  const lua_Integer number =
      std::clamp<lua_Integer>(lua_tointeger(L, lua_upvalueindex(1)), 0, std::ssize(functions) - 1);
  bool done = false;
  // Stops C++ exceptions here, as they must not travel through the frames of Lua. If one came,
  // `done` is still false and the script gets a Lua error instead.
  if (!run_guarded(
          "lua", [&] { done = run_function(L, functions[number]); }, Tells::Nothing))
    return luaL_error(L, user_interrupt_requested() ? "interrupted" : "not enough memory for `%s'",
                      functions[number].name);
  return done ? lua_gettop(L) : lua_error(L);
}

}  // namespace

// Needs the tables io and os, so luaL_openlibs must have run on this state before.
void register_lua_functions(lua_State* L) {
  for (std::size_t i = 0; i < std::size(functions); ++i) {
    lua_getglobal(L, functions[i].table);
    lua_pushinteger(L, lua_Integer(i));
    // The closure takes the number off the stack as its one upvalue; lua_setfield then takes the
    // closure, and the table is popped last.
    lua_pushcclosure(L, call_function, 1);
    lua_setfield(L, -2, functions[i].name);
    lua_pop(L, 1);
  }
}

// Does for C++ callers what captureVX does for scripts, but answers "" when the command prints no
// complete line.
std::string capture_command_output(const std::string& command) {
  const std::vector<std::string> lines = capture_lines(command);
  return lines.empty() ? "" : trim(lines[0]);
}

}  // namespace vortikal
