/*
 * Turns the words of the command line into settings. A table gives each option the words that must
 * follow it and a small function that uses them; `read_options` walks the line, checks those
 * words, calls the function and steps over them. Functions run as soon as their option is read, so
 * the order on the line counts, and what stood before a wrong option has already taken effect. The
 * wishes for the list and the version are only noted, and answered when the whole line has proved
 * right.
 */
#include "app/options.h"

#include <cstdlib>

#include "app/shell/flat_drawing.h"
#include "app/shell/shell_options.h"
#include "bridge/peers/notify.h"
#include "command/command.h"
#include "command/options.h"
#include "command/trust.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "core/strings.h"

namespace vortikal {

namespace {

using Values = const std::string*;  // as many as the option takes

// `values` is both the text in the usage list and the rule for `read_options`, which splits it at
// the spaces: "NAME VALUE" asks for two words. A `use` function may index its values up to that
// count and no further.
struct StartOption {
  const char* values;  // what follows it, one word each
  const char* meaning;
  void (*use)(Values values);
  const char* numbers = "";  // the first value is one of these digits
};

// The functions in the table capture nothing, or they wouldn't convert to plain pointers; they
// reach what they set through this reference and the two flags below.
ShellOptions& o = shell_options;
bool help_wanted = false, version_wanted = false;

/// An abbreviation stands for the first option that it begins.
const OptionWord<StartOption> kOptions[] = {
    {"-nographics", {"", "no windows; commands come from standard input", [](Values) { o.graphics = false; }}},
    {"-stdin", {"", "with windows, commands also come from standard input", [](Values) { o.standard_input = true; }}},
    {"-command", {"LINE", "a command line that runs first", [](Values v) { o.command = v[0]; }}},
    {"-folder", {"DIR", "the folder to work in", [](Values v) { o.folder = v[0]; }}},
    {"-par",
     {"NAME VALUE", "sets a parameter", [](Values v) { o.parameters.push_back(v[0] + " = \"" + v[1] + "\""); }}},
    {"-log", {"FILE", "keeps what the program says in a file", [](Values v) { open_log_file(v[0]); }}},
    {"-record", {"FILE", "the same, also what is said in silence", [](Values v) { open_record_file(v[0]); }}},
    {"-echo", {"", "shows the lines of standard input", [](Values) { o.echo = true; }}},
    {"-silent",
     {"N", "1: the program says nothing but errors",
      [](Values v) { o.parameters.push_back("silent = " + std::to_string(std::atoi(v[0].c_str()))); }}},
    {"-secure",
     {"", "no command starts another program", [](Values) { static const SecureScope whole_run(1, false); }}},
    {"-nopanels", {"", "no control panel", [](Values) { o.panels = false; }}},
    {"-subpanel", {"", "the control panel in one window with the view", [](Values) { o.panel_in_view = true; }}},
    {"-tile", {"N", "layout of the windows, 1 to 3", [](Values v) { o.tiling = v[0][0] - '0'; }, "123"}},
    {"-font",
     {"N", "letters of the Command Window: 5 large, 6 small",
      [](Values v) {
        // The digits "56" have been checked before this runs, so whatever isn't 5 is 6.
        window_font() = v[0] == "5" ? TextFont{5, 9, 18} : TextFont{6, 8, 15};
      },
      "56"}},
    {"-accumulation", {"", "asks for an accumulation buffer", [](Values) { o.accumulation = true; }}},
    {"-stencil", {"", "asks for a stencil buffer", [](Values) { o.stencil = true; }}},
    {"-stereo", {"", "asks for a stereo display", [](Values) { o.quad_buffer_stereo = true; }}},
    {"-sstereo", {"", "two views side by side", [](Values) { o.split_stereo = true; }}},
    {"-vjmode", {"", "no cursor in the view, and no texts of `txt'", [](Values) { o.hide_cursor = true; }}},
    {"-notify", {"MY OTHER", "names for messages between programs", [](Values v) { setNotifyNames(v[0], v[1]); }}},
    {"-sharedmemory",
     {"", "a second process takes command lines for the windows", [](Values) { o.shared_memory = true; }}},
    {"-exhibit", {"", "only the view, for exhibitions", [](Values) { o.exhibit = true; }}},
    {"-developer", {"", "shows what is still being made", [](Values) { o.developer = true; }}},
    {"-help", {"", "prints this list", [](Values) { help_wanted = true; }}},
    {"-version", {"", "prints the version", [](Values) { version_wanted = true; }}},
};

// Whole words are tried over the entire table first, so an option that begins another one is still
// found as itself. Otherwise the order of the table decides: `-st` gives `-stdin`, which stands
// before `-stencil` and `-stereo`. A lone `-` would begin every option and therefore finds none.
// Null when nothing fits.
const StartOption* find_start_option(const std::string& word) {
  const StartOption* whole = find_option(kOptions, word, match_whole);
  return whole || word.size() < 2 ? whole : find_option(kOptions, word);
}

// Option and values are joined before they are padded, so that the meanings line up in one column.
void print_usage() {
  std::printf("usage: vortikal [options]\n\n");
  for (const auto& [word, option] : kOptions)
    std::printf("  %-24s %s\n", (std::string(word) + " " + option.values).c_str(), option.meaning);
}

}  // namespace

std::string version_text() {
  return text_printf("Vortikal %.1f (build %d)", program.version, program.build);
}

// Empty means that the program goes on, 0 that help or version was printed, 2 that the line was
// wrong.
std::optional<int> read_options(const std::vector<std::string>& options) {
  for (std::size_t i = 0; i < options.size(); ++i) {
    const StartOption* option = find_start_option(options[i]);
    if (!option) {
      std::fprintf(stderr, "vortikal: unknown option `%s', try -help\n", options[i].c_str());
      return 2;
    }
    const std::size_t wanted = string_split(option->values, " ").size();
    // `i` is below the size, so the subtraction can't wrap. With three words and `-par` as the
    // second, 3 - 1 - 1 = 1 word is left, and two are wanted.
    if (options.size() - i - 1 < wanted) {
      std::fprintf(stderr, "vortikal: the option %s needs %s\n", options[i].c_str(), option->values);
      return 2;
    }
    const std::string_view numbers = option->numbers;
    // The length is tested too, because `find` looks for a piece of text: "12" would be found in
    // "123".
    if (!numbers.empty() && (options[i + 1].size() != 1 || numbers.find(options[i + 1]) == numbers.npos)) {
      // The message names the first and the last digit as a range, so `numbers` has to be written
      // in rising order without gaps.
      std::fprintf(stderr, "vortikal: the option %s takes a number from %c to %c, not `%s'\n", options[i].c_str(),
                   numbers.front(), numbers.back(), options[i + 1].c_str());
      return 2;
    }
    option->use(options.data() + i + 1);
    // Values are skipped unseen, so one that starts with `-` isn't taken for an option. The loop
    // itself steps over the option.
    i += wanted;
  }
  // Help goes before version when both were asked for.
  if (help_wanted)
    print_usage();
  else if (version_wanted)
    std::printf("%s\n", version_text().c_str());
  if (help_wanted || version_wanted) return 0;
  return {};
}

}  // namespace vortikal
