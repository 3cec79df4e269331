#include "construct/shaping/mangle.h"

#include <algorithm>
#include <exception>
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

void reset_mangle_spheres() {
  spheres = {};
}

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

/// Lays the link into the xy plane and lifts the strands at its crossings: over for each 'o' in the word, under for
/// other letters, and in turn once the word is used up.
void alternate_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (link.component_count == 0) return report_message("!nothing to make alternating!");
  undo_checkpoint();
  for (int i = 0; i < link.bead_count; ++i) link.position[i].z = 0;
  std::vector<bool> crossed(link.bead_count);
  CrossingSearch search;
  for (const CrossingPair& pair : search.find(link.position)) crossed[pair.a] = crossed[pair.b] = true;
  if (par.verbose > 1) output_textf("sequence length is %d\n", int(word.size()));
  bool over = false;
  std::size_t used = 0;
  for_each_cylinder([&](int bead, int) {
    if (!crossed[bead]) return;
    over = used < word.size() ? word[used++] == 'o' : !over;
    link.position[bead].z = link.position[link.next[bead]].z = over ? 1 : -1;
  });
  knot_moved();
}

}  // namespace

void register_mangle_commands() {
  add_reset_hook(ResetStep::Constructions, reset_mangle_spheres);
  register_command("mangle,mang", mangle_link);
  register_command("alternate", alternate_command, kHarmless);
}

}  // namespace vortikal
