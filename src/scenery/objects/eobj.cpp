/*
 * Builds polygon models, either by parsing EOBJ text or by copying the beads of the link, and
 * changes, saves and queries them. In a text the header gives the vertex count, the vertices
 * follow, and after them a line either changes the `EntityState` or appends an entity that copies
 * the style in force. Transformations are gathered on the way and applied to the vertices at the
 * end; only then are face planes and the bounding box computed, since both depend on the final
 * places. A fault ends the reading with a message and a null pointer, so callers never get half a
 * model.
 */
#include "scenery/objects/eobj.h"

#include <algorithm>
#include <cctype>
#include <climits>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <optional>
#include <sstream>

#include "core/geometry.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "core/strings.h"
#include "render/appearance/component_colours.h"
#include "render/images/image_readers.h"

namespace vortikal {

EobjSettings eobj_settings;

namespace {

bool read_trimmed_line(std::istream& text, std::string& line) {
  if (!std::getline(text, line)) return false;
  line = string_trim(line, " \t\r\n\f\v");
  return true;
}

/// The answer of a reader that has found a fault.
EobjPointer complain(const std::string& what, int line_number) {
  report_messagef("%s (line #%d)", what.c_str(), line_number);
  return nullptr;
}

/// Reads numbers from the start of a text and tells how many there were, at most n.
int read_numbers(const char* text, double* numbers, int n) {
  // `strtod` leaves `end` at the start when it finds no number; infinities and NaN are refused
  // too. So "1 2 x" with n = 3 gives 2, and what follows the n-th number is ignored.
  for (int i = 0; i < n; ++i) {
    char* end;
    numbers[i] = std::strtod(text, &end);
    if (end == text || !std::isfinite(numbers[i])) return i;
    text = end;
  }
  return n;
}

/// The picture that was read last is shared as long as somebody shows it.
std::shared_ptr<SurfacePicture> read_picture(const std::string& name, bool keep_grey) {
  static std::string last_key;
  // A weak pointer doesn't keep the picture alive: when the last entity that shows it is gone,
  // `lock` fails and the file is read again. The key starts with a letter for `keep_grey` because
  // the loader may give another image for the same file.
  static std::weak_ptr<SurfacePicture> last;
  const std::string key = (keep_grey ? 'I' : 'i') + name;
  if (key == last_key)
    if (auto picture = last.lock()) {
      if (par.Debug) std::fputs("reusing texture... ", stderr);
      return picture;
    }
  std::optional<Image> image = load_pam(name, keep_grey);
  if (!image) return nullptr;
  auto picture = std::make_shared<SurfacePicture>(std::move(*image));
  last_key = key;
  last = picture;
  return picture;
}

struct EntityLetter {
  char letter;
  EobjEntity::Kind kind;
  unsigned flags;
};
const EntityLetter kEntityLetters[] = {{'p', EobjEntity::Points, 0},
                                       {'l', EobjEntity::LineLoop, 0},
                                       {'s', EobjEntity::LineStrip, 0},
                                       {'f', EobjEntity::Polygon, kEntityLit},
                                       {'F', EobjEntity::Polygon, kEntityLit | kEntityVertexNormals},
                                       {'g', EobjEntity::Polygon, 0},
                                       {'i', EobjEntity::Polygon, kEntityLit},
                                       {'I', EobjEntity::Polygon, kEntityLit}};

/// Fills the indices of an entity from its text; false after a message.
bool read_indices(EobjEntity& entity, const std::string& text, int vertex_count) {
  const std::vector<std::string> words = string_split(text, " \t");
  const int n = int(words.size());
  if (entity.kind == EobjEntity::Polygon && n < 3)
    return report_failure(text_printf("!bad polygon found with too few (%d) vertices!", n));
  const bool pairs = entity.flags & kEntityVertexNormals;
  if (pairs && (n < 6 || n % 2))
    return report_failure(text_printf("!bad fancy polygon found with too few or odd number (%d) vertices!", n));
  // This comes before the conversion so that signs can't get through and no index is negative. A
  // number that is too long becomes the largest `long`, which the range check below refuses.
  const std::size_t bad = text.find_first_not_of("0123456789 \t");
  if (bad != text.npos) return report_failure(text_printf("!bad character `%c' found", text[bad]));
  for (int i = 0; i < n; ++i) {
    const long index = std::strtol(words[i].c_str(), nullptr, 10);
    if (index >= vertex_count)
      return report_failure(text_printf("!alarming value of %ld found for vertex index", index));
    // The line "F 0 4 1 5 2 6" gives the vertices 0, 1, 2 and the normals 4, 5, 6; with
    // `old_fancy_normals` the two lists change places.
    const bool is_normal = pairs && (i % 2 == 1) != eobj_settings.old_fancy_normals;
    (is_normal ? entity.normals : entity.vertices).push_back(int(index));
  }
  return n > 0;
}

/// Appends one entity; `style` has the colour, sizes and flags that are in force. False, mostly after a message.
bool eobj_parse_entities(EobjObject& object, char letter, std::string text, const EobjEntity& style) {
  EobjEntity entity = style;
  const auto* const found = std::ranges::find(kEntityLetters, letter, &EntityLetter::letter);
  if (found == std::end(kEntityLetters)) return report_failure(text_printf("!unknown entity `%c' found!", letter));
  entity.kind = found->kind;
  entity.flags |= found->flags;
  if (letter == 'i' || letter == 'I') {
    // The name reaches up to the first blank, or to the end if there is none, and is cut off so
    // that only indices remain for `read_indices`.
    const std::size_t end = std::min(text.find(' '), text.size());
    entity.picture = read_picture(text.substr(0, end), letter == 'I');
    if (!entity.picture) return false;
    text.erase(0, end);
  }
  if (!read_indices(entity, text, int(object.vertices.size()))) return false;
  object.entities.push_back(std::move(entity));
  return true;
}

/// What the lines between the entities set.
struct EntityState {
  EobjObject& object;
  // False when the reader was called with an alpha of 0; then `a` lines don't set
  // `kEntityOwnAlpha`, and `eobj_set_alpha` may overwrite their alpha.
  bool alpha_counts;
  EobjEntity style = {};  ///< of the next entities
  bool transforms = false;
  double scale = 1;
  Vector3 offset = {};
  Matrix3 rotation = {};
};

struct Setting {
  char letter;
  int numbers;
  void (*apply)(EntityState&, const double* v);
};
const Setting kSettings[] = {{'L', 1, [](EntityState& s, const double* v) { s.style.line_width = v[0]; }},
                             {'P', 1, [](EntityState& s, const double* v) { s.style.point_size = v[0]; }},
                             {'b', 1,
                              [](EntityState& s, const double* v) {
                                s.style.flags &= ~kEntityCulled;
                                if (std::trunc(v[0]) != 0) s.style.flags |= kEntityCulled;
                              }},
                             {'c', 3,
                              [](EntityState& s, const double* v) {
                                s.style.colour = {v[0], v[1], v[2], s.style.colour.alpha};
                              }},
                             {'a', 1,
                              [](EntityState& s, const double* v) {
                                s.style.colour.alpha = v[0];
                                // An `a` line also turns culling on for the entities that follow,
                                // until a "b 0" line. The whole object is marked as sorted, even
                                // if the alpha is 1.
                                s.style.flags |= kEntityCulled | (s.alpha_counts ? unsigned(kEntityOwnAlpha) : 0);
                                s.object.flags |= kEobjSorted;
                              }},
                             {'S', 1, [](EntityState& s, const double* v) { s.scale = v[0], s.transforms = true; }},
                             {'o', 3,
                              [](EntityState& s, const double* v) {
                                s.offset = {v[0], v[1], v[2]}, s.transforms = true;
                              }},
                             {'r', 3, [](EntityState& s, const double* v) {
                                // The matrices turn the other way round than angles count here.
                                s.rotation = s.rotation * mat3_rotate_x(-v[0] * kDegree) *
                                             mat3_rotate_y(-v[1] * kDegree) * mat3_rotate_z(-v[2] * kDegree);
                                s.transforms = true;
                              }}};

/// Reads a line between the entities, or an entity. What is wrong with it, or nothing.
std::string read_line(EntityState& state, const std::string& line) {
  const char letter = line[0];
  if (const auto* const setting = std::ranges::find(kSettings, letter, &Setting::letter);
      setting != std::end(kSettings)) {
    double v[3];
    const int found = read_numbers(line.c_str() + 1, v, setting->numbers);
    if (found < setting->numbers)
      return text_printf("!distressing number of data elements (expected %d, found %d)", setting->numbers, found);
    setting->apply(state, v);
    return {};
  }
  const bool outline = state.object.flags & kEobjOutlines && (letter == 'f' || letter == 'F' || letter == 'g');
  // An entity's text starts at the third character, as one separator is expected behind the
  // letter. The numbers of a setting start right behind it, so "L2" and "L 2" are the same.
  const std::string text = line.size() > 2 ? line.substr(2) : "";
  return eobj_parse_entities(state.object, outline ? 'l' : letter, text, state.style) ? "" : "!bad entity found";
}

/// The number of vertices, or 0. The first line names the object.
int read_header(std::istream& text, EobjObject& object) {
  static int name_counter = 1;
  object.name = "thing " + std::to_string(name_counter++);
  std::string line;
  for (bool first = true; read_trimmed_line(text, line); first = false) {
    const std::size_t blank = line.find(' ');
    // The name is what follows the first blank, as "trefoil" in "# trefoil". The same line may
    // hold the count: "8 cube" names the object "cube" and announces 8 vertices.
    if (first && line.size() >= 4 && blank != line.npos) object.name = line.substr(blank + 1);
    // The clamp keeps a count beyond the range of `int` from wrapping round to a plausible one;
    // INT_MAX is then refused by `eobj_read`.
    if (!line.empty() && line[0] != '#')
      return int(std::clamp<long>(std::strtol(line.c_str(), nullptr, 10), INT_MIN, INT_MAX));
  }
  return 0;
}

// Takes each polygon as a fan of triangles around its first corner, the way `EntityPen::emit`
// splits bent ones. The first triangle with an area gives the normal and the plane; a later one
// whose normal has a dot product below 0.9 with it marks the polygon as bent. For a square folded
// at a right angle along its diagonal the product is 0, so it is bent.
void eobj_compute_face_planes(EobjObject& object) {
  for (EobjEntity& entity : object.entities) {
    if (entity.kind != EobjEntity::Polygon) continue;
    const auto corner = [&](std::size_t i) { return object.vertices[entity.vertices[i]]; };
    for (std::size_t i = 2; i < entity.vertices.size(); ++i) {
      const Vector3 normal = triangle_normal(corner(0), corner(i - 1), corner(i));
      if (entity.face_normal == kOrigin && normal != kOrigin) {  // the first corners may lie in line
        entity.face_normal = normal;
        entity.face_plane = plane_from_points(corner(0), corner(i - 1), corner(i));
      }
      entity.bent = entity.bent || (normal != kOrigin && vec_dot(normal, entity.face_normal) < 0.9);
    }
  }
}

// Needs at least one vertex, which both callers make sure of, and the vertices must already have
// their final places.
void finish_geometry(EobjObject& object) {
  eobj_compute_face_planes(object);
  object.box_minimum = object.box_maximum = object.vertices[0];
  for (const Vector3& v : object.vertices) {
    object.box_minimum = vec_min(object.box_minimum, v);
    object.box_maximum = vec_max(object.box_maximum, v);
  }
}

/// Quads between pairs of components with the same number of beads.
void add_bands(EobjObject& object) {
  for (int k = 0; k + 1 < link.component_count; k += 2) {
    const ComponentRecord &a = link.component[k], &b = link.component[k + 1];
    if (a.beads() != b.beads()) {
      report_messagef("!skipping components %d and %d because they differ in number of beads", k, k + 1);
      continue;
    }
    output_textf("eobj_flags are %d\n", int(object.flags));
    EobjEntity quad;
    quad.kind = EobjEntity::Polygon;
    // Culling has the value 0x4 in both sets of flags and is taken over as it is. The bit 0x2
    // means sorted in an object but vertex normals in an entity, and so must be cleared.
    quad.flags = (object.flags & ~kEntityVertexNormals) | kEntityLit;
    quad.colour = tube_colour(k);
    for (int i = a.first, j = b.first; i <= a.last; ++i, ++j) {
      // Beads serve as vertex indices because `eobj_from_components` copies their positions in the
      // same order. With a at 0 to 3, b at 4 to 7 and successors in that order, the first quad is
      // 0, 1, 5, 4.
      quad.vertices = {i, link.next[i], link.next[j], j};
      object.entities.push_back(quad);
    }
  }
}

void add_components(EobjObject& object, bool filaments) {
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    EobjEntity entity;
    if (filaments) {
      entity.kind = c.closed ? EobjEntity::LineLoop : EobjEntity::LineStrip;
    } else {
      if (c.beads() < 3) continue;  // no surface
      entity.kind = EobjEntity::Polygon;
      entity.flags = kEntityLit;
    }
    entity.colour = tube_colour(k);
    for (int i = c.first; i <= c.last; ++i) entity.vertices.push_back(i);
    object.entities.push_back(std::move(entity));
  }
}

}  // namespace

EobjObject::~EobjObject() {
  if (!program.running || !par.Debug) return;
  if (!name.empty()) std::printf("del: %s ", name.c_str());
  for (EobjEntity& entity : entities) {
    if (entity.picture.use_count() > 1) std::fputs("not deleting texture instance... ", stderr);
    entity.picture.reset();
  }
}

EobjPointer eobj_read(std::string_view text, unsigned flags, double alpha) {
  const auto object = std::make_shared<EobjObject>();
  object->flags = flags;
  std::istringstream lines{std::string(text)};
  const int n = read_header(lines, *object);
  if (par.verbose >= 2) output_textf("%d vertices\n", n);
  if (n < 1 || n > 10'000'000) return complain(text_printf("Absurd value of %d for number of vertices!", n), 0);

  // Messages cite this number: it starts behind the header and leaves out blank lines and comments
  // between the entities.
  int number = 0;
  std::string line;
  // The count is only a claim, so the length of the text limits what is reserved: 600 characters
  // that announce 10 million vertices reserve room for 101.
  object->vertices.reserve(std::min<std::size_t>(n, text.size() / 6 + 1));  // "0 0 0\n" is the shortest line
  while (number < n) {
    ++number;
    double v[3];
    if (!read_trimmed_line(lines, line) || read_numbers(line.c_str(), v, 3) < 3)
      return complain("!error on input line, expecting three numbers", number);
    object->vertices.push_back({v[0], v[1], v[2]});
  }

  EntityState state{*object, alpha != 0};
  state.style.flags = kEntityCulled;
  while (read_trimmed_line(lines, line)) {
    if (line.empty() || line[0] == '#') continue;
    ++number;
    const auto first = static_cast<unsigned char>(line[0]);
    if (first > 127 || !std::isalpha(first))
      return complain(text_printf("!inappropriate character `%d' seen", first), number);
    if (const std::string problem = read_line(state, line); !problem.empty()) return complain(problem, number);
  }
  // The last `o` and `S` values apply to all vertices, wherever their lines stand: the offset is
  // subtracted, then the size changes, then the rotation follows. With an offset of (1, 0, 0), a
  // scale of 2 and no rotation the vertex (3, 0, 0) comes to (4, 0, 0). Later `r` lines are
  // multiplied on the right, so the last one reaches the vertex first.
  if (eobj_settings.vertex_scale != 1 || state.transforms)
    for (Vector3& v : object->vertices)
      v = state.rotation * ((v - state.offset) * (eobj_settings.vertex_scale * state.scale));
  // The culling in force after the last line decides for the object as a whole, and
  // `eobj_set_alpha` later goes by it.
  if (state.style.flags & kEntityCulled) object->flags |= kEobjCulled;
  finish_geometry(*object);
  const Vector3 &low = object->box_minimum, &high = object->box_maximum;
  if (par.verbose >= 3)
    output_textf("EOBJ bounding box: (%f, %f, %f) to (%f, %f, %f)\n", low.x, low.y, low.z, high.x, high.y, high.z);
  return object;
}

EobjPointer eobj_from_components(EobjCopy how, unsigned flags) {
  if (link.bead_count <= 2) {
    report_message("!can't work with that");
    return nullptr;
  }
  const auto object = std::make_shared<EobjObject>();
  object->flags = flags;
  object->vertices.assign(link.position.begin(), link.position.begin() + link.bead_count);
  if (how == EobjCopy::Bands)
    add_bands(*object);
  else
    add_components(*object, how == EobjCopy::Filaments);
  if (object->entities.empty()) {
    report_message("!no entities created!");
    return nullptr;
  }
  finish_geometry(*object);
  return object;
}

// Culling and sorting are only added here: an alpha set back to 1 doesn't take them away again.
void eobj_set_alpha(EobjObject& object, double alpha) {
  object.flags |= kEobjSorted;
  for (EobjEntity& entity : object.entities) {
    if (entity.flags & kEntityOwnAlpha) continue;
    entity.colour.alpha = alpha;
    // A closed model would show its inside; of an open surface half would vanish.
    if (object.flags & kEobjCulled) entity.flags |= kEntityCulled;
  }
}

void eobj_set_colour_in_range(EobjObject& object, const Colour& colour, int low, int high) {
  object.flags |= kEobjSorted;
  for (EobjEntity& entity : object.entities)
    if (std::ssize(entity.vertices) >= low && std::ssize(entity.vertices) <= high)
      entity.colour = {colour.red, colour.green, colour.blue, entity.colour.alpha};
}

// Vertices and faces are written by separate calls, so several objects can share one text: behind
// an object of 8 vertices the offset 8 turns the corners 0 1 2 into 8 9 10. Only polygons are
// written, as plain `f` lines with their colour; alpha, normals and pictures are left out, and so
// is the vertex count.
void eobj_save_part(std::string& out, const EobjObject& object, bool faces, int offset) {
  if (!faces) {
    for (const Vector3& v : object.vertices) out += text_printf("%f %f %f\n", v.x, v.y, v.z);
    return;
  }
  output_textf("saving faces with offset %d\n", offset);
  out += object.flags & kEobjCulled ? "b 1\n" : "b 0\n";
  // No usual colour has a blue of -1, so the first polygon writes its `c` line; after that only
  // changes do.
  Colour last{0, 0, -1, 1};
  for (const EobjEntity& entity : object.entities) {
    if (entity.kind != EobjEntity::Polygon) continue;
    const Colour& c = entity.colour;
    if (c.red != last.red || c.green != last.green || c.blue != last.blue)
      out += text_printf("c %f %f %f\n", c.red, c.green, c.blue);
    last = c;
    out += 'f';
    for (int i : entity.vertices) out += ' ' + std::to_string(i + offset);
    out += '\n';
  }
}

// Tests against the box and not the shape; points on its sides count as inside.
bool eobj_point_in_box(const EobjObject& object, const Vector3& p) {
  if (!(object.flags & kEobjObstacle)) return false;
  const Vector3 &low = object.box_minimum, &high = object.box_maximum;
  return p.x >= low.x && p.y >= low.y && p.z >= low.z && p.x <= high.x && p.y <= high.y && p.z <= high.z;
}

}  // namespace vortikal
