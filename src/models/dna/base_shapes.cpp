/*
 * Keeps a table of atoms and a table of base shapes built from them, and draws a shape on request.
 * A shape stores only labels and matrices; labels are looked up in the table of atoms while its
 * display list is recorded, so atoms can be redefined after a shape has been read. That is why
 * changes of atoms invalidate the lists of all shapes. Both tables must be given a length before
 * entries can be set, and atoms must exist before a shape is filled.
 */
#include "models/dna/base_shapes.h"

#include <cstdio>
#include <optional>
#include <vector>

#include <GL/gl.h>

#include "core/files.h"
#include "core/geometry.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"
#include "platform/gl_objects.h"
#include "render/appearance/colour.h"
#include "render/camera/rotate.h"
#include "render/draw/shapes.h"

namespace vortikal {

namespace {

// Limits both tables, so the highest possible label is 107.
constexpr int kMostLabels = 108;

struct Atom {
  int solid = 0;  ///< 0 sphere, 1 to 5 the regular solids by their faces
  double size = 0;
  Vector3 colour;
};
struct PlacedAtom {
  int label;
  Matrix4 place;
};
// The list is a recording of `atoms` and of the table entries they name, and must be invalidated
// when either changes.
struct BaseShape {
  std::vector<PlacedAtom> atoms;
  WindowDisplayList list;
};

int solid_of_new_atoms = 0;
// An entry without a value has been requested but not defined; drawing skips it.
std::vector<std::optional<Atom>> atoms;
std::vector<BaseShape> bases;

Matrix4 translation(const Vector3& by) {
  Matrix4 m;
  // Elements 12 to 14 are the translation in the column order that glMultMatrixd expects.
  for (int axis = 0; axis < 3; ++axis) m[12 + axis] = by[axis];
  return m;
}
Matrix4 scaling(double factor) {
  Matrix4 m;
  m[0] = m[5] = m[10] = factor;
  return m;
}
/// The lines of a base file: a LABEL X Y Z, t X Y Z, r ANGLE X Y Z, s FACTOR, P and p.
std::vector<PlacedAtom> read_base_file(const std::string& text) {
  std::vector<PlacedAtom> placed;
  std::vector<Matrix4> outer;
  // Each command multiplies from the right and so works in the coordinates left by those before
  // it. After `s 2`, `t 1 0 0` an atom at the origin lands at (2, 0, 0); in the reverse order it
  // lands at (1, 0, 0). Its size is doubled in both cases.
  Matrix4 now;
  for (const std::string& line : string_split(text, "\r\n")) {
    int label = 0;
    double a = 0;
    Vector3 v;
    const char* rest = line.c_str() + 1;
    bool understood = true;
    switch (line[0]) {
      case ' ':
      case '%':
        break;
      case 'a':
        // A line with too few numbers changes nothing, and reading goes on after the message.
        understood = std::sscanf(rest, "%d%lf%lf%lf", &label, &v.x, &v.y, &v.z) == 4;
        if (understood) placed.push_back({label, now * translation(v)});
        break;
      case 't':
        understood = std::sscanf(rest, "%lf%lf%lf", &v.x, &v.y, &v.z) == 3;
        if (understood) now = now * translation(v);
        break;
      case 'r':
        understood = std::sscanf(rest, "%lf%lf%lf%lf", &a, &v.x, &v.y, &v.z) == 4;
        // A null axis has no direction, so such a rotation is skipped without a message.
        if (understood && !vec_is_zero(v)) now = now * rotation_about(vec_unit(v), a);
        break;
      case 's':
        understood = std::sscanf(rest, "%lf", &a) == 1;
        if (understood) now = now * scaling(a);
        break;
      case 'P':
        outer.push_back(now);
        break;
      case 'p':
        // A `p` without an open `P` is ignored.
        if (outer.empty()) break;
        now = outer.back();
        outer.pop_back();
        break;
      default:
        report_messagef("!unrecognized command `%c'", line[0]);
    }
    if (!understood) report_messagef("!bad numbers in `%s'", line.substr(0, 100).c_str());
  }
  return placed;
}

/// An atom at every bead, which has the number of its component as label.
std::vector<PlacedAtom> atoms_of_link() {
  std::vector<PlacedAtom> placed;
  for (int k = 0; k < link.component_count; ++k)
    for (int b = link.component[k].first; b <= link.component[k].last; ++b)
      placed.push_back({k, translation(link.position[b])});
  return placed;
}

void draw_atom(const Atom& atom) {
  // The second entry is null because the cube is drawn by a function of its own before the table
  // is used.
  static constexpr void (*kSolids[])() = {draw_solid_tetrahedron, nullptr, draw_solid_octahedron,
                                          draw_solid_dodecahedron, draw_solid_icosahedron};
  const Colour seen = colour_for_both_eyes({atom.colour.x, atom.colour.y, atom.colour.z});
  glColor3d(seen.red, seen.green, seen.blue);
  if (atom.solid == 0) return draw_solid_sphere(atom.size, 22, 22);
  if (atom.solid == 2) return draw_cube_sized(atom.size);
  if (atom.solid < 0 || atom.solid > 5) return;
  // Changes the current matrix, so the caller must save and restore it around each atom.
  glScaled(atom.size, atom.size, atom.size);
  kSolids[atom.solid - 1]();
}

}  // namespace

// Stays in force until the caller restores the lighting attributes, so it belongs between
// glPushAttrib and glPopAttrib.
void gl_matte() {
  constexpr float kBlack[] = {0, 0, 0, 1};
  glMaterialfv(GL_FRONT_AND_BACK, GL_SPECULAR, kBlack);
}

void atoms_changed() {
  for (BaseShape& base : bases) base.list.invalidate();
}

void bptriad_atom_command(const CommandWords& line) {
  if (match_abbrev(line.word(2), "shape")) {
    // Applies to atoms defined from now on; existing ones keep their solid. Without a number the
    // current choice is only printed.
    if (line.count() > 2) solid_of_new_atoms = round_to_int(line.real(3));
    return output_textf("using shape %d\n", solid_of_new_atoms);
  }
  const int number = line.integer(2);
  if (line.count() == 2) {
    if (number < 1 || number > kMostLabels) return report_messagef("!absurd number (%d) of atoms requested", number);
    // Drops all earlier definitions, even when the table only grows.
    atoms.assign(number, {});
    return atoms_changed();
  }
  if (line.count() != 6) return report_message("ridiculous usage of this command");
  if (number < 0 || number >= std::ssize(atoms))
    return report_messagef("!foolishly specified value (%d) for label", number);
  atoms[number] = Atom{solid_of_new_atoms, line.real(3), line.vector(4)};
  atoms_changed();
}

void bptriad_base_command(const CommandWords& line) {
  const int number = line.integer(2);
  if (line.count() == 2) {
    if (number < 1 || number > kMostLabels)
      return report_messagef("!detestable number (%d) of bases requested", number);
    bases.assign(number, {});
    return;
  }
  if (line.count() != 3) return report_message("!odius usage");
  if (number < 0 || number >= std::ssize(bases))
    return report_messagef("!foolishly specified value (%d) for label", number);
  if (atoms.empty()) return report_message("!must have some atoms first!");
  BaseShape& base = bases[number];
  // Emptied before the file is looked up, so after a failure the base has no shape and its beads
  // are drawn as slabs.
  base.atoms.clear();
  base.list.invalidate();
  if (line.word(3) == "-") {
    // Takes the positions as they are now; later changes of the link don't reach the shape.
    base.atoms = atoms_of_link();
  } else if (const std::string path = find_file_or_complain(line.word(3), FileUse::Text); !path.empty()) {
    if (const auto text = read_whole_file(path)) base.atoms = read_base_file(*text);
  }
}

bool draw_base_shape(int label) {
  if (label < 0 || label >= std::ssize(bases) || bases[label].atoms.empty()) return false;
  const BaseShape& base = bases[label];
  // The function runs only when the list has to be recorded, so everything it reads must
  // invalidate the list on change.
  bases[label].list.draw([&base] {
    glPushAttrib(GL_ENABLE_BIT | GL_LIGHTING_BIT | GL_CURRENT_BIT);  // slabs keep their own colour
    glColorMaterial(GL_FRONT_AND_BACK, GL_AMBIENT_AND_DIFFUSE);
    glEnable(GL_COLOR_MATERIAL);
    // Spheres come first, with the highlights of the current material. The solids with flat faces
    // follow after gl_matte, which is not undone within the list.
    for (const bool flat : {false, true}) {
      if (flat) gl_matte();
      for (const PlacedAtom& placed : base.atoms) {
        if (placed.label < 0 || placed.label >= std::ssize(atoms) || !atoms[placed.label]) continue;
        const Atom& atom = *atoms[placed.label];
        if ((atom.solid != 0) != flat) continue;
        glPushMatrix();
        glMultMatrixd(placed.place.m.data());
        draw_atom(atom);
        glPopMatrix();
      }
    }
    glPopAttrib();
  });
  return true;
}

void reset_atom_solid() {
  solid_of_new_atoms = 0;
}

}  // namespace vortikal
