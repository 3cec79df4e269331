/*
 * Keeps a line of visited knots and commands with a position in it, like the back and forward
 * buttons of a browser. Knots are held as named snapshots and commands as lines to run again; each
 * entry also carries the panel and the view of its time. New entries go through history_add, which
 * cuts off what lies after the position, and retrieve_history moves the position. While an entry
 * is being fetched, `retrieving` bars further saves and fetches. Changes to the list or position
 * are announced through history_moved.
 */
#include "knotio/collections/history.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "app/shell/modes.h"
#include "command/command.h"
#include "command/options.h"
#include "command/trust.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"
#include "core/time.h"
#include "knotio/objects/snapshots.h"
#include "panel/toolkit/panel_window.h"
#include "render/camera/trackball.h"

namespace vortikal {

Slot<void()> history_moved;

namespace {

constexpr int kMostKnots = 100;  // then the oldest shape makes room

// The defaults are evaluated when an entry is made, so it records the time, panel and view of that
// moment without the caller passing them.
struct HistoryEntry {
  int number;
  bool is_knot;
  StoredLine line;                          ///< of a knot: the name of its snapshot
  std::function<void()> prepare = nullptr;  ///< runs before the line, or after the knot has come
  double time = elapsed_seconds();
  unsigned panel = current_panel(), subpanel = current_subpanel();
  double scale = par.vscale, x = par.trx, y = par.try_;
};
std::vector<HistoryEntry> entries;
// It is -1 while the list is empty, and otherwise an index into `entries`.
int current = -1;  // the entry that was made or fetched last
// Numbers aren't used again after a deletion, so a number and a place in the list can differ.
int next_number = 0;
bool enabled = true, retrieving = false;

void refuse_while_retrieving(const char* message) {
  report_message("!\n");
  report_message(message);
}
/// The entries that the buttons lead to; -1 for none.
void trace_targets() {
  if (!par.Debug) return;
  output_textf("back_hop: %d, forward_hop: %d\n", history_has_older() ? entries[current - 1].number : -1,
               history_has_newer() ? entries[current + 1].number : -1);
}

/// Entries that the user had gone back from are forgotten. False when it is refused.
bool history_add(bool is_knot, const std::string& text, std::function<void()> prepare = nullptr) {
  if (!enabled) return false;
  if (retrieving) {
    refuse_while_retrieving("!Attempt to save to history whilst retrieving history!\n");
    return false;
  }
  // A command equal to the last entry only renews its time. That entry keeps its own `prepare`,
  // and the new one is dropped.
  if (!is_knot && !entries.empty() && !entries.back().is_knot && entries.back().line.text() == text) {
    entries.back().time = elapsed_seconds();
    return true;
  }
  // With 5 entries and the position at index 2, the first 3 stay.
  entries.resize(std::size_t(current + 1), {0, false, {}});
  if (is_knot)  // whose shape has just made room
    std::erase_if(entries, [&](const HistoryEntry& old) { return old.is_knot && old.line.text() == text; });
  entries.push_back({next_number++, is_knot, text, std::move(prepare)});
  current = int(entries.size()) - 1;
  history_moved();
  trace_targets();
  return true;
}

void retrieve_history(int index) {
  if (retrieving) return refuse_while_retrieving("!Attempt to retrieve history whilst already retrieving history!\n");
  // A copy, because the line that runs below may change the list and leave a reference dangling.
  const HistoryEntry entry = entries[index];
  // A line that saves itself to the history would otherwise cut off the newer entries while it is
  // being fetched.
  const Kept busy(retrieving, true);
  if (entry.panel) set_panel(entry.panel, entry.subpanel);
  if (entry.is_knot) {
    const bool found = snapshot_restore(entry.line.text());
    set_interaction_mode(kViewing);
    if (found && entry.prepare) entry.prepare();
  } else {
    if (entry.prepare) entry.prepare();
    entry.line.run_at_click();
  }
  current = std::min(index, int(entries.size()) - 1);  // its line may have deleted entries
  // The view is set last, so that it overrides what the snapshot or the line has done to it.
  par.vscale = entry.scale, par.trx = entry.x, par.try_ = entry.y;
  history_moved();
}

void history_update_view() {
  // Runs when the trackball is released too, so going back to an entry shows it as the user last
  // turned to it. During a fetch the position still means the old entry, which must not take the
  // new view.
  if (retrieving || !enabled || current < 0) return;
  HistoryEntry& entry = entries[current];
  entry.scale = par.vscale, entry.x = par.trx, entry.y = par.try_;
}

void history_delete_last() {
  if (!enabled) return;
  if (entries.empty()) return report_message("!null history pointer!");
  // Removes the newest entry, wherever the position is, and moves the position to the new end.
  entries.pop_back();
  current = int(entries.size()) - 1;
  history_moved();
  trace_targets();
}

void history_list() {
  for (const HistoryEntry& entry : entries)
    output_textf("%d: age %s, %s, %s\n", entry.number, format_duration(elapsed_seconds() - entry.time).c_str(),
                 entry.is_knot ? "knot" : "command", entry.line.text().c_str());
  output_textf("Number of history objects is %d\n", int(entries.size()));
}

void save_words(const CommandWords& line) {
  if (!enabled) return output_text("History not enabled.\n");
  if (line.count() >= 2) {
    if (history_add(false, line.word(2))) output_text("Command `" + line.word(2) + "' saved to history\n");
    return;
  }
  if (link.component_count == 0) return report_message("!nothing to save");
  if (history_save_knot()) output_text("Current knot saved to history\n");
}
void get_words(const CommandWords& line) {
  // Searches by the number that the listing shows; an unknown one does nothing.
  const auto found = std::ranges::find(entries, line.integer(2), &HistoryEntry::number);
  if (found != entries.end()) retrieve_history(int(found - entries.begin()));
}

const OptionWord<> kWords[] = {
    {"save", save_words},
    {"delete",
     [](const CommandWords& line) {
       if (match_abbrev(line.word(2), "last")) history_delete_last();
     }},
    {"get", get_words, "NUMBER"},
    {"update", [](const CommandWords&) { history_update_view(); }},
    {"on", [](const CommandWords&) { enabled = true; }},
    {"off", [](const CommandWords&) { enabled = false; }},
};

void history_command(const CommandWords& line) {
  if (!run_option(kWords, line)) history_list();
}

}  // namespace

void history_save_command(const std::string& line, std::function<void()> prepare) {
  history_add(false, line, std::move(prepare));
}
bool history_save_knot(std::function<void()> show) {
  // Names repeat after 100 numbers: entry 205 is stored as history5, and history_add then drops
  // the older entry of that name.
  const std::string name = "history" + std::to_string(next_number % kMostKnots);
  // The snapshot is skipped when history_add would refuse, as it would overwrite a shape that an
  // older entry still needs.
  if (enabled && !retrieving) snapshot_store(name);
  return history_add(true, name, std::move(show));
}

bool history_has_older() {
  return current > 0;
}
bool history_has_newer() {
  // The signed size matters for an empty list, where -1 + 1 < 0 is false.
  return current + 1 < std::ssize(entries);
}
void history_back() {
  if (!history_has_older()) return report_message("!NULL pointer found in history_back()!!");
  retrieve_history(current - 1);
  trace_targets();
}
void history_forward() {
  if (!history_has_newer()) return report_message("!NULL pointer found in history_forward()!!");
  retrieve_history(current + 1);
  trace_targets();
}

void register_history() {
  register_command("history,hist", history_command);
  trackball_hooks.add(TrackballStep::Released, history_update_view);
}

}  // namespace vortikal
