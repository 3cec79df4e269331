/*
 * Turns the words of a `braid` command into a link. The command reads its options first, joins the
 * remaining words into one braid word, hands that to braid_parse and, if asked, closes the result
 * to rings. Quality and the choice between open and closed stay in settings from one command to
 * the next until a reset, while -strings and -TeX hold for a single command.
 */
#include "construct/braid.h"

#include <algorithm>
#include <iterator>
#include <optional>

#include "command/command.h"
#include "command/reset.h"
#include "construct/braid_words.h"
#include "construct/transform.h"
#include "construct/warps.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"

namespace vortikal {

namespace {

struct BraidSettings {
  char quality = 'l';
  bool closed = false;
};
BraidSettings settings;

const struct {
  const char* word;
  void (*choose)();
} kSwitches[] = {{"-luxo", [] { settings.quality = 'l'; }},   {"-cheapo", [] { settings.quality = 'c'; }},
                 {"-super", [] { settings.quality = 's'; }},  {"-lattice", [] { settings.quality = 'r'; }},
                 {"-closed", [] { settings.closed = true; }}, {"-open", [] { settings.closed = false; }}};

/// Bends the strands to rings and joins their ends.
void close_braid() {
  // The wrap runs around y, so the braid is first given a quarter turn about z. Ends are joined
  // only after a wrap that succeeded.
  rotate_link('z', 90);
  if (wrap_link_around_y(5)) run_command({"join", "all"});
}

void braid_command(const CommandWords& line) {
  // The number of strings stays -1 when no -strings option names one.
  int strings = -1, i = 1;
  std::optional<BraidTeX> tex;
  for (; line.word(i).starts_with('-'); ++i) {
    const std::string& word = line.word(i);
    const auto choice = std::find_if(std::begin(kSwitches), std::end(kSwitches),
                                     [&](const auto& option) { return match_abbrev(word, option.word); });
    if (choice != std::end(kSwitches)) {
      // This takes effect at once, and stays even if a later option of the same line ends in a
      // message.
      choice->choose();
    } else if (match_abbrev(word, "-strings")) {
      ++i;
      if (line.kind(i) != kInteger) return report_message("!expecting an integer for the number of strings");
      strings = line.integer(i);
      if (strings < 2 || strings > 26) return report_messagef("!bad value of %d for number of strings", strings);
    } else if (match_abbrev(word, "-TeX") || match_abbrev(word, "-tex")) {
      if (line.count() < i + 2) return report_message("!-TeX needs the names of a file and a macro");
      tex = {line.word(i + 1), line.word(i + 2)};
      i += 2;
    } else {
      return report_messagef(
          "!unknown option `%s', choose from: -luxo, -cheapo, -lattice, -TeX texfile, -strings Nstrings", word.c_str());
    }
  }
  if (i > line.count()) {
    return output_text(
        "Example usages:\n  braid dBac\n  braid c^3aB(cd)^3\n  braid -strings 7 (cb^2)^3DcA\n  braid Abba rocks\n");
  }
  // The words `Abba rocks` reach braid_parse as `Abba*rocks`.
  std::string word = line.word(i);
  while (++i <= line.count()) word += "*" + line.word(i);
  // Lives until the command returns, so that building and closing the braid count together.
  const ManyChanges one_change;
  if (braid_parse(settings.quality, strings, word, tex) && settings.closed) close_braid();
}

}  // namespace

void reset_braid_settings() {
  settings = {};
}

void register_braid_command() {
  on_reset(ResetStep::Constructions, reset_braid_settings);
  register_command("braid", braid_command);
}

}  // namespace vortikal
