/*
 * Runs a lottery oracle on a scene of 49 knots. Starting it resets the scene, borrows it, lays out
 * the knots, and installs an idle command and two keys. Each draw stores a choice of six in the
 * shared state and colours and sounds the knots; a pick stops the idle command and then tells the
 * stored choice by text, light, notes and, where possible, speech. When the borrowing ends, the
 * keys go back to the user.
 */
#include "scenery/shows/lottery.h"

#include <algorithm>
#include <array>

#include "app/shell/modes.h"
#include "app/shell/timers.h"
#include "bridge/sound/midi.h"
#include "bridge/sound/speech.h"
#include "command/command.h"
#include "command/reset.h"
#include "command/trust.h"
#include "core/borrowing.h"
#include "core/files.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "core/strings.h"
#include "core/time.h"
#include "dynamics/measures/shape_measures.h"
#include "knotio/objects/snapshots.h"
#include "render/appearance/component_colours.h"
#include "render/view/link_zoom.h"

namespace vortikal {

namespace {

constexpr int kKnots = 49, kChosen = 6;

struct LotteryState {
  std::array<bool, kKnots> chosen{};  ///< by component
  bool ready = false;                 ///< there is a choice that hasn't been told
  int consultations = 0;
  Stopwatch since_start;
};
LotteryState lottery;

/// Not by `colour`: what the user chose comes back with the next link.
void show_knot(int k, double hue, double saturation = 1) {
  // Colours go by component number, so nothing is done unless all the knots are there, as after an
  // interrupted layout.
  if (link.component_count != kKnots) return;
  show_own_colours();
  const Colour colour = hsv_to_rgb_hook(hue, saturation, 1);
  ComponentRecord& knot = link.component[k];
  knot.red = colour.red, knot.green = colour.green, knot.blue = colour.blue;
}
void play_knot(int k) {
  // The knots sound as notes 30 to 78, at the greatest MIDI velocity.
  midi_note(k + 30, 127);
}
template <class Action>
void for_each_chosen(Action action) {
  for (int k = 0; k < kKnots; ++k)
    if (lottery.chosen[k]) action(k);
}

/// Without sound the oracle tells its numbers all the same.
bool can_start(const std::string& program) {
  return secure_level() < 1 && !find_file_path(program, FileUse::Execute).empty();
}

void lottery_say(const std::string& text) {
  output_text(text + "\t");
  if (can_start(speech_program())) say_text(text);
  delay_seconds(0.2);
}

void flash_knot(int k, double seconds, const std::string& text = {}) {
  play_knot(k);
  // Saturation 0 makes the knot white while it is told; afterwards it returns to hue 22, which a
  // draw gives the chosen ones.
  show_knot(k, 0, 0);
  execute_command("disp t");
  text.empty() ? delay_seconds(seconds) : lottery_say(text);
  show_knot(k, 22);
  execute_command("disp t");
}

void lottery_pick() {
  // Only a draw sets the flag and only a pick clears it, so one choice can't be told twice.
  if (!lottery.ready) return report_message("!something is wrong");
  const Kept verbose(par.verbose, 0);
  output_text("\n\n\n\n\n *** ");
  lottery_say("Congratulations!  Your winning numbers might be: ");
  if (can_start("fluidsynth")) midi_init();
  // Components count from 0, the numbers of the lottery from 1.
  for_each_chosen([](int k) { flash_knot(k, 0, std::to_string(k + 1) + " "); });
  lottery.ready = false;
  const double seconds = lottery.since_start.seconds();
  output_textf("\n     oracle was consulted %d times during a time period of %s (%.1f times per second)\n",
               lottery.consultations, format_duration(seconds).c_str(), lottery.consultations / seconds);
  for_each_chosen([](int k) { flash_knot(k, 0.2); });
  delay_seconds(0.1);
  midi_close();
}

/// Seven rows of seven knots. All before the last one are kept in a snapshot, whose name no user takes.
void lay_out_knots() {
  const SilentScope silent;
  execute_command("alloc 9999");
  execute_command("ortho");
  for (int i = 0; i < kKnots && !user_interrupt_requested(); ++i) {
    execute_commandf("load 9.%d", i + 1);
    execute_command("fitto 10");
    execute_command("refl Q");
    // Knots stand 24 apart, in rows that go downwards: i = 9 lands at x = 48, y = -24.
    execute_commandf("trans %f %f 0", 24.0 * (i % 7), -24.0 * (i / 7));
    // The new knot is put aside, the earlier ones are loaded, and then the new one is combined
    // with them. The first knot has nothing to join.
    if (i > 0) execute_command("save |.last; load |.before; load comb |.last");
    execute_command("save |.before");
  }
  snapshot_delete(".last");
  snapshot_delete(".before");
  execute_command("centre");
  zoom_out_to_link(0.047 * knot_distance_range_from_origin().largest);  // until the next link
}

struct OracleKey {
  const char *key, *line;
  StoredLine users = {};  ///< what the user had there
};
OracleKey oracle_keys[] = {{"space", "Fun oracle pick"}, {"m", "play toggle"}};

void end_oracle() {
  end_show();
  set_idle_command("");
  // Binding returns the line that was on the key. If it isn't the oracle's, the user has bound the
  // key during the show, and that newer line is put back.
  for (OracleKey& key : oracle_keys)
    if (const StoredLine now = bind_key(key.key, key.users); now.text() != key.line) bind_key(key.key, now);
}
constexpr Borrower kOracle{.give_back = end_oracle, .ends_at = kNewLink};

}  // namespace

void lottery_start(const std::string& word) {
  if (match_abbrev(word, "pick")) {
    // Stops the idle draws first, so that the choice can't change while it is being told.
    set_idle_command("");
    return lottery_pick();
  }
  // An earlier oracle must give back its keys first, or its own lines would be stored below as the
  // user's.
  end_borrowing();
  const OwnWork own;
  execute_command("reset all");
  borrow_scene(kOracle);
  execute_command("rotate home");
  execute_command("colour auto");
  execute_command("trackmouse off");
  execute_command("back=black");
  const Kept verbose(par.verbose, 0);
  if (match_abbrev(word, "music")) execute_command("play init");
  output_text(
      "\n\n\n\n\n*** Let the oracle run for as long as you wish.  When you feel it is the right time,\n"
      "    click on the window with the knots and hit the spacebar to select your numbers!\n\n");
  lay_out_knots();
  set_idle_command("test 649", [] { end_borrowing(kOracle); });
  for (OracleKey& key : oracle_keys) key.users = bind_key(key.key, StoredLine(key.line));
  // Comes last, so that the time spent on the layout doesn't count in the consultations per
  // second.
  lottery = {};
}

void lottery_draw() {
  const OwnWork own(&kOracle);
  const SilentScope silent;
  do {
    for (bool& chosen : lottery.chosen) {
      const double u1 = random_uniform(), u2 = random_uniform();
      // The chance lies between 3/49 and 9/49 and is 6/49 on average, so six knots are expected.
      // Other counts are thrown away and the whole draw is repeated.
      chosen = u1 < (3 + 6 * u2) / kKnots;
    }
  } while (std::ranges::count(lottery.chosen, true) != kChosen);
  lottery.ready = true;
  // All knots are coloured anew, which also wipes out the previous choice.
  for (int k = 0; k < kKnots; ++k) show_knot(k, lottery.chosen[k] ? 22 : 202);
  for_each_chosen([](int k) {
    play_knot(k);
    if (par.par0 > 0) delay_seconds(par.par0);
  });
  ++lottery.consultations;
  execute_command("disp t");
  delay_seconds(par.par1 + 0.05);
}

}  // namespace vortikal
