/*
 * Asks which knots lie one crossing change away from a knot, and draws such steps as a graph that
 * becomes the current link. A request starts by finding the table of distances; then its numbers
 * and flags are put together, printed as a command line, and answered by `KnotDistance::Main` here
 * or by the program outside. Lists of neighbours come back as fractions, while graphs come as
 * command lines that `show_path_graph` runs with their own settings. The flags follow the table
 * kind, the zoo kind and the tangle sense at the moment of the request. The text behind the "load
 * images" button is kept beside the link and travels with it.
 */
#include "tangle/ravelix/reaction_paths.h"

#include <algorithm>
#include <numeric>
#include <optional>

#include "app/shell/modes.h"
#include "command/arguments.h"
#include "command/command.h"
#include "command/lending.h"
#include "command/parameters.h"
#include "construct/links/constructors.h"
#include "core/belongings.h"
#include "core/borrowing.h"
#include "core/files.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "knotio/collections/history.h"
#include "panel/editing/select_command.h"
#include "panel/text/txt_drawing.h"
#include "panel/toolkit/panel_window.h"
#include "render/appearance/component_colours.h"
#include "render/camera/rotate.h"
#include "render/draw/draw_function.h"
#include "render/view/link_zoom.h"
#include "render/view/stereo.h"
#include "tangle/ravelix/fraction_lists.h"
#include "tangle/ravelix/ravelix.h"
#include "tangle/ravelix/solution_display.h"
#include "tangle/solver/knot_distance.h"
#include "tangle/solver/knot_list.h"
#include "tangle/solver/rational.h"

namespace vortikal {

// Oldest first and without duplicates; `memorize_previous_rpath` keeps both rules.
std::vector<KnotPair> previous_rpath_new;
int tsolver_distance_graph = 1;
int ravelix_zoo_kind = 1;

namespace {

constexpr std::size_t kMostPairs = 6;
enum TableKind { kPlainTable = 2, kPackedTable = 4 };
int table_kind = kPackedTable;
// Goes out as the last number of a "shortest" request and into the name of the images file, so the
// two have to agree. The value 0 gives `&__3drpImages00.vxc`.
int _3drpath_pref_index = 0;

constexpr char kPackedTableFile[] = "tDistvalues3.lzwe";

/// Empty after a message.
std::string tsolver_find_distances_file() {
  // The file name and the flag in `common_flags` both come from `table_kind`, so a request can't
  // name one format and pass the file of the other.
  const std::string path =
      find_file_path(table_kind == kPlainTable ? "tDistvalues3.dat" : kPackedTableFile, FileUse::Own);
  if (path.empty())
    report_messagef("!Can't find knot distances file (%s bitfield version).",
                    table_kind == kPlainTable ? "uncompressed" : "compressed");
  else if (par.Debug)
    output_textf("Using `%s' as the distances file.\n", path.c_str());
  return path;
}

int common_flags() {
  // Computed anew for each request, so a change of the table, the pictures or the sense counts
  // from the next request on.
  return (par.Debug ? KnotDistance::kTellDistances : 0) | (table_kind == kPackedTable ? 4 : 0) |
         (ravelix_zoo_kind == 1 ? KnotDistance::kKnotFiles : 0) |
         (tangle_sense == TangleSense::Biology ? KnotDistance::kBiology : 0);
}

/// A request may come as a line: typed, or from the history.
bool construct_path_graph(const std::string& name, const std::vector<std::string>& arguments) {
  if (name == "Ravelix") return construct_answer(arguments);
  // The place follows from the order in `announce_request`: caller, p, q, table, preferences,
  // flags, counted from 0.
  constexpr std::size_t kFlagsAt = 5;
  if (name != "KnotDistance" || arguments.size() <= kFlagsAt) return false;
  // A request without this flag wants a list, not a graph. It is turned down here, and the link
  // stays as it is.
  if (!(parse_value(arguments[kFlagsAt]).integer & KnotDistance::kFindPaths)) return false;
  show_path_graph([&] { run_constructor(name, arguments); });
  return true;
}

/// No line can hold a word with a quotation mark: its pieces would run as commands. The history then shows a comment.
void remember_request(const std::string& line, const std::vector<std::string>& words) {
  std::string comment = "% construct KnotDistance";
  bool typable = true;
  for (const std::string& word : words) {
    if (word.find('"') != word.npos) typable = false;
    // Just the whole numbers go into the comment, which leaves out the two file names and with
    // them the quotation mark.
    if (parse_value(word).kind == kInteger) comment += " " + word;
  }
  // The solver's state is copied now, so that a replay finds the knots of this request and not
  // those chosen since.
  const auto choose_its_knots = [asked = tangle_solver] { tangle_solver = asked; };
  if (typable) return history_save_command(line, choose_its_knots);
  // The replay hands the words over as a list, so no line has to be split and the quotation mark
  // does no harm.
  history_save_command(comment, [=] {
    choose_its_knots();
    construct_path_graph("KnotDistance", words);
  });
}

/// Prints a request as a line and gives back its arguments. The first letter of its name is the kind of the request;
/// the numbers are two of a knot, the flags and the rest.
std::vector<std::string> announce_request(const std::string& name, const std::vector<int>& numbers,
                                          const std::string& table) {
  std::vector<std::string> words{std::to_string(kConstructorCaller)};
  for (std::size_t i = 0; i < numbers.size(); ++i) {
    // The table and the preferences go in before the third number: {17, 5, flags} becomes caller,
    // 17, 5, table, preferences, flags. `construct_path_graph` relies on this order.
    if (i == 2) words.insert(words.end(), {table, program.preferences});
    words.push_back(std::to_string(numbers[i]));
  }
  std::string line = "construct KnotDistance";
  // A word with a blank or a character that means something in a command line is put in quotes, so
  // that it stays one argument.
  for (const std::string& word : words)
    line += word.find_first_of(" \t;%>") == word.npos ? " " + word : " \"" + word + '"';
  line += " % " + name;
  // Only graphs change the link, so lists of neighbours stay out of the history. `make_3drpath`
  // takes the entry out again when the request is refused.
  if (name[0] == 'C' && ravelix_uses_programs()) remember_request(line, words);
  output_textf("%c: %s\n", name[0], line.c_str());
  if (!ravelix_uses_programs()) output_text(line + "\n");
  return words;
}

/// The outside program answers with command lines.
bool ask_outside(const std::string& name, const std::vector<int>& numbers, const std::string& table) {
  return run_constructor("KnotDistance", announce_request(name, numbers, table));
}

/// Behind the button "load images" of a graph.
struct Images {
  // Empty when no images file could be read after the graph was made; the button then writes
  // nothing.
  std::string lines;
  int edges = 0;  ///< which the lines count
  bool operator==(const Images&) const = default;
} images;

/// All graphs have this file, also those of other programs that run.
std::string images_file() {
  return text_printf("&__3drpImages%02d.vxc", _3drpath_pref_index);
}
// The text comes from memory and not from the file, which another graph may have overwritten
// since. It is written only when the button is pressed.
void write_images() {
  constexpr char kEdgesMissing[] =
      "echo *** Edges of this graph were deleted, so images would show the wrong knots: `undo' brings them back\n";
  if (images.lines.empty()) return;
  const Kept noclobber(par.noclobber, 0);  // the file is the program's own
  // With 12 edges counted and 11 components left, the file gets the message instead of the
  // commands, whose numbering no longer fits.
  write_whole_file(images_file(), link.component_count < images.edges ? kEdgesMissing : images.lines);
}

/// The lines of a graph save files of their own, for which these don't count.
struct UsersParameters {
  // The member `users` is initialised before this body runs, so it holds the user's values and not
  // the ones put in here.
  UsersParameters() { param_put_back({}); }
  // Just these values return to the user's; what else the lines have set stays for the graph.
  ~UsersParameters() {
    par.noclobber = users.noclobber, par.sview = users.sview, par.svdate = users.svdate, par.itsave = users.itsave;
    par.new_link = users.new_link, par.verbose = users.verbose, par.silent = users.silent;
  }
  const ParameterValues users = par;
};

}  // namespace

void show_path_graph(const std::function<void()>& lines) {
  end_borrowing();
  // Comes before anything touches the link, so that one undo brings back the link from before the
  // graph.
  undo_checkpoint();
  execute_command("fly follow -1");  // the user finds the view from before a flight
  const WithoutGlasses colours;
  const OwnWork own;
  const Images before = images;
  par.vscale = zoom_without_link();
  run_with_own_settings(LinesOf::Link, [&] {
    const UsersParameters users;
    component_radii = false;
    execute_command("clipplane off");
    if (program.graphics) set_draw_function("normal");
    rotate_view("identity");
    lines();
    // Read after the lines have run, since they bring the images file. The component count is
    // noted at the same moment, so that `write_images` can tell later whether edges are gone.
    images = {read_whole_file(find_file_path(images_file())).value_or(""), link.component_count};
    return select_state() == kSelectionActions;  // else there is none, after a message
  });
  if (images != before) ++belonging_edits;  // it may look like the old link
}

void findDistanceFile2021() {
  static bool found = false;
  if (found) return;
  // Looks for the packed table whatever `table_kind` says. As long as it is missing, each call
  // searches again.
  const std::string path = find_file_path(kPackedTableFile, FileUse::Own);
  found = !path.empty();
  if (found) output_textf("\nfound `%s'\n", path.c_str());
}

// An empty result can mean a refusal as well as a knot with no neighbour inside the limit; only
// the message tells them apart.
std::vector<Fraction> knots_one_step_from(int p, int q, std::optional<int> most_crossings) {
  const std::string table = tsolver_find_distances_file();
  if (table.empty()) return {};
  if (most_crossings)
    announce_request("B", {p, q, common_flags() | 1, *most_crossings}, table);
  else
    announce_request("A", {p, q, common_flags()}, table);
  // The limit isn't passed on here, although the printed request names it: the loop below applies
  // it.
  if (!KnotDistance::Main({p, q, common_flags()}, table, program.preferences)) {
    report_message("!" + knot_distance_error_text);
    return {};
  }
  const int slot = check_for_rational(p, q);
  if (slot < 0) {
    report_messagef("!rational knot %d/%d not found in database", p, q);
    return std::vector<Fraction>{};
  }
  std::vector<Fraction> found;
  for (int k : KnotDistance::neighbours_of_slot(slot)) {
    const KnotSlot& knot = RationalKnotList()[k];
    // With a limit of 6, a neighbour of 6 crossings stays and one of 7 is dropped; without a limit
    // all stay.
    if (!most_crossings || knot.crossings <= *most_crossings) found.emplace_back(knot.p, knot.q);
  }
  return found;
}

// The result says only whether the request went through. The knots themselves arrive separately,
// by way of `tsolver_reaction_pathway_data`.
bool ask_for_children(int p, int q, int most_crossings) {
  const std::string table = tsolver_find_distances_file();
  return !table.empty() && ask_outside("B", {p, q, common_flags() | 1, most_crossings}, table);
}

bool tsolver_load_zoo_dist1() {
  const RavelixState& r = tangle_solver;
  if (std::gcd(long(r.A), long(r.B)) != 1) return report_failure("!A and B must be co-prime");
  // N(A/B) is a knot for odd A and a link of two components for even A: 17/5 passes, 8/3 doesn't.
  if (r.A % 2 == 0) return report_failure("!A must be odd");
  const std::string table = tsolver_find_distances_file();
  if (table.empty()) return false;
  if (distZoo.centre == Fraction{r.A, r.B}) return true;
  // Emptied before the request, centre included, so that a failure isn't taken for a finished list
  // the next time.
  distZoo = {};
  if (ravelix_uses_programs())
    ask_outside("A", {r.A, r.B, common_flags()}, table);
  else
    distZoo.fractions = knots_one_step_from(r.A, r.B, std::nullopt);
  // The program outside has to have filled the list by now, since its centre is noted only for a
  // list that holds something.
  if (distZoo.fractions.empty()) return false;
  distZoo.centre = {r.A, r.B};
  return true;
}

void make_3drpath(const CommandWords& line) {
  const std::string table = tsolver_find_distances_file();
  if (table.empty()) return report_message("!no way!");
  int flags = common_flags() | KnotDistance::kFindPaths | (tsolver_distance_graph == 1 ? KnotDistance::kFlat : 0);
  std::vector<int> numbers;
  const char* name = "C1";
  // `count` is the number of the last word, with the command itself as word 0. So "ravelix 3drp 17
  // 5" ends at 3 and names one knot without a keyword.
  if (line.count() <= 3) {
    numbers = {whole_number(line, 2), whole_number(line, 3), flags};
  } else if (match_abbrev(line.word(2), "neighbours")) {
    name = "C2";
    numbers = {whole_number(line, 3), whole_number(line, 4), flags | KnotDistance::kNeighbours};
  } else if (match_abbrev(line.word(2), "shortest")) {
    name = "C3";
    // With just two numbers after "shortest" they are places in the list of knots; with four they
    // are the fractions A/B and Z/V.
    flags |= KnotDistance::kShortest | (line.count() == 4 ? KnotDistance::kSlotNumbers : 0);
    numbers = {whole_number(line, 3), whole_number(line, 4), flags,
               whole_number(line, 5), whole_number(line, 6), _3drpath_pref_index};
  } else {
    return;
  }
  const std::vector<std::string> words = announce_request(name, numbers, table);
  // Asked first in any case: a request that is refused leaves what is shown.
  const bool good = KnotDistance::Main(numbers, table, program.preferences);
  if (good && interaction_mode() != kViewing) set_interaction_mode(kViewing);
  // A copy, so that running the commands can't change the list that is being stepped through.
  const std::vector<std::string> script = knot_distance_script;
  const auto lines = [&] {
    if (ravelix_uses_programs())
      run_constructor("KnotDistance", words);
    else
      for (const std::string& command : script) execute_command(command);
    if (good && flags & KnotDistance::kFlat && flags & KnotDistance::kShortest)
      zoom_out_for_link(0.71, 0.9);  // the labels lie in the window, between its titles and buttons
  };
  // A refused request runs its lines without the checkpoint and the new settings, since no graph
  // will replace the link.
  good ? show_path_graph(lines) : lines();
  if (!ravelix_uses_programs() && !knot_distance_error_text.empty()) report_message("!" + knot_distance_error_text);
  if (!good && ravelix_uses_programs()) execute_command("history delete last");  // which has noted the request
}

// N(1/1) is the unknot, so the path to it is an ordinary "shortest" request that ends at 1/1.
void tsolver_reaction_path() {
  tangle_solver.Z = tangle_solver.V = 1;
  set_tangle_solver2_button();
  execute_commandf("rave 3dr short %d %d 1 1", tangle_solver.A, tangle_solver.B);
}

void memorize_previous_rpath(const KnotPair& pair) {
  // A pair that is already there keeps its place and doesn't move to the end.
  if (std::ranges::find(previous_rpath_new, pair) != previous_rpath_new.end()) return;
  // The oldest pair makes room: after pairs 1 to 6, a seventh leaves 2 to 7.
  if (previous_rpath_new.size() == kMostPairs) previous_rpath_new.erase(previous_rpath_new.begin());
  previous_rpath_new.push_back(pair);
  update_control_panel();
}
void load_previous_rpath_new(int k) {
  if (k < 0 || k >= std::ssize(previous_rpath_new)) return;
  // Copies the four numbers before the command runs, because a path that is shown may change the
  // list.
  const auto [A, B, Z, V] = previous_rpath_new[k];
  execute_commandf("ravelix 3drp short %d %d %d %d", A, B, Z, V);
}

// Affects the next request; what has been drawn or listed already stays. An unknown word leaves
// the choice as it was.
void choose_distance_table(const CommandWords& line) {
  if (match_abbrev(line.word(2), "comp"))
    table_kind = kPackedTable;
  else if (match_abbrev(line.word(2), "uncomp"))
    table_kind = kPlainTable;
  else
    report_message("!Unknown option, use one of: comp  uncomp");
}

void register_path_graph_files() {
  construct_something_else = construct_path_graph;
  text_button_pressed = write_images;
  // The images belong to one graph, so they are handed over and taken back together with its link.
  lend_with_link([] { return images; },
                 [](const Images& other) {
                   if (interaction_mode() == kRelaxing) set_interaction_mode(kViewing);  // the run is the graph's
                   images = other;
                 });
}

}  // namespace vortikal
