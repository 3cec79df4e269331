#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/hooks.h"
#include "core/parameters.h"
#include "core/program.h"
#include "core/vector.h"

namespace vortikal {

/// One component: a chain of beads with consecutive indices.
struct ComponentRecord {
  int first = 0, last = -1;  ///< both inclusive
  bool closed = true;
  unsigned flags = 0;                 ///< bits of ComponentFlag
  std::string draw_letters;           ///< at most 7 letters; empty: drawn like the rest
  double u_repeat = 0, v_repeat = 0;  ///< texture repeats around and along the tube
  double twist = 0;
  double radius = 0;                    ///< of the tube; 0: the parameters sradius and cradius
  double red = 0, green = 0, blue = 0;  ///< 0 to 1
  int ncur = 0, nseg = 0;               ///< path points per bead and sides of the tube; 0: the parameters
  std::string cross_section;            ///< at most 8 letters; empty: a circle
  std::string name;                     ///< at most 20 letters; never a selector word

  int beads() const { return last - first + 1; }
  bool selected() const { return flags & 1; }
  bool hidden() const { return flags & 2; }
};
enum ComponentFlag : unsigned { kSelectedFlag = 1, kHiddenFlag = 2 };

/// The reciprocal masses of the beads: 1 normal, 0 frozen. Each step of undo asks whether some bead has one of its own;
/// that is looked up only after a change.
class BeadMasses {
 public:
  double operator[](std::size_t bead) const { return values_[bead]; }
  auto begin() const { return values_.begin(); }
  auto end() const { return values_.end(); }
  std::vector<double>& change() {
    perhaps_own_ = true;
    return values_;
  }
  /// Whether one of the first n isn't 1, as all behind them are.
  bool own(int n);

 private:
  std::vector<double> values_;
  bool perhaps_own_ = false;
};

/// The one link that the program works on: arrays side by side, of which the first `bead_count` and `component_count`
/// entries are in use. Every component is a ring by `prev` and `next`, open ones too; cylinder i runs from bead i to
/// next[i], and only the closed flag tells whether the one from the last bead to the first counts.
struct LinkModel {
  std::vector<Vector3> position, velocity, force;
  std::vector<Vector3> scratch;  ///< free for whoever needs it; may be overwritten in any frame
  BeadMasses rmass;
  std::vector<int> prev, next;
  std::vector<signed char> cluster;  ///< 0: none; n: glued; -n: neighbour of a glued bead
  int cluster_count = 0;
  int bead_count = 0,
      bead_capacity = 0;  ///< the arrays hold five entries more; [bead_capacity] is the mouse spring's end
  std::vector<ComponentRecord> component;
  int component_count = 0, component_capacity = 0;
  std::string name;
  int numerator = 0, denominator = 0;  ///< of a rational knot; denominator 0: none
};
extern LinkModel link;

inline constexpr int kMostBeads = 16'000'000;
/// The largest `ncurve` and `nsegments`, also of single components. `3dop maxncur` and `3dop maxnseg` change them.
struct TubeLimits {
  int ncurve = 60, nsegments = 40;
};
inline TubeLimits tube_limits;
/// Tubes use the `ncur` and `nseg` that their component has of its own.
extern bool component_resolution;
/// Those that count for a component now.
int path_points_per_bead(const ComponentRecord& c);
int sides_of_tube(const ComponentRecord& c);

// Storage. It grows and never shrinks, and keeps its contents.

/// Makes the arrays hold at least n beads or components; false with a message when that is impossible.
bool allocate_beads(int n);
bool allocate_components(int n);
/// Room for a construction, which replaces the link or adds to it; false after a message, and the link is as it was.
bool make_room_for_construction(long beads, long components, bool replace);

// After a change.

/// To be called after every change of the link: fraction, masses, counts, change flags, then what modules registered.
void knot_changed();
/// While it lives, many changes count as one: `knot_changed` and the new colours come once, at its end.
class ManyChanges {
 public:
  ManyChanges();
  ~ManyChanges();
  ManyChanges(const ManyChanges&) = delete;
  ManyChanges& operator=(const ManyChanges&) = delete;
};
/// After a pure move of beads.
void knot_moved();
/// The order in which `knot_changed` calls the other modules.
enum class KnotChangedStep { Motion, Anchors, Rejections, Map, Rows };
extern HookList<KnotChangedStep> knot_changed_hooks;
/// Set by a reader of knot files: the iteration count that the next `knot_changed` sets.
extern int pending_iteration;

/// Raised when the user starts something that `undo` takes back as one step: a typed line, a press of a key or a
/// button. Under `Debug`, a change of the link that no `undo_checkpoint` came before is told.
extern bool undo_pending;

// Hooks that link operations call upwards.
extern Slot<void()> undo_checkpoint;  ///< just before anything changes the link; the first call of a step stores it
extern Slot<void(const char* name)> store_snapshot_hook;  ///< ".alloc", before storage grows

extern Slot<void()> spread_component_hues;  ///< after new components, with `auto-colour` on

// Components.

/// Appends a fresh component without beads, with the colour that belongs to its place. There must be room.
ComponentRecord& start_component();
/// Appends the next n beads, whose positions stand behind the last bead, as a component, then calls `knot_changed`.
/// There must be room.
void add_component(int n, bool closed);
/// Appends a component with these points and grows the storage as needed; false with a message when that is impossible.
bool append_component(const std::vector<Vector3>& points, bool closed);
/// Rebuilds `prev` and `next` from first and last.
void relink_component(int i);
void relink_all_components();
/// Empties the link for a new one, without `knot_changed`. Its name and all that belongs to it go too.
void clear_link();
/// Takes one component out, its beads too, without `knot_changed`.
void remove_component(int i);
void delete_component(int i);
void delete_all_components();
/// Deletes the selected components, or with keep the others.
void delete_selected_components(bool keep);
void keep_one_component(int i);
void open_close_component(int i, bool closed);
void zero_bead_motion();

/// Splits every cylinder longer than this by inserting beads.
void split_long_cylinders(double length);
/// Splits one cylinder by this many new beads.
void split_cylinder(int bead, int new_beads);
/// Inserts beads into many cylinders at once: `counts[i]` new beads into the cylinder that starts at bead i.
bool split_cylinders(const std::vector<int>& counts);

int component_of_bead(int bead);  ///< -1 for a bead outside the link
bool bead_is_open_end(int bead);
bool beads_have_masses();  ///< whether the reciprocal mass of some bead isn't 1
bool all_components_closed();
inline bool valid_bead(int bead) {
  return bead >= 0 && bead < link.bead_count;
}
inline bool valid_component(int i) {
  return i >= 0 && i < link.component_count;
}
/// The beads first to last - 1 of an open component, first to last of a closed one, start a cylinder.
inline int last_cylinder(const ComponentRecord& c) {
  return c.closed ? c.last : c.last - 1;
}

// Clusters: beads that stay at one point.

inline constexpr int kMostClusters = 127;
void forget_clusters();
/// Gives a bead the mark of a cluster, and its neighbour along the component the opposite one.
void mark_glued_bead(int bead, int id);
/// Joins two open ends.
void glue_beads(int a, int b);
/// Moves the beads of each cluster to their common mean.
void gather_clusters();

// Looking things up from what a user typed.

/// One of the 14 words that choose components or beads and therefore can't be names.
bool is_selector_word(std::string_view word);
/// "last" the last component, "ntlast" the one before it, any other word the number passed in; no range check.
int component_index_word(std::string_view word, int number);
/// The component of that name, or -1 after a message.
int find_component_by_name(std::string_view name);
/// f0, l1, m2: the first, last or middle bead of a component; false after a message. Other words leave the bead as it
/// is.
bool parse_bead_reference(int& bead, std::string_view word);
/// The point (1 - f) p(b) + f p(next(b)) with b = floor(t), f = t - b; false outside the link.
bool knot_point_at(Vector3& out, double t);

// Iterators. A cylinder is named by its start bead; a callback gets (bead, component) once or twice.

template <class Callback>
void for_each_cylinder(Callback callback) {
  for (int k = 0; k < link.component_count; ++k)
    for (int i = link.component[k].first, end = last_cylinder(link.component[k]); i <= end; ++i) callback(i, k);
}

/// Every pair of cylinders that are not neighbours: for each cylinder the later ones of its component, then those of
/// the later components.
template <class Callback>
void for_each_cylinder_pair(Callback callback) {
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord c = link.component[k];
    for (int a = c.first; a <= last_cylinder(c); ++a) {
      end_if_interrupted();
      if (c.beads() >= 4)
        for (int b = a + 2; b <= last_cylinder(c); ++b)
          if (!(c.closed && a == c.first && b == c.last)) callback(a, k, b, k);
      for (int m = k + 1; m < link.component_count; ++m)
        for (int b = link.component[m].first, end = last_cylinder(link.component[m]); b <= end; ++b)
          callback(a, k, b, m);
    }
  }
}

/// Every pair of cylinders of two different components, the lower component first.
template <class Callback>
void for_each_intercomponent_pair(Callback callback) {
  for (int k = 0; k < link.component_count; ++k)
    for (int m = k + 1; m < link.component_count; ++m)
      for (int a = link.component[k].first; a <= last_cylinder(link.component[k]); ++a)
        for (int b = link.component[m].first; b <= last_cylinder(link.component[m]); ++b) callback(a, k, b, m);
}

}  // namespace vortikal
