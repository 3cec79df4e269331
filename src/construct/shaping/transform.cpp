/*
 * Changes bead positions in place by shifts, turns, mirrorings and scalings, for the whole link or
 * one component. The command functions only read arguments and choose a case; the work is done by
 * a few functions that take an undo checkpoint first, change the beads and then call `knot_moved`.
 * Turns and mirrorings also run `beads_turned_hooks` with their matrix and the range of beads, so
 * that whatever is attached to these can follow. Radial translation goes through `bend_space`
 * instead. The rotation senses are shared state that only `about` applies.
 */
#include "construct/shaping/transform.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <string>

#include "command/arguments.h"
#include "command/reset.h"
#include "construct/shaping/bead_map.h"
#include "construct/shaping/strands.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"
#include "dynamics/measures/linking.h"
#include "dynamics/measures/shape_measures.h"
#include "dynamics/relax/relax.h"
#include "render/appearance/gl_options.h"
#include "render/camera/rotate.h"

namespace vortikal {

Slot<void(const Vector3&)> scenery_shift_with_knot;

namespace {

Vector3 middle(const Box& box) {
  return vec_midpoint(box.low, box.high);
}

/// One component, or all for -1.
ComponentRange one_or_all(int component) {
  return component < 0 ? all_components() : ComponentRange{component, component};
}
// Runs through the beads in one sweep, which relies on the components of a range lying one behind
// the other in `link.position`. A negative `last` means that there is no component, and then
// nothing may be looked up.
template <class Function>
void for_each_bead(const ComponentRange& chosen, Function function) {
  if (chosen.last < 0) return;
  for (int b = link.component[chosen.first].first; b <= link.component[chosen.last].last; ++b)
    function(link.position[b]);
}

constexpr unsigned kAnySpelling = kAxisCapitals | kAxisDigits;  ///< of an axis of rotation

// centre

/// The point that this method brings to the origin; nothing after a message.
std::optional<Vector3> centre_by(std::string_view method, const Box& box) {
  if (method.empty()) return middle(box);
  if (method == "mass") return knot_bbox_centroid_radius().centroid;
  Vector3 centre;
  if (method == "ends") {
    // Every component must be open, and a single closed one ends the search with a message before
    // anything has moved. Each adds two points, hence the divisor of twice their number.
    for (int k = 0; k < link.component_count; ++k) {
      const ComponentRecord& c = link.component[k];
      if (c.closed) {
        report_message("!not valid for closed components");
        return std::nullopt;
      }
      centre += link.position[c.first] + link.position[c.last];
    }
    return centre / (2 * link.component_count);
  }
  // One axis letter or two different ones are accepted. All three axes together are asked for by
  // the empty method above, not by three letters.
  if (method.size() > 2 || !std::ranges::all_of(method, [](char c) { return read_axis(c).has_value(); }) ||
      (method.size() == 2 && method[0] == method[1])) {
    report_messagef("!unknown option `%s'", std::string(method).c_str());
    return std::nullopt;
  }
  // Each letter picks one coordinate of the middle and leaves the others at zero, so the link
  // won't move along axes that aren't named. With the middle at (2, 3, 5), "xz" gives (2, 0, 5).
  for (char letter : method) centre += vec_mul(read_axis(letter)->direction, middle(box));
  return centre;
}

void centre_command(const CommandWords& line) {
  const bool print = line.word(1) == "-offset";
  Vector3 low_before = knot_bbox().low, low;
  if (!centre_link_how(line.word(print ? 2 : 1), nullptr, &low) || !print) return;
  // The difference of the low corners is the point that was brought to the origin. If the low
  // corner goes from (1, 0, 0) to (-2, -2, -1), this prints (3, 2, 1).
  vec_print_line(low_before - low);
}

// translate

/// Moves the link along z so that its lowest bead comes to this height.
void translate_to_plane(double height) {
  translate_link({0, 0, height - knot_bbox().low.z});
}

// Shifts the whole link, not only the bead's component. The coordinates begin at argument 3,
// because in all forms that lead here a word and an index come before them.
void translate_bead_to(int bead, const CommandWords& line) {
  translate_link(line.vector(3) - link.position[bead]);
}

/// The forms with three coordinates, perhaps behind "to", and perhaps a component.
void translate_by_coordinates(const CommandWords& line, bool to) {
  const int first = to ? 2 : 1, last = first + 3;
  Vector3 by = line.vector(first);
  int component = -1;  // all
  if (line.count() == last) {
    component = component_argument(line, last);
    // Behind "to", a component number out of range is brought to the nearest valid one: with three
    // components, 7 becomes 2. Without "to" it is left to the check below.
    if (to && line.numeric(last)) component = std::clamp(component, 0, link.component_count - 1);
    if (!valid_component(component)) return;
  }
  // The target is meant for a first bead: that of the chosen component, or that of component 0
  // when the whole link moves. Without "to" the coordinates are the shift itself.
  if (to) by -= link.position[link.component[std::max(component, 0)].first];
  translate_link(by, component);
}

// The forms are tried in turn and the first match wins, so the order matters: "to" with a known
// second word must be caught before the plain coordinates, which take whatever is left.
void translate_components(const CommandWords& line) {
  if (link.component_count == 0) return;
  const std::string &word = line.word(1), &second = line.word(2);
  const int count = line.count();
  const bool end = match_abbrev(word, "ecomp"), to = match_abbrev(word, "to");
  if ((end || match_abbrev(word, "bcomp")) && count >= 3) {
    const int k = component_argument(line, 2);
    if (!valid_component(k)) return report_messagef("!No component with index number `%d'", k);
    return translate_bead_to(end ? link.component[k].last : link.component[k].first, line);
  }
  if (to && match_abbrev(second, "lattice") && count == 2) return translate_to_lattice();
  if (to && match_abbrev(second, "plane")) return translate_to_plane(line.real(3));
  // The lowest bead stops one radius above the plane, so that a round surface of that radius about
  // it just touches the plane. For a plane at 0 and a radius of 0.2 it comes to 0.2.
  if (to && match_abbrev(second, "cplane"))
    return translate_to_plane(line.real(3) + (knot_drawing_mode & kCylinderLayer ? par.cradius : par.sradius));
  if (match_abbrev(word, "bead") && count >= 3) {
    if (!valid_bead(line.integer(2))) return report_messagef("!No bead with index number `%d'", line.integer(2));
    return translate_bead_to(line.integer(2), line);
  }
  if (match_abbrev(word, "radially")) {
    const double by = line.real(2);
    const auto [nearest, farthest] = knot_distance_range_from_origin();
    // A bead at the origin has no direction to move in and stays. With a negative distance a bead
    // can come out on the other side: moved by -3, (2, 0, 0) goes to (-1, 0, 0).
    bend_space([=](const Vector3& p) { return negligible(vec_length(p), farthest) ? p : p + by * vec_unit(p); });
    if (nearest + by <= 0) report_passed_strands();  // in the origin
    return;
  }
  const bool high = word.starts_with("max");
  if ((high || word.starts_with("min")) && count == 3 && second == "to") {
    // The axis is the letter directly behind "max" or "min", as in `translate minz to 0`. Only
    // this coordinate of the shift is set, so the link keeps its place along the other two.
    const auto axis = read_axis(word[3]);
    if (!axis) return;
    const Box box = knot_bbox();
    Vector3 by;
    by[axis->index] = line.real(3) - (high ? box.high : box.low)[axis->index];
    return translate_link(by);
  }
  translate_by_coordinates(line, to);
}

// about

/// The sense in which `about` turns: 1 right-handed, -1 left-handed.
int rotation_senses[] = {1, 1, 1};

/// The point of a component that the letter behind the axis names.
Vector3 rotation_centre(int component, char letter) {
  // The letter stands in the same word as the axis, as in `about xc 30`. When there is none, the
  // character read is the zero that ends the string, and the turn is about the origin.
  if (letter == 'b') return middle(component_bbox(component));
  if (letter == 'c') return component_centroid(component);
  if (letter == 'f') return link.position[link.component[component].first];
  return kOrigin;
}

/// About an axis, 0 to 2, through this point.
void rotate_component_axis(int component, int axis, const Vector3& centre, double degrees) {
  // `centre` is a reference that is read again for each bead while the beads change. So callers
  // must pass a copy, as `rotation_centre` returns, and not a bead of this component.
  const ComponentRecord& c = link.component[component];
  undo_checkpoint();
  const double cosine = std::cos(degrees * kDegree), sine = std::sin(degrees * kDegree);
  // Taking the other two axes in cyclic order makes positive angles right-handed for each axis.
  // For y they are z and x; for z, 90 degrees take (1, 0, 0) to (0, 1, 0).
  const int i = (axis + 1) % 3, j = (axis + 2) % 3;
  const auto turn = [&](Vector3& v) {
    const double a = v[i], b = v[j];
    v[i] = cosine * a - sine * b;
    v[j] = sine * a + cosine * b;
  };
  for (int b = c.first; b <= c.last; ++b) {
    link.position[b] -= centre;
    turn(link.position[b]);
    link.position[b] += centre;
    // A velocity is a direction without a place, so it's turned but not shifted by the centre.
    turn(link.velocity[b]);
  }
  // These become the rows of the matrix that `turn` applies: each new coordinate is the dot
  // product of one row with the old vector. The images of the axes would be the columns, with the
  // signs of the sines exchanged.
  Vector3 axes[] = {kAxisX, kAxisY, kAxisZ};
  axes[i][i] = axes[j][j] = cosine;
  axes[i][j] = -sine, axes[j][i] = sine;
  beads_turned_hooks.run({axes[0], axes[1], axes[2]}, c.first, c.last);
  knot_moved();
}

void rotate_link_about(const CommandWords& line) {
  if (match_abbrev(line.word(1), "inunits")) return set_angle_unit(line);
  double degrees;
  if (!read_angle(line, 2, degrees)) return;
  if (line.count() < 2) return report_message("needs more arguments");
  const auto axis = read_axis(line.word(1)[0], kAnySpelling);
  if (!axis) return report_message("!unknown axis of rotation");
  degrees *= rotation_senses[axis->index];
  // The centre is worked out for each component by itself. With b, c or f every component turns
  // about its own point and they shift against each other; about the origin the link turns as one
  // body.
  const auto rotate = [&](int k) {
    rotate_component_axis(k, axis->index, rotation_centre(k, line.word(1)[1]), degrees);
  };
  if (line.count() == 2) {
    for (int k = 0; k < link.component_count; ++k) rotate(k);
    return;
  }
  const int k = component_argument(line, 3);
  if (valid_component(k)) {
    rotate(k);
    knot_changed();
  } else if (par.verbose) {
    report_message("!no component with that number");
  }
}

void print_rotation_senses() {
  const auto letter = [](int sense) { return sense > 0 ? 'R' : 'L'; };
  output_textf("rotation senses set to %c %c %c\n", letter(rotation_senses[0]), letter(rotation_senses[1]),
               letter(rotation_senses[2]));
}
void reset_rotation_senses() {
  for (int& sense : rotation_senses) {
    sense = 1;
    print_rotation_senses();
  }
}

void set_rotation_senses(const CommandWords& line) {
  if (line.word(1) == "reset") return reset_rotation_senses();
  if (line.count() == 2) {
    // Only the first letters count. A sense that begins with R or r is right-handed, and any other
    // word makes it left-handed.
    const auto axis = read_axis(line.word(1)[0], kAnySpelling);
    if (!axis)
      report_message("!unknown option");
    else
      rotation_senses[axis->index] = line.word(2).starts_with('R') || line.word(2).starts_with('r') ? 1 : -1;
  }
  print_rotation_senses();
}

// reflect

void reflect_command(const CommandWords& line) {
  if (link.component_count == 0) return;
  if (line.count() == 0) return report_message("!needs more arguments");
  const int k = line.count() == 2 ? component_argument(line, 2) : -1;
  if (line.count() != 2 || valid_component(k)) reflect_link(line.word(1), k);
}

/// In the plane through the origin with this unit normal.
void reflect_in_plane(const ComponentRange& chosen, const Vector3& n) {
  if (chosen.last < 0) return;
  // This needs a normal of length 1. For (0, 0, 1) it takes (1, 2, 3) to (1, 2, -3). The matrix is
  // symmetric, so the images of the axes given to the hooks below are also its rows. Checkpoint
  // and `knot_moved` are left to `reflect_link`.
  const auto mirror = [&n](const Vector3& p) { return p - 2 * vec_dot(p, n) * n; };
  for_each_bead(chosen, [&](Vector3& p) { p = mirror(p); });
  beads_turned_hooks.run({mirror(kAxisX), mirror(kAxisY), mirror(kAxisZ)}, link.component[chosen.first].first,
                         link.component[chosen.last].last);
}
void reflect_in_random_plane(const ComponentRange& chosen) {
  const Vector3 n = vec_random_unit();
  reflect_in_plane(chosen, n);
  if (par.verbose >= 4) output_textf("reflection plane (%f, %f, %f)\n", n.x, n.y, n.z);
}

// scale

void scale_command(const CommandWords& line) {
  const int count = line.count();
  if (count == 0)
    return output_text(
        "scale SCALE\nscale SCALE COMP\nscale SCALE-x SCALE-y SCALE-z\nscale SCALE-x SCALE-y SCALE-z COMP\n"
        "COMP, if present, then scale only component with that number\nscale keep SCALE\n");
  if (link.component_count == 0) return;
  if (count > 4) return report_message("!Wrong number of arguments.");
  const bool keep = count == 2 && match_abbrev(line.word(1), "keep");
  if (count >= 3) {
    const Vector3 factors = line.vector(1);
    const int k = count == 4 ? component_argument(line, 4) : -1;
    if (count == 4 && !valid_component(k)) return report_messagef("value %d is out of range", k);
    return scale_link(factors, k);
  }
  const double factor = line.real(keep ? 2 : 1);
  if (keep) {
    // Written this way round, the test also turns away a value that is not a number.
    if (!(factor > 0)) return report_message("!scale factor must be positive");
    // Coordinates and the radii of the layers in use grow by the factor while `par.vscale` shrinks
    // by it, so their products stay the same. With factor 2, the radii double and `par.vscale`
    // halves.
    par.vscale /= factor;
    if (knot_drawing_mode & (kTubeLayer | kCylinderLayer))
      for (double* radius : {&par.cyl_rad, &par.cradius, &par.sradius}) *radius *= factor;
    if (knot_drawing_mode & kBeadLayer) par.bradius *= factor;
  }
  scale_link({factor, factor, factor});
}

}  // namespace

bool centre_link_how(std::string_view method, Vector3* highest, Vector3* lowest) {
  if (link.bead_count == 0) return false;
  // Box and centre must be taken before the move. The corners handed back are then found by
  // subtraction, without measuring the link again.
  const Box box = knot_bbox();
  const std::optional<Vector3> centre = centre_by(method, box);
  if (!centre) return false;
  translate_link(-*centre);
  scenery_shift_with_knot(*centre);
  if (highest) *highest = box.high - *centre;
  if (lowest) *lowest = box.low - *centre;
  return true;
}

void translate_link(const Vector3& by, int component) {
  undo_checkpoint();
  for_each_bead(one_or_all(component), [&](Vector3& p) { p += by; });
  knot_moved();
}

void translate_to_lattice() {
  if (link.bead_count == 0) return;
  // All beads get the shift of bead 0, so the shape is kept, and other beads reach whole
  // coordinates only if they differ from bead 0 by whole numbers. From (0.4, 1.6, -0.2) the shift
  // is (-0.4, 0.4, 0.2).
  const Vector3 p = link.position[0], by = Vector3{std::round(p.x), std::round(p.y), std::round(p.z)} - p;
  if (by == kOrigin) return;
  translate_link(by);
  if (par.verbose > 1) output_textf("translated by (%f, %f, %f) to cubic lattice\n", by.x, by.y, by.z);
}

void rotate_link(char letter, double degrees) {
  // The letter must name an axis, since the result is used without a test. The rotation senses
  // don't apply here.
  const int axis = read_axis(letter)->index;
  for (int k = 0; k < link.component_count; ++k) rotate_component_axis(k, axis, kOrigin, degrees);
}

void reflect_link(std::string_view letters, int component) {
  if (link.component_count == 0) return;
  const ComponentRange chosen = one_or_all(component);
  undo_checkpoint();
  // Kept from one letter to the next, so that G can undo the shift of g. With "gxG" and a middle
  // at x = 5, a bead at 7 goes to 2, then -2, then 3. G without an earlier g shifts by nothing.
  Vector3 centre;
  for (char letter : letters) {
    if (letter == 'r') {
      reflect_in_random_plane(chosen);
    } else if (letter == 'g') {
      centre = middle(component < 0 ? knot_bbox() : component_bbox(component));
      translate_link(-centre, component);
    } else if (letter == 'G') {
      translate_link(centre, component);
    } else if (letter == 'Q') {
      for (const Vector3& n : {kAxisX, kAxisY, kAxisZ})
        if (random_uniform() < 0.5) reflect_in_plane(chosen, n);
    } else if (const auto axis = read_axis(letter == 'W' ? 'z' : letter)) {
      // A writhe that isn't negative ends the whole call, so letters behind W are applied only
      // after it has mirrored the link.
      if (letter == 'W' && projection_writhe() >= 0) return;
      Vector3 normal;
      normal[axis->index] = 1;
      reflect_in_plane(chosen, normal);
    } else {
      return report_message("Unknown option, choose from: x y z r g G W");
    }
    knot_moved();
  }
}

void scale_link(const Vector3& factors, int component) {
  const ComponentRange chosen = one_or_all(component);
  undo_checkpoint();
  for_each_bead(chosen, [&](Vector3& p) { p = vec_mul(p, factors); });
  // The hooks get only the signs, because a change of size turns nothing. Factors (-2, 1, 3) give
  // (-1, 1, 1), a mirroring in x; without a negative sign the hooks aren't run.
  const Vector3 sides{std::copysign(1, factors.x), std::copysign(1, factors.y), std::copysign(1, factors.z)};
  if (sides != Vector3{1, 1, 1} && chosen.last >= 0)
    beads_turned_hooks.run({vec_mul(sides, kAxisX), vec_mul(sides, kAxisY), vec_mul(sides, kAxisZ)},
                           link.component[chosen.first].first, link.component[chosen.last].last);
  knot_moved();
}

void register_transform_commands() {
  on_relax_step(RelaxStep::Centre, [] { centre_link_how("mass"); });
  register_command("centre,center,cent", centre_command, kHarmless);
  register_command("about", rotate_link_about, kHarmless);
  register_command("translate,trans,tran", translate_components, kHarmless);
  register_command("scale", scale_command, kHarmless);
  register_command("reflect,refl", reflect_command, kHarmless);
  register_command("rotsense", set_rotation_senses);
  add_reset_hook(ResetStep::Constructions, [] {
    if (reset_is_users()) reset_rotation_senses();  // which tells so
  });
}

}  // namespace vortikal
