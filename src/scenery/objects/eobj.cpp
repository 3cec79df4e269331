#include "scenery/objects/eobj.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <optional>

#include "core/geometry.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "core/strings.h"
#include "render/images/image_readers.h"

namespace vortikal {

EobjSettings eobj_settings;

namespace {

constexpr std::string_view kSpace = " \t\r\n\f\v";

/// Gives the trimmed lines of a text one by one.
class LineReader {
 public:
  explicit LineReader(std::string_view text) : rest_(text) {}
  bool next(std::string& line) {
    if (rest_.empty()) return false;
    const std::size_t end = std::min(rest_.find('\n'), rest_.size());
    line = string_trim(rest_.substr(0, end), kSpace);
    rest_.remove_prefix(std::min(end + 1, rest_.size()));
    return true;
  }
  std::size_t left() const { return rest_.size(); }

 private:
  std::string_view rest_;
};

void complain(const std::string& what, int line_number) {
  report_messagef("%s (line #%d)", what.c_str(), line_number);
}

/// Reads numbers from the start of a text and tells how many there were, at most n.
int read_numbers(const char* text, double* numbers, int n) {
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
  if (entity.kind == EobjEntity::Polygon && n < 3) {
    report_messagef("!bad polygon found with too few (%d) vertices!", n);
    return false;
  }
  const bool pairs = entity.flags & kEntityVertexNormals;
  if (pairs && (n < 6 || n % 2)) {
    report_messagef("!bad fancy polygon found with too few or odd number (%d) vertices!", n);
    return false;
  }
  const std::size_t bad = text.find_first_not_of("0123456789 \t");
  if (bad != text.npos) {
    report_messagef("!bad character `%c' found", text[bad]);
    return false;
  }
  for (int i = 0; i < n; ++i) {
    const long index = std::strtol(words[i].c_str(), nullptr, 10);
    if (index >= vertex_count) {
      report_messagef("!alarming value of %ld found for vertex index", index);
      return false;
    }
    const bool is_normal = pairs && (i % 2 == 1) != eobj_settings.old_fancy_normals;
    (is_normal ? entity.normals : entity.vertices).push_back(int(index));
  }
  return n > 0;
}

/// Appends one entity; `style` has the colour, sizes and flags that are in force. False, mostly after a message.
bool eobj_parse_entities(EobjObject& object, char letter, std::string text, const EobjEntity& style) {
  EobjEntity entity = style;
  const auto* const found = std::find_if(std::begin(kEntityLetters), std::end(kEntityLetters),
                                         [&](const EntityLetter& known) { return known.letter == letter; });
  if (found == std::end(kEntityLetters)) {
    report_messagef("!unknown entity `%c' found!", letter);
    return false;
  }
  entity.kind = found->kind;
  entity.flags |= found->flags;
  if (letter == 'i' || letter == 'I') {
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
class EntityReader {
 public:
  EntityReader(EobjObject& object, double alpha) : object_(object), alpha_counts_(alpha != 0) {}

  /// False after a message without the line's number, or without any.
  bool read(const std::string& line, std::string& problem) {
    double v[3];
    for (const Setting& setting : kSettings) {
      if (setting.letter != line[0]) continue;
      const int found = read_numbers(line.c_str() + 1, v, setting.numbers);
      if (found == setting.numbers) {
        setting.apply(*this, v);
        return true;
      }
      problem = text_printf("!distressing number of data elements (expected %d, found %d)", setting.numbers, found);
      return false;
    }
    const bool outline = object_.flags & kEobjOutlines && (line[0] == 'f' || line[0] == 'F' || line[0] == 'g');
    if (eobj_parse_entities(object_, outline ? 'l' : line[0], line.size() > 2 ? line.substr(2) : "", style_))
      return true;
    problem = "!bad entity found";
    return false;
  }

  void finish() {
    if (eobj_settings.vertex_scale != 1 || transforms_)
      for (Vector3& v : object_.vertices) v = rotation_ * ((v - offset_) * (eobj_settings.vertex_scale * scale_));
    if (style_.flags & kEntityCulled) object_.flags |= kEobjCulled;
  }

 private:
  struct Setting {
    char letter;
    int numbers;
    void (*apply)(EntityReader&, const double* v);
  };
  static const Setting kSettings[8];

  EobjObject& object_;
  bool alpha_counts_;
  EobjEntity style_ = [] {
    EobjEntity style;
    style.flags = kEntityCulled;
    return style;
  }();
  bool transforms_ = false;
  double scale_ = 1;
  Vector3 offset_;
  Matrix3 rotation_;
};

const EntityReader::Setting EntityReader::kSettings[8] = {
    {'L', 1, [](EntityReader& r, const double* v) { r.style_.line_width = v[0]; }},
    {'P', 1, [](EntityReader& r, const double* v) { r.style_.point_size = v[0]; }},
    {'b', 1,
     [](EntityReader& r, const double* v) {
       r.style_.flags &= ~kEntityCulled;
       if (std::trunc(v[0]) != 0) r.style_.flags |= kEntityCulled;
     }},
    {'c', 3,
     [](EntityReader& r, const double* v) {
       r.style_.colour = {v[0], v[1], v[2], r.style_.colour.alpha};
     }},
    {'a', 1,
     [](EntityReader& r, const double* v) {
       r.style_.colour.alpha = v[0];
       r.style_.flags |= kEntityCulled | (r.alpha_counts_ ? unsigned(kEntityOwnAlpha) : 0);
       r.object_.flags |= kEobjSorted;
     }},
    {'S', 1, [](EntityReader& r, const double* v) { r.scale_ = v[0], r.transforms_ = true; }},
    {'o', 3,
     [](EntityReader& r, const double* v) {
       r.offset_ = {v[0], v[1], v[2]}, r.transforms_ = true;
     }},
    {'r', 3, [](EntityReader& r, const double* v) {
       // The matrices turn the other way round than angles count here.
       r.rotation_ = r.rotation_ * mat3_rotate_x(-v[0] * kDegree) * mat3_rotate_y(-v[1] * kDegree) *
                     mat3_rotate_z(-v[2] * kDegree);
       r.transforms_ = true;
     }}};

/// The number of vertices, or 0. The first line names the object.
int read_header(LineReader& lines, EobjObject& object) {
  static int name_counter = 1;
  object.name = "thing " + std::to_string(name_counter++);
  std::string line;
  for (bool first = true; lines.next(line); first = false) {
    const std::size_t blank = line.find(' ');
    if (first && line.size() >= 4 && blank != line.npos) object.name = line.substr(blank + 1);
    if (!line.empty() && line[0] != '#')
      return int(std::clamp(std::strtol(line.c_str(), nullptr, 10), -1L, 100000000L));
  }
  return 0;
}

void eobj_compute_face_planes(EobjObject& object) {
  for (EobjEntity& entity : object.entities) {
    if (entity.kind != EobjEntity::Polygon) continue;
    const auto corner = [&](int i) { return object.vertices[entity.vertices[i]]; };
    entity.face_plane = plane_from_points(corner(0), corner(1), corner(2));
    entity.face_normal = vec_unit({entity.face_plane[0], entity.face_plane[1], entity.face_plane[2]});
  }
}

void finish_geometry(EobjObject& object) {
  eobj_compute_face_planes(object);
  object.box_minimum = object.box_maximum = object.vertices[0];
  for (const Vector3& v : object.vertices) {
    object.box_minimum = vec_min(object.box_minimum, v);
    object.box_maximum = vec_max(object.box_maximum, v);
  }
}

Colour component_colour(int i) {
  const ComponentRecord& c = link.component[i];
  return {c.red, c.green, c.blue, 1};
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
    quad.flags = (object.flags & ~kEntityVertexNormals) | kEntityLit;
    quad.colour = component_colour(k);
    for (int i = a.first, j = b.first; i <= a.last; ++i, ++j) {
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
    entity.colour = component_colour(k);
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
  LineReader lines(text);
  const int n = read_header(lines, *object);
  if (par.verbose >= 2) output_textf("%d vertices\n", n);
  if (n < 1 || n > 10'000'000) {
    complain(text_printf("Absurd value of %d for number of vertices!", n), 0);
    return nullptr;
  }

  int number = 0;
  std::string line;
  object->vertices.reserve(std::min<std::size_t>(n, lines.left() / 6 + 1));  // "0 0 0\n" is the shortest line
  while (number < n) {
    ++number;
    double v[3];
    if (!lines.next(line) || read_numbers(line.c_str(), v, 3) < 3) {
      complain("!error on input line, expecting three numbers", number);
      return nullptr;
    }
    object->vertices.push_back({v[0], v[1], v[2]});
  }

  EntityReader entities(*object, alpha);
  std::string problem;
  while (lines.next(line)) {
    if (line.empty() || line[0] == '#') continue;
    ++number;
    const auto first = static_cast<unsigned char>(line[0]);
    if (first > 127 || !std::isalpha(first)) {
      complain(text_printf("!inappropriate character `%d' seen", first), number);
      return nullptr;
    }
    if (!entities.read(line, problem)) {
      complain(problem, number);
      return nullptr;
    }
  }
  entities.finish();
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

void eobj_set_alpha(EobjObject& object, double alpha) {
  object.flags |= kEobjSorted;
  for (EobjEntity& entity : object.entities) {
    if (entity.flags & kEntityOwnAlpha) continue;
    entity.colour.alpha = alpha;
    entity.flags |= kEntityCulled;
  }
}

void eobj_set_colour_in_range(EobjObject& object, const Colour& colour, int low, int high) {
  object.flags |= kEobjSorted;
  for (EobjEntity& entity : object.entities)
    if (std::ssize(entity.vertices) >= low && std::ssize(entity.vertices) <= high)
      entity.colour = {colour.red, colour.green, colour.blue, entity.colour.alpha};
}

void eobj_save_part(std::string& out, const EobjObject& object, bool faces, int offset) {
  if (!faces) {
    for (const Vector3& v : object.vertices) out += text_printf("%f %f %f\n", v.x, v.y, v.z);
    return;
  }
  output_textf("saving faces with offset %d\n", offset);
  out += object.flags & kEobjCulled ? "b 1\n" : "b 0\n";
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

bool eobj_point_in_box(const EobjObject& object, const Vector3& p) {
  if (!(object.flags & kEobjObstacle)) return false;
  const Vector3 &low = object.box_minimum, &high = object.box_maximum;
  return p.x >= low.x && p.y >= low.y && p.z >= low.z && p.x <= high.x && p.y <= high.y && p.z <= high.z;
}

}  // namespace vortikal
