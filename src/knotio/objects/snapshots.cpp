#include "knotio/objects/snapshots.h"

#include <algorithm>
#include <any>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <tuple>
#include <utility>
#include <vector>

#include "app/shell/modes.h"
#include "command/command.h"
#include "command/language.h"
#include "command/reset.h"
#include "command/trust.h"
#include "core/belongings.h"
#include "core/borrowing.h"
#include "core/kept.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "core/time.h"
#include "knotio/objects/internal_files.h"
#include "knotio/objects/scene.h"
#include "knotio/objects/sections.h"
#include "knotio/objects/undo.h"

namespace vortikal {

int link_id = 1;

namespace {

struct History {
  int count = 0;  // of steps stored so far; the next one is "undo" and this number
  int look_back = 0;
  double last_request = -1e9;      // far back: something was edited since
  bool last_is_strangers = false;  // the last step was stored by a line of secure level 2
  bool edited_since_request() const { return last_request < 0; }
} history;

struct Snapshot {
  std::shared_ptr<const Knot> knot;  // shared, since a copy may be replaced while it is being loaded
  Belongings belongings;
  double time = 0;
  int of_link = link_number;
  long glued = link.cluster_count ? std::count_if(link.cluster.begin(), link.cluster.begin() + link.bead_count,
                                                  [](signed char id) { return id > 0; })
                                  : 0;  ///< beads
  int edits = belonging_edits;
  double twist = par.twist;  // with which its tubes close; loading another link ends it
  int itw = par.itw;
  History before = {};  // of a step of undo

  long bytes() const {
    constexpr int kSmallPieces = 800;  // its name, what belongs to a small link, and the gaps between them
    return long(kSmallPieces + sizeof(Snapshot) + sizeof(Knot) + knot->filaments.size() * sizeof(Filament) +
                std::size_t(knot->numVertices()) * sizeof(Vector3));
  }
};
std::map<std::string, Snapshot, std::less<>> snapshots;

constexpr long kMostStepBytes = 200'000'000;
long step_bytes = 0;  // of all steps of undo
int link_ids = 1;     // given so far
int oldest_step = 0;  // that may still be there

std::string step_name(int number) {
  return "undo" + std::to_string(number);
}

Snapshot snapshot_of_link() {
  return {std::make_shared<const Knot>(knot_from_scene()), copy_belongings(), elapsed_seconds()};
}

bool append_snapshot(const Snapshot& snapshot, const Knot& knot) {
  const ManyChanges one_refresh;
  const int first_bead = link.bead_count;
  if (!append_to_scene(knot)) return false;
  add_belongings(snapshot.belongings, first_bead);
  return true;
}
Knot copies_of(const Knot& knot) {
  Knot copies;
  copies.own_colours = knot.own_colours;
  copies.appendCopiesOf(knot);
  return copies;
}

void forget_step(int number) {
  const auto found = snapshots.find(step_name(number));
  if (found == snapshots.end()) return;
  step_bytes -= found->second.bytes();
  snapshots.erase(found);
}

/// Whether an edit between the two has changed nothing. A link that was replaced by its like has lost names, bases and
/// all that belonged to it, while one that stays only loses what concerns the view, such as its zoom.
bool same_link(const Snapshot& a, const Snapshot& b) {
  const auto same = [](const Filament& f, const Filament& g) {
    return f.points == g.points && f.closed == g.closed && f.hidden() == g.hidden() && f.twist == g.twist &&
           f.radius == g.radius && (f.name.empty() || !g.name.empty());
  };
  const auto kept = [](const std::any& old, const std::any& now) { return now.has_value() || !old.has_value(); };
  return a.glued == b.glued && a.edits == b.edits && a.knot->name == b.knot->name && a.knot->meta == b.knot->meta &&
         std::ranges::equal(a.knot->filaments, b.knot->filaments, same) &&
         (a.of_link == b.of_link || std::ranges::equal(a.belongings, b.belongings, kept));
}

void add_undo_step(Snapshot snapshot) {
  // A stranger's animation can't push the user's steps out of reach.
  const bool strangers = secure_level() >= 2;
  if (strangers && history.last_is_strangers) return;
  history.last_is_strangers = strangers;
  undo_pending = false;
  snapshot.before = history;
  // An edit between two requests ends their run: the next request takes back that edit.
  history.last_request = -1e9;
  step_bytes += snapshot.bytes();
  snapshots.insert_or_assign(step_name(history.count++), std::move(snapshot));
  oldest_step = std::min(oldest_step, history.count - 1);
  while (step_bytes > kMostStepBytes && oldest_step < history.count - 1) forget_step(oldest_step++);
}

/// What was to be an edit and has changed nothing isn't one.
void forget_empty_steps(const Snapshot& present) {
  while (history.edited_since_request()) {
    const auto last = snapshots.find(step_name(history.count - 1));
    if (last == snapshots.end() || !same_link(last->second, present)) return;
    const History before = last->second.before;
    forget_step(history.count - 1);
    history = before;
  }
}

void snapshot_list() {
  for (const auto& [name, snapshot] : snapshots)
    output_text(name + ": " + snapshot.knot->describeFilaments() + " " +
                format_duration(elapsed_seconds() - snapshot.time) + "\n");
}

void undo_one_step() {
  undo_pending = false;
  // A run would lead away from the old link at once.
  if (interaction_mode() == kRelaxing || interaction_mode() == kPacedRelaxing) set_interaction_mode(kViewing);
  const Snapshot present = snapshot_of_link();
  forget_empty_steps(present);
  const double now = elapsed_seconds();
  const bool again = !history.edited_since_request();
  history.look_back = again && now - history.last_request < 1 ? history.look_back + 1 : 0;
  history.last_request = now;
  const int step = history.count - 1 - history.look_back;
  if (step < 0) return;
  if (again && history.look_back == 0) output_text("`undo' twice within a second goes further back\n");
  if (par.verbose >= 2) output_textf("T = %f, look back = %d, value = %d\n", now, history.look_back, step);
  const auto found = snapshots.find(step_name(step));
  if (found == snapshots.end()) return;
  const bool only_edited = found->second.of_link == link_number;
  if (link.component_count)
    snapshots.insert_or_assign("redo", present);
  else if (found->second.knot->numFilaments())  // else the link that an `undo' took away can still come back
    snapshot_delete("redo");
  const Kept leaving(new_link_hook, only_edited ? Slot<void()>() : new_link_hook);
  const std::tuple settings(par.scmode, par.ccmode, par.twist, par.itw);
  std::optional<OwnWork> stays;
  if (const Borrower* borrower = scene_borrower(); only_edited && borrower && borrower->outlasts_undo)
    stays.emplace(borrower);
  snapshot_restore(step_name(step));
  if (only_edited) std::tie(par.scmode, par.ccmode, par.twist, par.itw) = settings;  // a choice of colours is no edit
  settle_scene();  // the link has its own settings again, also for the next command of a line
}

void checkpoint() {
  tell_borrower(kLinkEdited);
  if (std::exchange(undo_pending, false)) store_undo_step();
}

void undo_handler(const CommandWords& line) {
  undo_command(line.word(1));
  begin_undo_step_behind();
}

}  // namespace

void snapshot_store(std::string_view name) {
  if (link.component_count == 0) return snapshot_delete(name);
  snapshots.insert_or_assign(std::string(name), snapshot_of_link());
}
void snapshot_store(std::string_view name, const Knot& knot) {
  const auto copy = std::make_shared<const Knot>(knot);
  snapshots.insert_or_assign(std::string(name), Snapshot{copy, {}, elapsed_seconds()});
}

bool snapshot_restore(std::string_view name, bool merge) {
  const auto found = snapshots.find(name);
  if (found == snapshots.end()) {
    if (par.verbose) report_messagef("!`%s' not found (M)", std::string(name).c_str());
    return false;
  }
  const Snapshot snapshot = found->second;
  const ManyChanges one_refresh;
  if (merge && link.component_count) {
    if (!append_snapshot(snapshot, copies_of(*snapshot.knot))) return false;
    if (par.verbose >= 2) output_text(knot_describe(knot_from_scene()) + "\n" + knot_describe(*snapshot.knot) + "\n");
  } else {
    if (!knot_to_scene(*snapshot.knot)) return false;
    add_belongings(snapshot.belongings, 0);
    par.twist = snapshot.twist, par.itw = snapshot.itw;
    if (name != "redo" && !name.starts_with("undo")) link_id = ++link_ids;
  }
  spread_component_hues();
  return true;
}

bool snapshot_exists(std::string_view name) {
  return snapshots.find(name) != snapshots.end();
}
std::shared_ptr<const Knot> snapshot_knot(std::string_view name) {
  const auto found = snapshots.find(name);
  return found == snapshots.end() ? nullptr : found->second.knot;
}
void snapshot_delete(std::string_view name) {
  const auto found = snapshots.find(name);
  if (found == snapshots.end()) return;
  if (par.verbose >= 2)
    output_text("removing " + found->first + " (" + found->second.knot->describeFilaments() + ")\n");
  snapshots.erase(found);
}
void snapshot_clear_all() {
  snapshots.clear();
  history = {};
  step_bytes = oldest_step = 0;
  forget_internal_files();
}

struct KeptLink::State {
  Snapshot snapshot = snapshot_of_link();
  int numerator = link.numerator, denominator = link.denominator;
  ParameterValues values = par;
  History steps = history;
  bool pending = undo_pending;
  std::vector<Vector3> velocity, force;  ///< while beads have momentum

  State() {
    bool moving = false;  // all beads do or none, so a thousand of them tell
    for (int i = 0; i < link.bead_count && !moving; i += 1 + link.bead_count / 1000)
      moving = link.velocity[i] != kOrigin;
    if (!moving) return;
    velocity.assign(link.velocity.begin(), link.velocity.begin() + link.bead_count);
    force.assign(link.force.begin(), link.force.begin() + link.bead_count);
  }
};
KeptLink::KeptLink() : state_(std::make_shared<const State>()) {}

void KeptLink::store_as_undo_step() const {
  // A file may take away a design that has no link yet.
  if (std::exchange(undo_pending, false) && (state_->snapshot.knot->numFilaments() || design_is_kept()))
    add_undo_step(state_->snapshot);
}

bool KeptLink::add_to_link(bool as_copies) const {
  const Snapshot& snapshot = state_->snapshot;
  Knot knot = as_copies && link.component_count ? copies_of(*snapshot.knot) : *snapshot.knot;
  if (!as_copies) knot.leaveColoursToPlaces();
  return append_snapshot(snapshot, knot);
}

void KeptLink::put_back() const {
  const State& old = *state_;
  const SameUndoStep no_new_one;
  const OwnWork unnoticed;
  {
    const ManyChanges one_refresh;
    knot_to_scene(*old.snapshot.knot);
    add_belongings(old.snapshot.belongings, 0);
    pending_iteration = old.values.iteration;
  }
  if (link.bead_count == std::ssize(old.velocity)) {  // a run goes on as if it had not been disturbed
    std::ranges::copy(old.velocity, link.velocity.begin());
    std::ranges::copy(old.force, link.force.begin());
  }
  link.numerator = old.numerator, link.denominator = old.denominator;
  // What loading a link sets besides.
  par.hincr = old.values.hincr, par.scmode = old.values.scmode, par.ccmode = old.values.ccmode;
  par.twist = old.values.twist, par.itw = old.values.itw;
  if (history.count < old.steps.count) return;  // it was forgotten meanwhile
  for (int step = old.steps.count; step < history.count; ++step) forget_step(step);
  history = old.steps;
  undo_pending = old.pending;
}

bool link_is_set_aside = false;
LinkSetAside::~LinkSetAside() {
  link_.put_back();
}

SameUndoStep::SameUndoStep() : pending_(std::exchange(undo_pending, false)) {}
SameUndoStep::~SameUndoStep() {
  undo_pending |= pending_;
}

void undo_command(std::string_view word) {
  if (word == "list") return snapshot_list();
  if (word == "init") return snapshot_clear_all();
  const Borrower* const shown = scene_borrower();
  if (program.graphics && shown && shown->hides_link) return end_borrowing();
  undo_one_step();
}
void store_undo_step() {
  if (link.component_count) add_undo_step(snapshot_of_link());
}

void register_undo() {
  register_command("undo", undo_handler);
  undo_checkpoint = checkpoint;
  Belonging id = link_value<link_id>();
  id.forget = [] { link_id = ++link_ids; };
  register_belonging(id);
  store_snapshot_hook = [](const char* name) { snapshot_store(name); };
  add_reset_hook(ResetStep::Collections, snapshot_clear_all);
}

}  // namespace vortikal
