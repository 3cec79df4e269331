#include "construct/shaping/mangle.h"

#include <algorithm>
#include <cmath>
#include <exception>
#include <numeric>
#include <string>
#include <vector>

#include "app/shell/display.h"
#include "command/command.h"
#include "command/reset.h"
#include "construct/shaping/transform.h"
#include "core/geometry.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "dynamics/measures/crossing_search.h"
#include "dynamics/measures/energy.h"
#include "dynamics/measures/shape_measures.h"
#include "dynamics/relax/collision.h"
#include "knotio/objects/file_names.h"
#include "render/camera/rotate.h"

namespace vortikal {

namespace {

/// Spheres about the origin that the link stays inside and outside of; 0 is none.
struct MangleSpheres {
  double inside = 0, outside = 0;
  bool any() const { return inside > 0 || outside > 0; }
  bool hold_link() const {
    const Range range = knot_distance_range_from_origin();
    return !(inside > 0 && range.largest > inside) && !(outside > 0 && range.smallest < outside);
  }
};
MangleSpheres spheres;

void set_sphere(const CommandWords& line) {
  (line.word(1)[0] == 'i' ? spheres.inside : spheres.outside) = std::max(line.real(2), 0.0);
  if (!spheres.any()) return output_text("mangling freely\n");
  std::string text = "mangling ";
  if (spheres.inside > 0) text += text_printf("inside a sphere of radius %f ", spheres.inside);
  if (spheres.inside > 0 && spheres.outside > 0) text += "and ";
  if (spheres.outside > 0) text += text_printf("outside a sphere of radius %f ", spheres.outside);
  output_text(text + "\n");
}

/// The places of all beads, to go back to, also when the look at the new ones is stopped.
class SavedPositions {
 public:
  ~SavedPositions() {
    if (std::uncaught_exceptions()) restore();
  }
  void save() { positions_.assign(link.position.begin(), link.position.begin() + link.bead_count); }
  void restore() const { std::copy(positions_.begin(), positions_.end(), link.position.begin()); }

 private:
  std::vector<Vector3> positions_;
};

/// A crankshaft move: an arc of a random component turns about the line between its ends, by at most this angle in
/// degrees.
void mangle_knot_once(double most) {
  if (link.bead_count == 0) return;
  const int a = std::min(int(link.bead_count * random_uniform()), link.bead_count - 1);
  const ComponentRecord& c = link.component[component_of_bead(a)];
  if (c.beads() < 4) return;
  int b;
  do b = random_int_range(c.first, c.last + 1);
  while (b == a || b == link.next[a] || b == link.prev[a]);
  const Vector3 centre = link.position[a];
  if (centre == link.position[b]) return report_message("!beads too close to do mangling");
  const Vector3 axis = vec_unit(link.position[b] - centre);
  const bool backwards = c.closed ? random_uniform() < 0.5 : b < a;
  const Matrix4 rotation = rotation_about(axis, -most + 2 * most * random_uniform());
  const std::vector<int>& step = backwards ? link.prev : link.next;
  for (int k = step[a]; k != b; k = step[k])
    link.position[k] = centre + mat4_transform_point(rotation, link.position[k] - centre);
  knot_moved();
}

void mangle_min_energy(const CommandWords& line) {
  const int moves = line.count() > 1 ? line.integer(2) : 100;
  const double angle = line.count() > 2 ? line.real(3) : 1;
  undo_checkpoint();
  double energy = energy_md();
  SavedPositions saved;
  saved.save();
  for (int i = 0; i < moves && !user_interrupt_requested(); ++i) {
    if ((i + 1) % 5000 == 0) output_text("*");
    mangle_knot_once(angle);
    if (const double now = energy_md(); now < energy) {
      energy = now;
      saved.save();
    } else {
      saved.restore();
    }
  }
}

void mangle_link(const CommandWords& line) {
  if (match_abbrev(line.word(1), "inside") || match_abbrev(line.word(1), "outside")) return set_sphere(line);
  if (link.component_count == 0) return report_message("!nothing to mangle");
  if (match_abbrev(line.word(1), "minemd")) return mangle_min_energy(line);
  const int moves = line.count() > 0 ? line.integer(1) : 1, display = line.integer(3), centre = line.integer(4);
  const double angle = line.count() > 1 ? line.real(2) : 180;
  const bool check = line.integer(5) != 0;
  undo_checkpoint();
  int passed = 0;
  SavedPositions saved;
  for (int i = 1; i <= moves && !user_interrupt_requested(); ++i) {
    if (check || spheres.any()) saved.save();
    mangle_knot_once(angle);
    const bool safe = !check || is_safe();
    passed += safe;
    if (centre > 0 && i % centre == 0) centre_link();
    if (!safe || (spheres.any() && !spheres.hold_link())) saved.restore();
    if (display > 0 && i % display == 0) display_view();
  }
  if (centre < 0) centre_link();
  if (check && par.verbose) output_textf("%d of %d succeeded.\n", passed, moves);
}

/// Where a strand passes through a crossing of the flat link.
struct Passage {
  int cylinder;
  double at;    ///< the part of the cylinder before it
  int partner;  ///< the passage of the other strand
  int height = 0;
};

/// In the order of the beads, as seen along z.
std::vector<Passage> flat_passages() {
  std::vector<Passage> found;
  CrossingSearch search;
  const auto add = [&](int cylinder, int other, int partner) {
    const Vector3 &a = link.position[cylinder], &b = link.position[link.next[cylinder]];
    double along = 0;  // in the picture
    segments_cross(a, b, link.position[other], link.position[link.next[other]], nullptr, &along);
    const double length = std::hypot(b.x - a.x, b.y - a.y);
    found.push_back({cylinder, std::clamp(length > 0 ? along / length : 0, 0.001, 0.999), partner});
  };
  for (const CrossingPair& pair : search.find(link.position)) {
    const int n = int(found.size());
    add(pair.a, pair.b, n + 1);
    add(pair.b, pair.a, n);
  }
  std::vector<int> order(found.size()), place(found.size());
  std::iota(order.begin(), order.end(), 0);
  std::ranges::sort(order, {}, [&](int i) { return std::pair(found[i].cylinder, found[i].at); });
  for (int i = 0; i < std::ssize(order); ++i) place[order[i]] = i;
  std::vector<Passage> sorted;
  for (const int i : order) sorted.push_back({found[i].cylinder, found[i].at, place[found[i].partner]});
  return sorted;
}

/// Over for each 'o' in the word, under for other letters, and in turn once the word is used up. Where the other strand
/// has passed already, it decides.
void choose_heights(std::vector<Passage>& passages, const std::string& word) {
  std::vector<std::vector<int>> components(link.component_count);
  for (int i = 0; i < std::ssize(passages); ++i) components[component_of_bead(passages[i].cylinder)].push_back(i);
  const auto other_height = [&](int i) { return passages[passages[i].partner].height; };
  std::size_t used = 0;
  while (!components.empty()) {
    // Best one that crosses a component before it, which tells how it has to begin.
    auto next =
        std::ranges::find_if(components, [&](const auto& own) { return std::ranges::any_of(own, other_height); });
    if (next == components.end()) next = components.begin();
    const auto known = std::ranges::find_if(*next, other_height);
    int height = known == next->end() ? -1 : (known - next->begin()) % 2 ? -other_height(*known) : other_height(*known);
    for (const int i : *next) {
      height = used < word.size() ? (word[used++] == 'o' ? 1 : -1) : -height;
      if (other_height(i)) height = -other_height(i);
      passages[i].height = height;
    }
    components.erase(next);
  }
}

/// Lays the link into the xy plane and lifts its strands at the crossings.
void alternate_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (link.component_count == 0) return report_message("!nothing to make alternating!");
  std::vector<Passage> passages = flat_passages();
  if (std::ssize(passages) > kMostBeads / 4) return report_message("!too many crossings");
  undo_checkpoint();
  for (int i = 0; i < link.bead_count; ++i) link.position[i].z = 0;
  knot_moved();
  if (par.verbose > 1) output_textf("sequence length is %d\n", int(word.size()));
  choose_heights(passages, word);
  forget_knot_type();

  // A cylinder is lifted as a whole, unless there are other passages beside this one: then a piece of its own is.
  std::vector<int> count(link.bead_count, 0), new_beads(link.bead_count, 0);
  for (const Passage& passage : passages) ++count[passage.cylinder];
  for (int i = 0; i < link.bead_count; ++i)
    if (count[i] > 1 || (count[i] && (count[link.prev[i]] || count[link.next[i]]))) new_beads[i] = 2 * count[i];
  if (!split_cylinders(new_beads)) return;
  int bead = 0, cylinder = 0;  // the bead at which the cylinder starts that had this number
  int own = 0;                 // the next new bead
  for (auto passage = passages.begin(); passage != passages.end(); ++passage) {
    for (; cylinder < passage->cylinder; ++cylinder) bead += 1 + new_beads[cylinder];
    Vector3 &start = link.position[bead], &end = link.position[link.next[bead + new_beads[cylinder]]];
    if (new_beads[cylinder] == 0) {
      start.z = end.z = passage->height;
      continue;
    }
    const bool first = passage == passages.begin() || passage[-1].cylinder != cylinder;
    const bool last = passage + 1 == passages.end() || passage[1].cylinder != cylinder;
    const double before = first ? 0 : passage[-1].at, after = last ? 1 : passage[1].at;
    const Vector3 a{start.x, start.y, double(passage->height)}, b{end.x, end.y, double(passage->height)};
    if (first) own = bead + 1;
    link.position[own++] = vec_lerp(a, b, passage->at - (passage->at - before) / 3);
    link.position[own++] = vec_lerp(a, b, passage->at + (after - passage->at) / 3);
  }
  knot_moved();
}

}  // namespace

void register_mangle_commands() {
  add_reset_hook(ResetStep::Constructions, [] { spheres = {}; });
  register_command("mangle,mang", mangle_link);
  register_command("alternate", alternate_command, kHarmless);
}

}  // namespace vortikal
