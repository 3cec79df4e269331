/*
 * Grows an aggregate of line segments by letting walkers move at random until they come close to
 * it. A walker that makes contact adds the segment from the contact point to its own place, then
 * starts again outside, so the number of walkers stays the same. The command fills the aggregate
 * with seeds and the list with walkers, from coordinates or from the current link, and a number or
 * no word at all runs the simulation. Drawing reads the same two collections.
 */
#include "construct/growth/dla.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <vector>

#include <GL/gl.h>

#include "app/shell/display.h"
#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "construct/shaping/bead_map.h"
#include "core/geometry.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "render/appearance/materials.h"
#include "render/draw/tube_geometry.h"
#include "render/specials/special_options.h"

namespace vortikal {

namespace {

// A segment grown at the present threshold is at most one threshold long, so its ends lie within
// half a threshold of the midpoint. A walker closer than one threshold to it is thus within 1.5 of
// the midpoint.
constexpr double kReach = 1.5;   ///< of a segment's midpoint, in thresholds
constexpr double kStart = 1.08;  ///< where walkers start, in radii of the aggregate

struct DlaSegment {
  Vector3 from, to;
  Vector3 midpoint() const { return vec_midpoint(from, to); }
};

struct Cell {
  double x, y, z;  ///< whole numbers
  bool operator==(const Cell&) const = default;
};
struct CellHash {
  std::size_t operator()(const Cell& c) const {
    // The standard hash treats 0 and -0 alike, as the comparison of cells does.
    const std::hash<double> hash;
    return (hash(c.x) * 31 + hash(c.y)) * 31 + hash(c.z);
  }
};

struct {
  double threshold = 0.1, step_size = 0.05;
  bool flat = false;
} settings;
bool draw_tubes = false;
bool shown = false;  ///< from the first time that the link is used

/// All that has grown. The midpoints lie in cells as wide as their reach, so that a walker looks at 27 of them.
class Aggregate {
 public:
  std::vector<DlaSegment> segments;
  double radius = 0;  ///< the farthest midpoint from the origin

  void add(const Vector3& from, const Vector3& to) {
    segments.push_back({from, to});
    radius = std::max(radius, vec_length(segments.back().midpoint()));
    // Before the first search there is no cell width; the segments are sorted in when one is
    // known.
    if (cell_size_ > 0) cells_[cell(segments.back().midpoint())].push_back(int(segments.size()) - 1);
  }
  // This also sets the cell width back to 0, so the next search that gets that far sorts afresh.
  void clear() { *this = {}; }

  /// The point where a walker sticks: the nearest one closer than the threshold. The earlier of two segments wins.
  bool find_contact(const Vector3& p, double threshold, Vector3& contact) {
    const double reach = kReach * std::abs(threshold);
    // No midpoint lies beyond `radius`, so a walker farther out than that plus the reach can't
    // touch anything. A zero threshold ends here too, before it could become a cell width.
    if (reach == 0 || vec_length(p) > radius + reach) return false;
    // This must come before `cell(p)`, which divides by the width set here.
    sort_into_cells(reach);
    double nearest = std::abs(threshold);
    int found = -1;
    const Cell middle = cell(p);
    for (int i = 0; i < 27; ++i) {
      // The index is read as three base-3 digits, each less 1: 0 is the offset (-1, -1, -1), 13
      // the middle cell and 26 (1, 1, 1).
      const auto here = cells_.find({middle.x + i % 3 - 1, middle.y + i / 3 % 3 - 1, middle.z + i / 9 - 1});
      if (here == cells_.end()) continue;
      for (int s : here->second) {
        if (vec_dist2(p, segments[s].midpoint()) >= reach * reach) continue;
        Vector3 point;
        const double distance = point_segment_distance(p, segments[s].from, segments[s].to, &point);
        // A distance equal to the threshold is no contact while nothing has been found. Cells
        // aren't visited in the order of growth, so ties are settled by index.
        if (distance > nearest || (distance == nearest && (found < 0 || s > found))) continue;
        nearest = distance, found = s, contact = point;
      }
    }
    return found >= 0;
  }

 private:
  Cell cell(const Vector3& p) const {
    return {std::floor(p.x / cell_size_), std::floor(p.y / cell_size_), std::floor(p.z / cell_size_)};
  }
  void sort_into_cells(double size) {
    // Only a changed threshold makes the work of sorting all segments again necessary.
    if (cell_size_ == size) return;
    cell_size_ = size;
    cells_.clear();
    for (int s = 0; s < std::ssize(segments); ++s) cells_[cell(segments[s].midpoint())].push_back(s);
  }

  double cell_size_ = 0;
  std::unordered_map<Cell, std::vector<int>, CellHash> cells_;
};
Aggregate aggregate;
std::vector<Vector3> walkers;

Vector3 random_direction() {
  Vector3 d = vec_random_unit();
  // The vector isn't scaled back to length 1, so flat steps tend to be shorter.
  if (settings.flat) d.z = 0;
  return d;
}
Vector3 starting_point() {
  return kStart * aggregate.radius * random_direction();
}

void walk(int steps) {
  Vector3 contact;
  for (int n = 0; n < steps; ++n) {
    for (Vector3& p : walkers) {
      const Vector3 way = random_direction();
      p += settings.step_size * random_uniform() * way;
      if (!aggregate.find_contact(p, settings.threshold, contact)) continue;
      // The new segment counts at once for the walkers that follow in the same round.
      aggregate.add(contact, p);
      p = starting_point();
    }
    // Tested after a full round, so an interrupt leaves every walker moved equally often.
    if (walkers.empty() || user_interrupt_requested()) break;
  }
}

void dla_reset() {
  aggregate.clear();
  walkers.clear();
  // `draw_tubes` and `shown` are not among the settings and survive a reset.
  settings = {};
}

void dla_draw() {
  if (!shown) return;
  if (draw_tubes) {
    use_material(kCylinderMaterial);
    for (const DlaSegment& s : aggregate.segments)
      if (s.from != s.to) draw_cylinder(s.from, s.to, par.cradius);
  }
  glDisable(GL_LIGHTING);
  if (!draw_tubes) {
    gl_text_colour(pack_colour(colour_for_both_eyes({0, 1, 0})));
    glBegin(GL_LINES);
    for (const DlaSegment& s : aggregate.segments) {
      glVertex3dv(&s.from.x);
      glVertex3dv(&s.to.x);
    }
    glEnd();
  }
  gl_text_colour(0xffffffff);
  glBegin(GL_POINTS);
  for (const Vector3& p : walkers) glVertex3dv(&p.x);
  glEnd();
  glEnable(GL_LIGHTING);
}

/// The link has become part of the simulation.
void use_up_link() {
  // The callers copy the beads they need before this, since the link is deleted here.
  shown = true;
  run_command({"delete", "all"});
}

void seed_option(const CommandWords& line) {
  const int count = line.count();
  if (count == 2 && match_abbrev(line.word(2), "knot")) {
    if (link.bead_count == 0) return report_message("!nothing to use for seed");
    for_each_cylinder([](int b, int) { aggregate.add(link.position[b], link.position[link.next[b]]); });
    return use_up_link();
  }
  if (count == 2 && match_abbrev(line.word(2), "clear")) return aggregate.clear();
  if ((count != 4 && count != 7) || !line.numeric(2, count)) return report_message("!invalid usage of command");
  // With 4 words both ends are read from word 2, which makes a single point; with 7 the second end
  // starts at word 5.
  aggregate.add(line.vector(2), line.vector(count - 2));
}

void points_option(const CommandWords& line) {
  if (line.count() == 2 && match_abbrev(line.word(2), "knot")) {
    if (link.bead_count == 0) return report_message("!nothing to use for points");
    // The beads replace the walkers there were, whereas a seed from a knot adds to the aggregate.
    walkers = bead_places();
    return use_up_link();
  }
  if (line.count() != 2 || !match_abbrev(line.word(2), "clear")) return report_message("!invalid usage of command");
  walkers.clear();
}

void compact_option(const CommandWords&) {
  // Brings back walkers that have strayed: at radius 10, those beyond 21.6 start again no farther
  // out than 10.8.
  const double farthest = 2 * kStart * aggregate.radius;
  for (Vector3& p : walkers)
    if (vec_length(p) > farthest) p = starting_point();
}

void set_length(const CommandWords& line, const char* name, double& length) {
  if (line.count() > 1) length = line.real(2);
  output_textf("DLA %s is %f\n", name, length);
}

const OptionWord<> kOptions[] = {
    {"init", [](const CommandWords&) { dla_reset(); }},
    {"info",
     [](const CommandWords&) {
       output_textf("%zu segment, %zu point, %f radius\n", aggregate.segments.size(), walkers.size(), aggregate.radius);
     }},
    {"seed", seed_option},
    {"points", points_option},
    {"luxo",
     [](const CommandWords& line) {
       // Any word other than a toggle or exactly "on" switches the tubes off.
       draw_tubes = match_abbrev(line.word(2), "toggle") ? !draw_tubes : line.word(2) == "on";
     }},
    {"2d",
     [](const CommandWords& line) {
       if (line.count() > 1) settings.flat = line.integer(2) != 0;
       output_textf("2d mode is %s\n", settings.flat ? "on" : "off");
     }},
    {"threshold", [](const CommandWords& line) { set_length(line, "threshold", settings.threshold); }},
    {"stepsize", [](const CommandWords& line) { set_length(line, "stepsize", settings.step_size); }},
    {"compact", compact_option},
};

void dla_command(const CommandWords& line) {
  if (line.count() == 0) return walk(1000);
  if (line.numeric(1)) return walk(line.integer(1));
  if (!run_option(kOptions, line)) report_messagef("!unknown option `%s'", line.word(1).c_str());
}

}  // namespace

void register_dla_command() {
  register_command("dla", dla_command);
  on_draw(DrawStep::SceneObjects, dla_draw);
  add_reset_hook(ResetStep::Collections, dla_reset);
  off_in_shows(shown);
}

}  // namespace vortikal
