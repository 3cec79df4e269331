/*
 * Computes the HOMFLY polynomial of the loaded link, with Lua scripts in a named state or, in
 * legacy mode, with an external program. Both ways read the same text from crossing_data, and the
 * command checks the link before either starts. The settings last from one command to the next;
 * apart from the legacy switch they steer the external program and the display of its answer.
 * Identification runs another script in the same Lua state.
 */
#include "dynamics/invariants/homfly.h"

#include <algorithm>

#include "bridge/lua/lua_engine.h"
#include "command/command.h"
#include "command/options.h"
#include "command/trust.h"
#include "core/files.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"
#include "dynamics/measures/crossings.h"
#include "dynamics/measures/data_recording.h"
#include "panel/pages/panel_command.h"
#include "platform/process.h"

namespace vortikal {

namespace {

// Plain prints the program's text as it is, Mathematica wraps it in a Factor expression, and
// OneLine puts it between two @ signs.
enum class Layout { Plain, Mathematica, OneLine };

struct {
  bool legacy = false;  ///< our own program is called directly, and no Lua script
  std::string executable = "homfly";
  bool local = false;  ///< it lies in the current folder
  Layout layout = Layout::Plain;
  std::string bad_prefix;  ///< links that the program fails on are saved under this name and a number
  int bad_count = 0;
} settings;
// One slot and no stack: a second push overwrites the first, and a pop without a push sets
// projection Z and the plain layout.
struct {
  XingProjection projection = XingProjection::Z;
  Layout layout = Layout::Plain;
} saved;

void homfly_crash_cleanup() {
  alert_dialog("Auxilary program `homfly' may have crashed,                  remove core file?", "Yes", "No");
  output_text("You will probably want to remove the file `core'.\n");
  // The number grows with each failure, so the prefix bad gives bad0.k, then bad1.k. An empty
  // prefix saves nothing.
  if (!settings.bad_prefix.empty())
    run_command({"save", settings.bad_prefix + std::to_string(settings.bad_count++) + ".k"});
}

/// Shows the polynomial in the chosen layout; a plain one is also recorded.
void show_polynomial(std::string polynomial) {
  switch (settings.layout) {
    case Layout::Plain:
      output_text(polynomial);
      // The unknot is recorded without its newline, as a bare 1.
      data_record_string('h', polynomial == "1\n" ? "1" : polynomial);
      break;
    case Layout::Mathematica:
      output_text("CForm [Factor [" + polynomial + "]]\n");
      break;
    case Layout::OneLine:
      output_text("@" + newlines_to_blanks(polynomial) + "@\n");
      break;
  }
}

/// Runs the program on a diagram; false after a message.
bool ask_program(const std::string& diagram) {
  // A local program is named by its relative path and not searched for.
  const std::string path =
      settings.local ? "./" + settings.executable : find_file_or_complain(settings.executable, FileUse::Execute);
  if (path.empty() || !may_start_programs()) return false;
  if (par.Debug) output_text("Trying command:\n" + path + " -stdin -quiet -vx\n\n");
  const ProcessResult result = run_program({path, "-stdin", "-quiet", "-vx"}, diagram);
  if (!result.started) return report_failure("!can't open pipe!");
  if (result.interrupted)
    return report_failure(text_printf("!the program `%s' was stopped", settings.executable.c_str()));
  // A good answer has status 0 and begins with "The poly". Anything else from a run that wasn't
  // stopped counts as a crash, and the link may be saved.
  if (result.status != 0 || !result.output.starts_with("The poly")) {
    // A program that gives up tells why.
    if (result.status == 1 && !result.output.empty())
      report_message("!" + result.output.substr(0, result.output.find('\n')));
    homfly_crash_cleanup();
    return false;
  }
  // Drops the heading line: "The poly:\n1\n" has its newline at 9, so the text from 10 on, "1\n",
  // is left. Without a newline the minimum picks the last character, and the cut gives an empty
  // text instead of an exception.
  show_polynomial(result.output.substr(std::min(result.output.find('\n'), result.output.size() - 1) + 1));
  return true;
}

/// A diagram as the program `homfly` reads it.
std::string crossing_data(const XingList& list) {
  std::string text = text_printf("%d\n\n", link.component_count);
  for (int k = 0; k < link.component_count; ++k) {
    // The passages are gathered first because their number has to stand before them. Each is a
    // crossing's id with 1 for over or -1 for under, in order along the component: "2 1  0 -1  "
    // runs over crossing 2, then under crossing 0.
    std::string passages;
    int count = 0;
    for (int bead = link.component[k].first; bead <= link.component[k].last; ++bead)
      for (int id : list.along(bead)) {
        passages += std::to_string(id) + (list.xings[id].over_cyl == bead ? " 1  " : " -1  ");
        ++count;
      }
    text += text_printf("%d\n\n", count) + passages + "\n\n";
  }
  for (const XingRecord& xing : list.xings) text += text_printf("%d %d\n", xing.id, xing.sign);
  return text;
}

/// With a file name the diagram is kept there. False after a message.
bool homfly_legacy(const std::string& file_name) {
  const std::optional<XingList> list = link_diagram();
  if (!list) return false;
  // Recorded before the outcome is known, so after a failure no polynomial follows this mark.
  data_record_string('h', "!");
  const std::string diagram = crossing_data(*list);
  // The diagram is written before the program runs, so the file stays even when the calculation
  // fails.
  if (!file_name.empty() && !write_whole_file(file_name, diagram))
    return report_failure(text_printf("can't open temporary file `%s'", file_name.c_str()));
  // One component with at most two crossings can't be knotted, so no program is started. Links of
  // several components go to the program whatever their count.
  if (link.component_count == 1 && list->count() <= 2) {
    if (par.Debug) output_text("Knot is the unknot, not calling homfly calc.\n");
    show_polynomial("1\n");
  } else if (!ask_program(diagram)) {
    return false;
  }
  if (!file_name.empty()) output_textf("crossing data written to file `%s'\n", file_name.c_str());
  return true;
}

// Options.

void reset_layout(const CommandWords&) {
  settings.layout = Layout::Plain;
}
void toggle_local(const CommandWords&) {
  settings.local = !settings.local;
  output_textf("%susing `homfly' program from local directory (enter command again to toggle this option)\n",
               settings.local ? "" : "not ");
}
void save_bad_links(const CommandWords& line) {
  settings.bad_prefix = line.word(2);
  // The numbers start again at 0 with each call, so a repeated prefix leads to the same file
  // names.
  settings.bad_count = 0;
  if (line.count() < 2) return output_text("not saving bad knots\n");
  output_textf("bad knots causing `homfly' to crash will be saved as `%s*.k'\n", settings.bad_prefix.c_str());
}

// Here reset touches the layout alone; the executable, the local switch and the prefix for bad
// links stay.
const OptionWord<> kOptions[] = {{"reset", reset_layout},
                                 {"push",
                                  [](const CommandWords&) {
                                    saved = {xing_projection(), settings.layout};
                                  }},
                                 {"pop",
                                  [](const CommandWords&) {
                                    set_xing_projection(saved.projection);
                                    settings.layout = saved.layout;
                                  }},
                                 {"fixed", [](const CommandWords&) {}},  // old scripts ask for it
                                 {"mathematica", [](const CommandWords&) { settings.layout = Layout::Mathematica; }},
                                 {"oneline", [](const CommandWords&) { settings.layout = Layout::OneLine; }},
                                 {"local", toggle_local},
                                 {"savebad", save_bad_links}};

void homfly_options(const CommandWords& line) {
  if (line.count() == 0) return reset_layout(line);
  if (!run_option(kOptions, line)) report_messagef("!unknown option `%s' (1)", line.word(1).c_str());
}

// This gets the whole line, with the word executable first and the name second. Any other count
// leaves the name as it is and merely shows it when verbose.
void choose_executable(const CommandWords& line) {
  if (line.count() == 2) settings.executable = line.word(2);
  if (par.verbose) output_textf("HOMFLY executable set to `%s'\n", settings.executable.c_str());
}

/// Runs a script in the Lua state "zoptab", behind zoptabSettings.lua. Both find the link's diagram in the global
/// `crossingsVX`. The link must be fit for crossing computations.
void run_zoptab_script(const std::string& name) {
  const std::optional<XingList> list = link_diagram();
  if (!list) return;
  const OwnLines own;
  // The order matters: the settings script, then the diagram as a global, then the script itself,
  // each only after the one before has succeeded. The long brackets of Lua keep the newlines of
  // the data. Lua skips a newline right after the opening bracket, but this text begins with the
  // component count, so nothing is lost.
  if (lua_run_in_named_vm("zoptabSettings", "zoptab") &&
      lua_call_in_named_vm("zoptab", "crossingsVX = [[" + crossing_data(*list) + "]]"))
    lua_run_in_named_vm(name, "zoptab");
}

/// What the scripts print is the polynomial, also in silence; unless they fail, then it is the message.
bool homfly_lua(const std::string& name) {
  // Stands outside the block below, so it covers the scripts and can still be asked once the
  // capture has ended.
  const ErrorWatch errors;
  std::string answer;
  {
    const SilentScope aloud(false);
    // The capture must end with this block, or the answer printed further down would be captured
    // as well.
    const OutputCapture capture;
    run_zoptab_script(name);
    answer = capture.text();
  }
  // A leading "*** " is cut off, so "*** bad link" is reported as "!bad link".
  if (errors.failed()) return report_failure("!" + answer.substr(answer.starts_with("*** ") ? 4 : 0));
  output_text(answer);
  // Unlike in legacy mode, the mark is recorded only after success, with the answer right behind
  // it.
  data_record_string('h', "!");
  data_record_string('h', answer);
  return true;
}

void homfly_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (word.starts_with('-')) return;
  // These words are subcommands in legacy mode alone; otherwise they fall through and the ordinary
  // script runs.
  const bool option = settings.legacy && (match_abbrev(word, "option") || match_abbrev(word, "projection") ||
                                          match_abbrev(word, "executable"));
  // The name stays empty for lines that change settings, as they measure no polynomial.
  Measurement measurement(option || word == "legacy" ? "" : "h");
  // Comes before the legacy switch, so even that needs a loaded link.
  if (link.component_count == 0) return output_text("nothing loaded\n");
  if (word == "legacy") {
    settings.legacy = !settings.legacy;
    return output_textf("%susing legacy HOMFLY calculation\n", settings.legacy ? "" : "not ");
  }
  if (!xing_check_link()) return;
  // The line is shifted by one word, so the option functions find their own name at 1 and its
  // argument at 2.
  if (option && match_abbrev(word, "option")) return homfly_options(line.behind(1));
  if (option && match_abbrev(word, "projection")) return xing_projection_option(line.word(2));
  if (option) return choose_executable(line);
  // The words az and mm choose scripts of their own, so az runs VX-flypmoth-az, and other words
  // run VX-flypmoth. In legacy mode the same word is the name of the file that keeps the diagram.
  const std::string script = word == "az" || word == "mm" ? "VX-flypmoth-" + word : "VX-flypmoth";
  if (settings.legacy ? homfly_legacy(word) : homfly_lua(script)) measurement.answered();
}

void identify_command(const CommandWords&) {
  // The check comes first because run_zoptab_script expects a link fit for crossings. The script
  // prints for itself here; nothing is captured or recorded.
  if (xing_check_link()) run_zoptab_script("VX-identify");
}

}  // namespace

void register_homfly_command() {
  register_command("homfly,flypmoth,homfly-pt,homflypt", homfly_command);
}
void register_identify_commands() {
  register_command("id,identify", identify_command);
}

}  // namespace vortikal
