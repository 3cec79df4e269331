/*
 * Lets the user build a braid from buttons and sliders by editing a word of letters. Letters,
 * deletions, sliders and quality buttons work on a copy of the word and hand it to
 * braids_panel_update, which makes the link anew and then stores the word. Each of them calls
 * start first, which sets up braiding once. The word is registered as a belonging of the link, and
 * a hook keeps it true when the whole link is mirrored.
 */
#include "panel/pages/braids_panel.h"

#include <algorithm>
#include <any>
#include <string>

#include "app/shell/windows.h"
#include "command/command.h"
#include "construct/links/braid.h"
#include "construct/links/braid_words.h"
#include "construct/shaping/transform.h"
#include "core/belongings.h"
#include "core/link.h"
#include "core/output.h"
#include "panel/toolkit/panel_objects.h"
#include "render/appearance/gl_options.h"
#include "render/camera/rotate.h"
#include "render/view/link_zoom.h"

namespace vortikal {

namespace {

constexpr int kMostLetters = 22;

struct BraidsPanelState {
  bool started = false;
  std::string word;  ///< of the present link: the letters a to k, A to K, and 0 for a place without a crossing
  int ngens = 10, nstrings = 3;
  int quality_presses = 0;
};
BraidsPanelState state;

// Counts the strings that a letter takes, whatever its case: a or A needs 2, c needs 4, k needs
// 12. The 0 needs none and so never raises the number of strings.
int needed_strings(char letter) {
  return letter == '0' ? 0 : (letter | 0x20) - 'a' + 2;
}

void run_silently(const char* line) {
  const SilentScope silence;
  execute_command(line);
}
void start() {
  if (state.started) return;
  run_silently("braid a");
  state.started = true;
  output_text("\nBraiding initialized.\n\n");
}

/// Makes the link of a word, which belongs to it from then on.
void braids_panel_update(const std::string& word) {
  // Both counts only grow here, to fit the word. This also keeps the padding below from a negative
  // length: "aB" with ngens 10 is braided as "aB00000000", on at least 3 strings.
  state.ngens = std::max(state.ngens, int(word.size()));
  for (char letter : word) state.nstrings = std::max(state.nstrings, needed_strings(letter));
  braid_to_knot(state.nstrings, word + std::string(std::size_t(state.ngens) - word.size(), '0'));
  // Stored once the new link is there, as the word is one of the link's belongings. Callers should
  // pass a copy and not state.word itself, which may change while the link is replaced.
  state.word = word;
  centre_link();
  zoom_out_to_link();  // long braids, and the rings that they close to, are larger than the view
}

// A negative code takes the last letter away; on an empty word it just makes the link again. A
// full word refuses a new letter before the link is touched.
void braids_panel_add_letter(int code) {
  start();
  std::string word = state.word;
  if (code >= 0 && word.size() == kMostLetters)
    return report_messagef("!there is room for %d letters here; `braid' takes longer words", kMostLetters);
  if (code >= 0) word += char(code);
  if (code < 0 && !word.empty()) word.pop_back();
  braids_panel_update(word);
}

// Fits the word to the sliders. Letters beyond ngens are cut off, and those that need too many
// strings become 0, so the rest keep their places: "acb" on 3 strings turns into "a0b". Left in,
// the c would make braids_panel_update raise nstrings to 4 again.
void braids_panel_slider_changed() {
  start();
  std::string word = state.word.substr(0, std::size_t(state.ngens));
  for (char& letter : word)
    if (needed_strings(letter) > state.nstrings) letter = '0';
  braids_panel_update(word);
}

void braids_panel_quality(int fine) {
  start();
  // Copied first, because the command that sets the quality braids the word "a"; the user's braid
  // is then made again from the copy.
  const std::string word = state.word;
  run_silently(fine ? "braid -luxo a" : "braid -cheapo a");
  braids_panel_update(word);
  // Presses count with or without tubes on view, so the hint can appear during the first four
  // only.
  if (++state.quality_presses <= 4 && (knot_drawing_mode & kTubeLayer))
    output_text("\n\n\n **** Difference between `cheapo' and `luxo' easier to see in `Beads & Sticks' mode.\n\n");
}

// Works on the link as it stands. A call of braids_panel_update here would make it from the word
// again.
void braids_panel_close(int) {
  start();
  close_braid_in_plane();
  zoom_out_to_link();
}

}  // namespace

void build_braids_panel(unsigned panels, double y) {
  constexpr double kHeight = 6.494975, kGap = 3;
  const auto button = [&](std::string_view label, void (*press)(int), int argument, double x, double top,
                          double width) {
    new_button(nullptr, press, argument, label, {}, panel_colours.default_button, 0xff33ff44, panels, x, top, width,
               kHeight);
  };
  new_label("Braids", panels, 4, y, 60, 10);
  const struct {
    const char* label;
    void (*press)(int);
    int argument;
  } kButtons[] = {{"reset", [](int) { reset_braid_settings(); }, 0},
                  {"cheapo", braids_panel_quality, 0},
                  {"luxo", braids_panel_quality, 1},
                  {"close", braids_panel_close, 0},
                  {"delete", braids_panel_add_letter, -1}};
  double x = 23.7;
  for (const auto& [label, press, argument] : kButtons) {
    button(label, press, argument, x, y, 23.56);
    x += 27.26;
  }
  // Lower case is the upper row and capitals the one below. Eleven columns of 14.21 end at 156.3,
  // level with "delete" above.
  for (int i = 0; i < 11; ++i) {
    const double column = 3.7 + 14.209091 * i, row = y - 9.793970;
    button(std::string(1, char('a' + i)), braids_panel_add_letter, 'a' + i, column, row, 10.509091);
    button(std::string(1, char('A' + i)), braids_panel_add_letter, 'A' + i, column, row - kGap - kHeight, 10.509091);
  }
  constexpr int kWholeSlider = kHorizontal | kLinear;
  constexpr int kMostTyped = 1000;
  // The slider itself spans 1 to 22, but its count is bounded at 1000. A larger ngens only adds
  // zeros behind the word, which still takes no more than kMostLetters letters.
  new_slider(kWholeSlider, nullptr, &state.ngens, " ngens", braids_panel_slider_changed, panels, 5, y - 32.783921, 10,
             150, 1, kMostLetters)
      ->bound_count(1, kMostTyped);
  new_slider(kWholeSlider, nullptr, &state.nstrings, " nstrings", braids_panel_slider_changed, panels, 5, y - 44.783921,
             10, 150, 2, 12)
      ->bound_count(1, kMostTyped);
}

void register_braids_panel() {
  register_belonging(link_value<state.word>());
  beads_turned_hooks.add(0, [](const Frame& turn, int first, int last) {
    // Only a turn of the whole link by a frame of negative determinant goes on. A plain rotation
    // has determinant 1 and leaves the word alone; a mirror along z has -1 and turns "aB0" into
    // "Ab0".
    if (last - first + 1 < link.bead_count || vec_dot(vec_cross(turn.u, turn.v), turn.w) > 0) return;
    for (char& letter : state.word)
      if (letter != '0') letter ^= 0x20;  // in a mirror the other strand lies above
  });
}

}  // namespace vortikal
