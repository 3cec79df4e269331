/*
 * Holds the one link and carries out the edits on it: growing its storage, and adding, removing,
 * splitting and gluing components. An edit typically asks for room, calls undo_checkpoint while
 * the old state is still whole, changes arrays and component records, then rebuilds prev and next
 * and passes a new numbering on through beads_renumbered. It ends in knot_changed, which resets
 * what belonged to the old link and runs the hooks, or in knot_moved when just positions differ.
 * clear_link and remove_component leave that call to their caller. While a ManyChanges lives,
 * knot_changed is only noted and comes at its end.
 */
#include "core/link.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <cstring>
#include <numeric>
#include <utility>

#include "core/belongings.h"
#include "core/borrowing.h"
#include "core/kept_beads.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"

namespace vortikal {

LinkModel link;
HookList<KnotChangedStep> knot_changed_hooks;
bool component_resolution = false;
int pending_iteration = 0;
bool undo_pending = false;
Slot<void()> undo_checkpoint;
Slot<void(const char*)> store_snapshot_hook;
Slot<void()> spread_component_hues;

namespace {

constexpr int kSpareBeads = 5;
constexpr int kManyBeads = 1'000'000;  ///< the memory for more may take seconds

// Shared by knot_changed, add_component and ManyChanges: how many ManyChanges live, and what the
// outermost one has to do when it ends.
struct {
  int depth = 0;
  bool changed = false, added = false;
} batch;

/// Every array whose entries move with the beads. The glue marks follow by `beads_renumbered`.
template <class Function>
void for_each_bead_array(Function function) {
  function(link.position);
  function(link.velocity);
  function(link.force);
  function(link.scratch);
  // change() also marks the masses as perhaps not all 1, so the next beads_have_masses compares
  // the values again.
  function(link.rmass.change());
}

/// Fills a place in the list of components, which keeps its colour.
void set_component(ComponentRecord& place, ComponentRecord c) {
  c.red = place.red, c.green = place.green, c.blue = place.blue;
  place = std::move(c);
}

/// For a place that nobody has coloured yet: bright colours, of which neighbours differ.
void give_first_colour(ComponentRecord& place, int k) {
  constexpr Vector3 kColours[] = {{1, 0.55, 0}, {0, 1, 0.55}, {0.55, 0, 1}, {0.45, 1, 0}, {0, 0.45, 1}, {1, 0, 0.45}};
  const Vector3& colour = kColours[k % std::ssize(kColours)];
  place.red = colour.x, place.green = colour.y, place.blue = colour.z;
}

/// Rebuilds the beads from their old numbers, once the components have their new ones. Of several copies of a bead the
/// first one is the bead itself.
void rearrange_beads(const std::vector<int>& from) {
  // The whole old array is copied first, because a target may lie before or behind its source.
  // With from = {0, 0, 1}, entry 1 is overwritten before entry 2 needs its old value.
  for_each_bead_array([&](auto& array) {
    auto old = array;
    for (std::size_t i = 0; i < from.size(); ++i) array[i] = old[from[i]];
  });
  // The new count and the new component ranges must stand before relinking. The old count goes
  // along with the numbering, since from lists only the beads that are left.
  const int before = std::exchange(link.bead_count, int(from.size()));
  relink_all_components();
  beads_renumbered(before, from);
}

void tell_missing_checkpoint() {
  if (par.Debug && undo_pending && !in_own_work()) report_message("!`undo' doesn't know how the link was before");
}

}  // namespace

bool allocate_beads(int n) {
  if (n <= link.bead_capacity) return true;
  if (n > kMostBeads) return report_failure(text_printf("!can't get memory for %d beads", n));
  const bool first = link.bead_capacity == 0;
  // The snapshot comes before the first resize, while the link and its storage are still as they
  // were.
  if (link.component_count) store_snapshot_hook(".alloc");
  const std::size_t size = std::size_t(n) + kSpareBeads;
  for_each_bead_array([&](auto& array) {
    if (n > kManyBeads) end_if_interrupted();  // arrays that are longer than others do no harm
    array.resize(size);
  });
  // New entries of the vector are 0, which would mean frozen beads, so everything from the old
  // capacity on becomes 1.
  std::fill(link.rmass.change().begin() + link.bead_capacity, link.rmass.change().end(), 1.0);
  link.cluster.resize(size);
  link.prev.resize(size);
  link.next.resize(size);
  // The capacity is raised only after all arrays have grown. If an interrupt ends the work
  // earlier, the next call simply resizes them again.
  link.bead_capacity = n;
  const double bytes = double(size) * (4 * sizeof(Vector3) + sizeof(double) + 2 * sizeof(int) + 1);
  if (!first) output_textf("got memory for %d beads: %s (%.0f bytes)\n", n, format_memory_size(bytes).c_str(), bytes);
  return true;
}

bool allocate_components(int n) {
  // Two records more than asked for are kept. Only records beyond the old capacity get a first
  // colour, so places that exist keep theirs.
  if (n + 2 <= link.component_capacity) return true;
  if (n > kMostBeads) return report_failure(text_printf("!can't get memory for %d components", n));
  const bool first = link.component_capacity == 0;
  if (link.component_count) store_snapshot_hook(".alloc");
  link.component.resize(std::size_t(n) + 2);
  for (int k = link.component_capacity; k < n + 2; ++k) give_first_colour(link.component[k], k);
  link.component_capacity = n + 2;
  const double bytes = (n + 2.0) * sizeof(ComponentRecord);
  if (!first)
    output_textf("got memory for %d components: %s (%.0f bytes)\n", n, format_memory_size(bytes).c_str(), bytes);
  return true;
}

bool make_room_for_construction(long beads, long components, bool replace) {
  if (beads < 0) return report_failure("!too few new beads");
  if (components < 0) return report_failure("!too few new components");
  // Halving the largest long keeps the sum with the present count from overflowing, so an absurd
  // request still reaches the limit check below.
  const long all_beads = std::min(beads, LONG_MAX / 2) + (replace ? 0 : link.bead_count);
  const long all_components = std::min(components, LONG_MAX / 2) + (replace ? 0 : link.component_count);
  if (all_beads > kMostBeads)
    return report_failure(text_printf("!too many beads (%ld) to make construction", all_beads));
  if (all_components > kMostBeads)
    return report_failure(text_printf("!too many components (%ld) to make construction", all_components));
  // Asks for 1022 beads more than needed, up to the limit, so that a series of small additions
  // doesn't grow the arrays each time. A need of 15 beads beyond the capacity allocates 1037.
  if (all_beads > link.bead_capacity && !allocate_beads(int(std::min(all_beads + 1022, long(kMostBeads)))))
    return false;
  return all_components < link.component_capacity ||
         allocate_components(int(std::min(all_components + 102, long(kMostBeads))));
}

// Inside a ManyChanges the call leaves only a note, so counts in par, change flags and hooks lag
// behind the link until the outermost one ends.
void knot_changed() {
  if (batch.depth) {
    batch.changed = true;
    return;
  }
  tell_borrower(kLinkEdited);
  tell_missing_checkpoint();
  // The pending count serves one call and then falls back to 0, so an ordinary edit starts the
  // iterations at 0.
  par.iteration = pending_iteration;
  pending_iteration = 0;
  link.numerator = link.denominator = 0;
  par.nbeads = link.bead_count;
  par.ncomps = link.component_count;
  par.locdirty = par.dirty = 1;
  if (par.zvareset) zero_bead_motion();
  // Components must be matched with their old names before the hooks run, so that a hook that asks
  // a KeptComponent for its number gets the present one.
  note_components();
  knot_changed_hooks.run();
}
// Numbers, fraction and iteration count stay valid after a pure move, so only the change flags are
// set. No hooks run, and a ManyChanges doesn't delay it.
void knot_moved() {
  tell_missing_checkpoint();
  par.locdirty = par.dirty = 1;
}

ManyChanges::ManyChanges() {
  ++batch.depth;
}
ManyChanges::~ManyChanges() {
  if (--batch.depth) return;
  // The notes are copied and cleared first, so that a ManyChanges opened by a hook starts from
  // nothing. Colours are spread before knot_changed, so its hooks see the final ones.
  const bool changed = batch.changed, added = batch.added;
  batch = {};
  run_guarded("the new link", [&] {
    if (added && par.auto_colour) spread_component_hues();
    if (changed) knot_changed();
  });
}

int path_points_per_bead(const ComponentRecord& c) {
  return component_resolution && c.ncur != 0 ? c.ncur : par.ncurve;
}
int sides_of_tube(const ComponentRecord& c) {
  return component_resolution && c.nseg != 0 ? c.nseg : par.nsegments;
}

// Since last is first - 1, beads() gives 0 until the caller sets the end. The reference holds only
// until the component storage grows.
ComponentRecord& start_component() {
  undo_checkpoint();
  ComponentRecord& c = link.component[link.component_count++];
  set_component(c, {});
  c.first = link.bead_count;
  c.last = c.first - 1;
  return c;
}
void add_component(int n, bool closed) {
  ComponentRecord& c = start_component();
  link.bead_count += n;
  c.last = link.bead_count - 1;
  c.closed = closed;
  // Storage is reused after deletions, so marks of earlier beads may still lie here.
  std::fill_n(link.cluster.begin() + c.first, n, 0);
  relink_component(link.component_count - 1);
  // Even a lone call goes through a batch: knot_changed below only notes the change, and the
  // destructor then spreads colours and refreshes once. Within an outer ManyChanges both wait for
  // that one.
  const ManyChanges one_refresh;
  batch.added = true;
  knot_changed();
}

bool append_component(const std::vector<Vector3>& points, bool closed) {
  if (!make_room_for_construction(long(points.size()), 1, false)) return false;
  // The points go behind the beads in use, so the checkpoint that start_component calls afterwards
  // still finds the old link unchanged.
  std::copy(points.begin(), points.end(), link.position.begin() + link.bead_count);
  add_component(int(points.size()), closed);
  return true;
}

// For beads 3 to 5, prev[3] becomes 5 and next[5] becomes 3, whatever the closed flag says. A
// single bead is its own neighbour.
void relink_component(int i) {
  const ComponentRecord& c = link.component[i];
  for (int b = c.first; b <= c.last; ++b) {
    link.prev[b] = b == c.first ? c.last : b - 1;
    link.next[b] = b == c.last ? c.first : b + 1;
  }
}
void relink_all_components() {
  for (int i = 0; i < link.component_count; ++i) relink_component(i);
}

void clear_link() {
  undo_checkpoint();
  tell_borrower(kNewLink);
  // Masses go back to 1 so that beads placed here later aren't frozen by old values. This needs
  // the old bead count, so it comes before the count is set to 0.
  if (beads_have_masses()) std::fill_n(link.rmass.change().begin(), link.bead_count, 1.0);
  link.bead_count = link.component_count = 0;
  link.name.clear();
  forget_belongings();
}

void remove_component(int i) {
  if (!valid_component(i)) return;
  undo_checkpoint();
  const int first = link.component[i].first, n = link.component[i].beads();
  for_each_bead_array([&](auto& array) {
    // Moving forwards is right for overlapping ranges here, since the target lies before the
    // source.
    std::move(array.begin() + first + n, array.begin() + link.bead_count, array.begin() + first);
  });
  link.bead_count -= n;
  for (int k = i; k + 1 < link.component_count; ++k) {
    ComponentRecord& to = link.component[k];
    // The record moves down one place but takes the colour of its new place.
    set_component(to, link.component[k + 1]);
    to.first -= n, to.last -= n;
  }
  --link.component_count;
  relink_all_components();
  // The bead count is already reduced, so adding n gives the old one. With first = 4 and n = 3,
  // bead 3 stays 3, bead 5 is gone (-1) and bead 7 becomes 4.
  beads_renumbered(link.bead_count + n, [=](int bead) {
    return bead < first ? bead : bead < first + n ? -1 : bead - n;
  });
}

void delete_component(int i) {
  if (!valid_component(i)) return report_messagef("!no component with index %d", i);
  remove_component(i);
  knot_changed();
}
void delete_all_components() {
  clear_link();
  knot_changed();
}

namespace {

/// Keeps the components that the function names, in one pass over the beads.
template <class Keep>
void keep_components(Keep keep) {
  undo_checkpoint();
  // The choice is made completely before any record is overwritten, since keep may read the flags
  // of the records.
  std::vector<int> from, components;
  for (int k = 0; k < link.component_count; ++k)
    if (keep(k)) components.push_back(k);
  for (std::size_t to = 0; to < components.size(); ++to) {
    // A copy, because c may be the same record and its first changes before the old range is
    // walked. No later record is lost, as a place is never behind its source. Keeping beads 0-3
    // and 7-9 gives ranges 0-3 and 4-6.
    const ComponentRecord old = link.component[components[to]];
    ComponentRecord& c = link.component[to];
    set_component(c, old);
    c.first = int(from.size());
    for (int b = old.first; b <= old.last; ++b) from.push_back(b);
    c.last = int(from.size()) - 1;
  }
  link.component_count = int(components.size());
  rearrange_beads(from);
  knot_changed();
}

}  // namespace

void delete_selected_components(bool keep) {
  // Without keep the components whose selected() is false remain, with keep those where it is
  // true.
  keep_components([keep](int k) { return link.component[k].selected() == keep; });
}
void keep_one_component(int i) {
  if (!valid_component(i)) return report_messagef("!invalid parameter `%d'", i);
  keep_components([i](int k) { return k == i; });
}
void open_close_component(int i, bool closed) {
  if (!valid_component(i)) return report_messagef("!no component with index %d", i);
  undo_checkpoint();
  // prev and next need no change, since open components are rings too.
  link.component[i].closed = closed;
  knot_changed();
}

void zero_bead_motion() {
  std::fill_n(link.velocity.begin(), link.bead_count, kOrigin);
  std::fill_n(link.force.begin(), link.bead_count, kOrigin);
}

// The counts need an entry for every bead, and 0 for the last bead of an open component, which
// starts no cylinder.
bool split_cylinders(const std::vector<int>& counts) {
  const long more = std::accumulate(counts.begin(), counts.end(), 0L);
  if (more == 0) return true;
  if (!make_room_for_construction(more, 0, false)) return false;
  undo_checkpoint();
  std::vector<int> from;
  std::vector<Vector3> position;
  std::vector<double> rmass;  // between frozen beads the new ones are frozen too
  from.reserve(std::size_t(link.bead_count) + more);
  position.reserve(from.capacity());
  rmass.reserve(from.capacity());
  for (int k = 0; k < link.component_count; ++k) {
    ComponentRecord& c = link.component[k];
    const int first = int(from.size());
    for (int b = c.first; b <= c.last; ++b) {
      const int n = counts[b];
      // Step 0 is the old bead itself, the others are new and evenly spaced: n = 3 puts them at
      // 1/4, 1/2 and 3/4 of the way.
      for (int i = 0; i <= n; ++i) {
        from.push_back(b);
        position.push_back(vec_lerp(link.position[b], link.position[link.next[b]], i / (n + 1.0)));
        // The reciprocal mass of a new bead is the larger of the two ends, so it is 0 only if both
        // are: 0 and 1 give 1.
        rmass.push_back(i == 0 ? link.rmass[b] : std::max(link.rmass[b], link.rmass[link.next[b]]));
      }
    }
    c.first = first;
    c.last = int(from.size()) - 1;
  }
  rearrange_beads(from);
  // rearrange_beads has given each new bead the position and mass of the bead it was copied from,
  // so the computed values must be written after it.
  std::ranges::copy(position, link.position.begin());
  std::ranges::copy(rmass, link.rmass.change().begin());
  knot_changed();
  return true;
}

void split_long_cylinders(double length) {
  // Written this way round, the test also refuses a length that is not a number.
  if (!(length > 0)) return report_message("!invalid or missing parameters");
  std::vector<int> counts(link.bead_count, 0);
  double more = 0;
  for_each_cylinder([&](int b, int) {
    // The factor just below 1 absorbs rounding: a cylinder of 3 with length 1 gets 2 new beads,
    // not 3 when the quotient comes out slightly above 3. Coinciding beads give -1, which counts
    // as none.
    const double n = std::ceil(vec_dist(link.position[b], link.position[link.next[b]]) / length * (1 - 1e-12)) - 1;
    more += std::fmax(n, 0);
    // The sum is kept as a double and counts stop at the limit, so a huge number is never
    // converted to int. The check below then reports the full sum.
    counts[b] = n > 0 && more < kMostBeads ? int(n) : 0;
  });
  if (more + link.bead_count > kMostBeads)
    return report_messagef("!too many beads (%.0f) to make construction", more + link.bead_count);
  split_cylinders(counts);
}
void split_cylinder(int bead, int new_beads) {
  // The bead must be checked first, since component_of_bead answers -1 for others and that can't
  // be an index.
  if (!valid_bead(bead) || new_beads < 1 || new_beads > kMostBeads ||
      bead > last_cylinder(link.component[component_of_bead(bead)]))
    return report_message("split cyl <<cylinder number>> [<<number new beads>>]");
  std::vector<int> counts(link.bead_count, 0);
  counts[bead] = new_beads;
  split_cylinders(counts);
}

// A binary search for the first component whose last bead isn't before this one, which relies on
// components lying in ascending bead order. With last beads 3, 6 and 9, bead 5 is in component 1.
int component_of_bead(int bead) {
  if (!valid_bead(bead)) return -1;
  const auto begin = link.component.begin();
  return int(std::partition_point(begin, begin + link.component_count, [bead](auto& c) { return c.last < bead; }) -
             begin);
}
bool bead_is_open_end(int bead) {
  const int k = component_of_bead(bead);
  return k >= 0 && !link.component[k].closed && (bead == link.component[k].first || bead == link.component[k].last);
}
// Once the answer is no, it stays no without looking until change() is called again, even for a
// larger n. So entries behind the beads in use have to be 1.
bool BeadMasses::own(int n) {
  // The fastest way to see that all are 1: each is like the next one.
  if (perhaps_own_)
    perhaps_own_ = n > 0 && (values_[0] != 1 || std::memcmp(&values_[0], &values_[1], (n - 1) * sizeof(double)) != 0);
  return perhaps_own_;
}
bool beads_have_masses() {
  return link.rmass.own(link.bead_count);
}
// True for a link without components.
bool all_components_closed() {
  return std::all_of(link.component.begin(), link.component.begin() + link.component_count,
                     [](const ComponentRecord& c) { return c.closed; });
}

void forget_clusters() {
  if (link.cluster_count) std::fill(link.cluster.begin(), link.cluster.end(), 0);
  link.cluster_count = 0;
}

void mark_glued_bead(int bead, int id) {
  // The last bead has its neighbour before it, any other bead behind it. The bead must be valid,
  // as its component is used as an index.
  const int neighbour = bead == link.component[component_of_bead(bead)].last ? link.prev[bead] : link.next[bead];
  link.cluster[bead] = (signed char)id;
  // A neighbour that is glued itself keeps its own mark.
  if (link.cluster[neighbour] <= 0) link.cluster[neighbour] = (signed char)-id;
}

void glue_beads(int a, int b) {
  if (!valid_bead(a) || !valid_bead(b) || a == b) return report_message("!invalid or missing parameters");
  const int ids[] = {link.cluster[a], link.cluster[b]};
  // Only positive marks count as glued; a neighbour's negative one is treated like 0. With marks 0
  // and 2 the id is 2 and the place is that of b, so the existing cluster stays put. If neither is
  // glued, a new id starts at the place of a.
  int id = ids[0] > 0 ? ids[0] : ids[1] > 0 ? ids[1] : link.cluster_count + 1;
  if (id > kMostClusters) return report_messagef("!too many clusters, at most %d are possible", kMostClusters);
  undo_checkpoint();
  const Vector3 place = link.position[ids[0] > 0 || ids[1] <= 0 ? a : b];
  // Two clusters that meet become one.
  for (int i = 0; i < link.bead_count; ++i)
    if (ids[1] > 0 && ids[1] != id && std::abs(link.cluster[i]) == ids[1]) {
      // With marks 1 and 3, beads marked 3 move to the place of a and become 1, and -3 becomes -1.
      // The position is handled first, as it depends on the same mark.
      if (link.cluster[i] > 0) link.position[i] = place;
      link.cluster[i] = (signed char)(link.cluster[i] > 0 ? id : -id);
    }
  for (int end : {a, b}) {
    link.position[end] = place;
    mark_glued_bead(end, id);
  }
  // The highest id ever given is kept, so an id that vanished in a merger isn't used again until
  // forget_clusters.
  link.cluster_count = std::max(link.cluster_count, id);
  knot_moved();
}

void gather_clusters() {
  undo_checkpoint();
  // The sums are complete before any bead moves. Index 0 stays unused, and a division happens only
  // for a cluster that has a bead, so its count is at least 1.
  std::vector<Vector3> sum(kMostClusters + 1);
  std::vector<int> count(kMostClusters + 1);
  for (int i = 0; i < link.bead_count; ++i)
    if (link.cluster[i] > 0) sum[link.cluster[i]] += link.position[i], ++count[link.cluster[i]];
  for (int i = 0; i < link.bead_count; ++i)
    if (link.cluster[i] > 0) link.position[i] = sum[link.cluster[i]] / count[link.cluster[i]];
  knot_moved();
}

bool is_selector_word(std::string_view word) {
  static constexpr std::string_view kWords[] = {"all",    "bead", "us-bead", "minaccel", "downto",  "down", "rrob",
                                                "rrobin", "open", "random",  "collapse", "largest", "last", "toggle"};
  return std::find(std::begin(kWords), std::end(kWords), word) != std::end(kWords);
}
int component_index_word(std::string_view word, int number) {
  // The result may be -1, for instance "last" in an empty link or "ntlast" with one component.
  return word == "last" ? link.component_count - 1 : word == "ntlast" ? link.component_count - 2 : number;
}
int find_component_by_name(std::string_view name) {
  // An empty name finds nothing, although components without a name have just that. Of equal names
  // the first wins.
  for (int k = 0; k < link.component_count && !name.empty(); ++k)
    if (link.component[k].name == name) return k;
  report_messagef("!no component with name `%s'", std::string(name).c_str());
  return -1;
}
bool parse_bead_reference(int& bead, std::string_view word) {
  if (word.size() < 2 || word[1] < '0' || word[1] > '9') return true;
  // Setting bit 32 turns capital ASCII letters into small ones, so F0 works like f0.
  const char letter = char(word[0] | 32);
  if (letter != 'f' && letter != 'l' && letter != 'm') return true;
  // Reading stops at the first character that isn't a digit. A number too large for long becomes
  // the largest one and fails the range check.
  const long k = std::strtol(std::string(word.substr(1)).c_str(), nullptr, 10);
  if (k >= link.component_count) return report_failure(text_printf("!bad value (%ld) for component number", k));
  const ComponentRecord& c = link.component[k];
  // The middle is rounded down: for beads 4 to 7, m gives 5.
  bead = letter == 'f' ? c.first : letter == 'l' ? c.last : (c.first + c.last) / 2;
  return true;
}
bool knot_point_at(Vector3& out, double t) {
  const double b = std::floor(t);
  // Written so that a t that is not a number fails too. For t = 2.25 the point is a quarter of the
  // way from bead 2 to its next one; from the last bead of an open component it runs towards the
  // first.
  if (!(b >= 0 && b < link.bead_count)) return false;
  out = vec_lerp(link.position[int(b)], link.position[link.next[int(b)]], t - b);
  return true;
}

}  // namespace vortikal
