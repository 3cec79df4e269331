#include "dynamics/watch/field_lines.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include <GL/gl.h>

#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "core/files.h"
#include "core/geometry.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parallel.h"
#include "core/program.h"
#include "core/strings.h"
#include "render/appearance/gl_options.h"
#include "render/draw/beads.h"
#include "render/draw/draw_knot.h"
#include "render/draw/line_pen.h"
#include "render/specials/special_options.h"

namespace vortikal {

namespace {

enum FieldType { kLorenz, kMagnetic, kStandardMap, kStandardMap3d };
enum TracerMethod { kBeads, kGrid, kCubic, kCustom };
constexpr const char* kTypes[] = {"lorenz", "magnetic", "standardmap", "3dstandardmap"};
constexpr const char* kMethods[] = {"beads", "grid", "cubic", "custom"};

struct FieldSettings {
  int type = kLorenz, method = kBeads;
  int npoints = 432;   ///< steps of a line, or of each half of a magnetic one
  int ncells = 8;      ///< of a grid of start points, along each axis
  double step = 0.02;  ///< of magnetic lines, times the field
  double gsize = 10;   ///< half the width of a grid of start points
  double deltat = 0.001;
  double start = 0;  ///< size of the marks at the start points; drawn from 0.5 on
  double poff = 0, toff = 0;
  std::vector<Vector3> custom;  ///< start points installed by the user
} field;
double kick_strength = 0.6;  // of the standard map

struct {
  long points = 0, lines = 0;
} drawn;

// Start points, by number.

long start_points() {
  const long n = field.ncells + 1L;
  switch (field.method) {
    case kBeads:
      return link.bead_count;
    case kGrid:
      return n * n;
    case kCubic:
      return n * n * n;
    default:
      return long(field.custom.size());
  }
}
Vector3 start_point(long i) {
  if (field.method == kBeads) return link.position[i];
  if (field.method == kCustom) return field.custom[i];
  const long n = field.ncells + 1L;
  auto place = [](long k) { return field.gsize * (2.0 * double(k) / field.ncells - 1); };
  if (field.method == kGrid) return {place(i / n), place(i % n), 0};
  return {place(i / (n * n)), place(i / n % n), place(i % n)};
}

// The magnetic field of a current along the cylinders, by the law of Biot and Savart.

/// The beads in their order, each component closed by its first bead once more.
struct {
  std::vector<double> x, y, z;
  std::vector<double> current;  ///< from each point to the next: 1, or 0 between components
} wires;

void lay_wires() {
  wires = {};
  auto add = [](int bead, double current) {
    const Vector3& p = link.position[bead];
    wires.x.push_back(p.x), wires.y.push_back(p.y), wires.z.push_back(p.z);
    wires.current.push_back(current);
  };
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    for (int i = c.first; i <= last_cylinder(c); ++i) add(i, 1);
    add(c.closed ? c.first : c.last, 0);
  }
}

#pragma GCC push_options
#pragma GCC optimize("fast-math")  // the sum may be taken in any order
FOR_ALL_PROCESSORS
void add_wire_fields(int n, const double* __restrict x, const double* __restrict y, const double* __restrict z,
                     const double* __restrict current, double px, double py, double pz, double* __restrict distance,
                     double* sum) {
  for (int i = 0; i < n; ++i) {
    const double ax = x[i] - px, ay = y[i] - py, az = z[i] - pz;
    distance[i] = __builtin_sqrt(ax * ax + ay * ay + az * az);
  }
  double sx = 0, sy = 0, sz = 0;
  for (int i = 0; i + 1 < n; ++i) {
    const double ax = x[i] - px, ay = y[i] - py, az = z[i] - pz;
    const double bx = x[i + 1] - px, by = y[i + 1] - py, bz = z[i + 1] - pz;
    const double product = distance[i] * distance[i + 1], angle = product + ax * bx + ay * by + az * bz;
    // A wire has no field on its own line.
    const double size = angle > 1e-13 * product ? current[i] * (distance[i] + distance[i + 1]) / (product * angle) : 0;
    sx += (ay * bz - az * by) * size, sy += (az * bx - ax * bz) * size, sz += (ax * by - ay * bx) * size;
  }
  sum[0] = sx, sum[1] = sy, sum[2] = sz;
}
#pragma GCC pop_options

Vector3 magnetic_field(const Vector3& p) {
  thread_local std::vector<double> distances;
  const auto& w = wires;
  distances.resize(w.x.size());
  double sum[3];
  add_wire_fields(int(w.x.size()), w.x.data(), w.y.data(), w.z.data(), w.current.data(), p.x, p.y, p.z,
                  distances.data(), sum);
  return {sum[0], sum[1], sum[2]};
}

// Tracers. Each gives the points of one line; of a magnetic one first the half along the field, then the other.

/// A wire itself has no field line. One that is to start there starts beside it and goes round it.
Vector3 beside_wires(const Vector3& start) {
  Vector3 place = start;
  for_each_cylinder([&](int i, int) {
    const Vector3 &a = link.position[i], &b = link.position[link.next[i]];
    if (place == start && point_segment_distance(start, a, b) < 0.01) place += vec_unit(vec_perp(b - a));
  });
  return place;
}
/// One step along the field, shorter than `step` where the line bends much, as it does next to a wire. By the rule of
/// Runge and Kutta, or, where the line is nearly straight, by that of the midpoint, which asks for the field less
/// often.
Vector3 magnetic_step(const Vector3& p, double step) {
  const Vector3 a = magnetic_field(p);
  Vector3 b = magnetic_field(p + step / 2 * a);
  auto bends = [&](double cosine) { return vec_dot(a, b) < cosine * vec_length(a) * vec_length(b); };
  for (; bends(0.98); b = magnetic_field(p + step / 2 * a)) step /= 2;
  if (!bends(0.999)) return p + step * b;
  const Vector3 c = magnetic_field(p + step / 2 * b), d = magnetic_field(p + step * c);
  return p + step / 6 * (a + 2 * b + 2 * c + d);
}
void trace_magnetic_lines(const Vector3& start, std::vector<Vector3>& line) {
  const Vector3 first = beside_wires(start);
  for (double step : {field.step, -field.step}) {
    line.push_back(first);
    for (int i = 0; i < field.npoints; ++i) line.push_back(magnetic_step(line.back(), step));
  }
}
void field_lorenz(const Vector3& start, std::vector<Vector3>& line) {
  Vector3 p = start;
  for (int i = 0; i <= 20 * field.npoints; ++i) {
    if (i % 5 == 0) line.push_back(p);  // the flow is fast far outside, where fewer points would show corners
    p += field.deltat * Vector3{10 * (p.y - p.x), p.x * (28 - p.z) - p.y, p.x * p.y - 2.666666666 * p.z};
  }
}
/// The square from -10 to 10 is the whole torus.
void field_standard_map(const Vector3& start, double kick, std::vector<Vector3>& line) {
  constexpr double kTurn = 2 * kPi;
  double a = fmod_floor(field.poff + (start.x + 10) * kPi / 10, kTurn);
  double b = fmod_floor(field.toff + (start.y + 10) * kPi / 10, kTurn);
  Vector3 p = start;
  for (int i = 0; i <= field.npoints; ++i) {
    line.push_back(p);
    const double s = a + kick * std::sin(b);
    a = fmod_floor(s, kTurn);
    b = fmod_floor(b + s, kTurn);
    p.x = fmod_floor(a + kTurn - field.poff, kTurn) * 10 / kPi - 10;
    p.y = fmod_floor(b + kTurn - field.toff, kTurn) * 10 / kPi - 10;
  }
}
void trace_line(const Vector3& start, std::vector<Vector3>& line) {
  line.clear();
  switch (field.type) {
    case kMagnetic:
      return trace_magnetic_lines(start, line);
    case kLorenz:
      return field_lorenz(start, line);
    case kStandardMap:
      return field_standard_map(start, kick_strength, line);
    default:
      return field_standard_map(start, 1.3 + 0.07 * start.z, line);
  }
}

void draw_points(GLenum kind, const Vector3* first, const Vector3* end) {
  if (!program.graphics) return;
  const double shortest = kind == GL_LINE_STRIP ? 2 / pixels_per_unit() : 0;  // smaller pieces would leave gaps
  glBegin(kind);
  const Vector3* before = first;
  for (const Vector3* p = first; p != end; ++p) {
    if (p != first && p + 1 != end && vec_dist2(*p, *before) < shortest * shortest) continue;
    glVertex3d(p->x, p->y, p->z);
    before = p;
  }
  glEnd();
}
void show_line(const std::vector<Vector3>& line, OutputFile* dump) {
  const Vector3 *first = line.data(), *end = first + line.size();
  if (field.type != kMagnetic) return draw_points(field.type == kLorenz ? GL_LINE_STRIP : GL_POINTS, first, end);
  const Vector3* middle = first + line.size() / 2;
  draw_points(GL_LINE_STRIP, first, middle);
  draw_points(GL_LINE_STRIP, middle, end);
  drawn.points += 2L * field.npoints;
  ++drawn.lines;
  for (const Vector3* p = first; dump && p != end; ++p) {
    dump->printf("%f %f %f\n", p->x, p->y, p->z);
    if (p + 1 == middle || p + 1 == end) dump->write("\n");
  }
}

// The command

// Each option gets the line from its own word on and gives the number of values that it has used, or kEnd.

using Words = const CommandWords&;
constexpr int kEnd = -1;

int field_install_custom(Words) {
  if (link.bead_count == 0) {
    report_message("!nothing to install");
    return 0;
  }
  field.custom.assign(link.position.begin(), link.position.begin() + link.bead_count);
  output_text("current link installed as custom locations\n");
  return 0;
}

/// Reads the word behind an option as one of four names; without a word the choice is only shown.
void choose_name(int& choice, const char* const (&names)[4], const std::string& word, const char* what) {
  if (!word.empty()) {
    const auto found = std::find_if(names, names + 4, [&](const char* name) { return match_abbrev(word, name); });
    if (found == names + 4) {
      std::string all;
      for (const char* name : names) all += std::string(name) + " ";
      return report_messagef("!Unknown option `%s', choose from: %s", word.c_str(), all.c_str());
    }
    choice = int(found - names);
  }
  output_textf("%s set to `%s'\n", what, names[choice]);
  if (&choice == &field.method && choice == kCustom && field.custom.empty())
    output_text("no custom locations installed\n");
}

int field_set_type(Words line) {
  choose_name(field.type, kTypes, line.word(1), "field type");
  return 1;
}
int field_set_tracer(Words line) {
  choose_name(field.method, kMethods, line.word(1), "tracer method");
  return 1;
}

int set_count(Words line, const char* name, int& count, int most) {
  if (line.count() > 0) {
    const int n = line.integer(1);
    if (n <= 0 || n > most) {
      const std::string rule = n <= 0 ? "should be positive" : text_printf("at most %d", most);
      report_messagef("!absurd value of %d for %s (%s)", n, name, rule.c_str());
      return kEnd;
    }
    count = n;
  }
  output_textf("%s set to %d\n", name, count);
  return 1;
}
int set_real(Words line, const char* name, double& value, const char* verb = "set to", bool answers = true) {
  if (line.count() > 0) value = line.real(1);
  if (answers) output_textf("%s %s %f\n", name, verb, value);
  return 1;
}

const OptionWord<int (*)(Words line)> kOptions[] = {
    {"type", field_set_type},
    {"tracer", field_set_tracer},
    {"npoints", [](Words line) { return set_count(line, "npoints", field.npoints, 100'000); }},
    {"ncells", [](Words line) { return set_count(line, "ncells", field.ncells, 100); }},
    {"step", [](Words line) { return set_real(line, "step", field.step); }},
    {"deltat", [](Words line) { return set_real(line, "deltat", field.deltat, "to"); }},
    {"K", [](Words line) { return set_real(line, "K", kick_strength, "to", par.verbose); }},
    {"poff", [](Words line) { return set_real(line, "poff", field.poff, "to", par.verbose); }},
    {"toff", [](Words line) { return set_real(line, "toff", field.toff, "to", par.verbose); }},
    {"gsize", [](Words line) { return set_real(line, "gsize", field.gsize); }},
    {"start", [](Words line) { return set_real(line, "start", field.start); }},
    {"install", field_install_custom},
    {"save", [](Words) { return 0; }},
};

void field_command(const CommandWords& line) {
  if (line.count() == 0) {
    output_textf("Current field type is `%s', traced using the `%s' method.\n", kTypes[field.type],
                 kMethods[field.method]);
    return output_textf("%ld points drawn in %ld field lines\n", drawn.points, drawn.lines);
  }

  for (int i = 1; i <= line.count(); ++i) {
    const std::string& word = line.word(i);
    const auto* option = find_option(kOptions, word);
    if (!option)
      return report_messagef("!unknown option `%s', choose from: type tracer npoints ncells step gsize start install",
                             word.c_str());
    const int used = (*option)(line.behind(i));
    if (used == kEnd) return;
    i += used;
  }
}

void field_reset() {
  field = {};
}

}  // namespace

void field_draw_lines() {
  drawn = {};
  std::optional<LinePen> pen;
  if (program.graphics) {
    pen.emplace(line_style.line_width * par.vscale);
    glPushAttrib(GL_ENABLE_BIT | GL_CURRENT_BIT | GL_POINT_BIT);
    glDisable(GL_LIGHTING);
    glPointSize(float(line_width_scale));
    gl_text_colour(special_colours.colF);
  }
  std::optional<OutputFile> dump;
  if (par.Debug == 8888) {
    std::printf("opening file for saving!\n");
    dump.emplace("f");
  }
  if (field.type == kMagnetic) lay_wires();

  // Lines are independent of each other: many are traced at once, then drawn in their order.
  constexpr long kAtOnce = 32;
  std::vector<std::vector<Vector3>> lines(kAtOnce);
  for (long first = 0, n = start_points(); first < n; first += kAtOnce) {
    const int count = int(std::min(kAtOnce, n - first));
    parallel_for(count, [&](int i) { trace_line(start_point(first + i), lines[i]); });
    for (int i = 0; i < count; ++i) show_line(lines[i], dump ? &*dump : nullptr);
  }

  if (dump) {
    std::printf("closing file!\n");
    dump->commit();
    par.Debug = 0;
  }
  if (!program.graphics) return;
  if (field.start > 0.5) {
    glPointSize(float(field.start * line_width_scale));
    glColor3d(1, anaglyph_greys, anaglyph_greys);
    glBegin(GL_POINTS);
    for (long i = 0, n = start_points(); i < n; ++i) {
      const Vector3 p = start_point(i);
      glVertex3d(p.x, p.y, p.z);
    }
    glEnd();
  }
  glPopAttrib();
}

void register_field_commands() {
  register_command("field", field_command);
  register_draw_layer(kFieldLayer, field_draw_lines);
  add_reset_hook(ResetStep::Collections, field_reset);
}

}  // namespace vortikal
