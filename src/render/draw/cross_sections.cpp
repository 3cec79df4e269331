/*
 * Keeps outlines for tubes by name and cuts polygons into triangles. An outline is made from the
 * beads of the link on the screen, then given to a component by name, and can be turned back into
 * a knot. The sections live in one map, and the version rises when that map is cleared or a
 * section is installed, so that whoever remembers the number can tell that its copy is out of
 * date.
 */
#include "render/draw/cross_sections.h"

#include <algorithm>
#include <map>
#include <numeric>

#include "command/arguments.h"
#include "command/command.h"
#include "command/options.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"
#include "knotio/objects/scene.h"
#include "render/draw/tube_geometry.h"

namespace vortikal {

namespace {

constexpr int kLongestName = 8;

std::map<std::string, CrossSection> sections;
int next_number = 0, version = 0;

// Twice the signed area of the triangle a, b, c seen along z, positive when it runs anticlockwise:
// (0,0), (1,0), (0,1) give 1. The z of the corners is ignored.
double cross2(const Vector3& a, const Vector3& b, const Vector3& c) {
  return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

// The text ends its own line, so the formats that take it in add no line break.
std::string describe(const CrossSection& section) {
  const int triangles = int(section.triangles.size()) / 3;
  std::string text = text_printf("%d points", int(section.points.size()));
  if (triangles > 0) text += ", " + count_noun(triangles, "triangle");
  return text + "\n";
}

void xsection_init(const CommandWords&) {
  sections.clear();
  next_number = 0;
  ++version;
}

// Checks everything before it changes anything, so a refused section leaves the map, the numbering
// and the version as they were. `xsect install square 0 1 2 0 2 3` with a link of 4 beads keeps 4
// points and 2 triangles. An existing section of the same name is replaced.
void xsection_install(const CommandWords& line) {
  const int n = link.bead_count;
  if (n <= 2) return report_message("!too few beads");
  if (n > tube_limits.nsegments) return report_message("!too many beads");
  if (link.component_count != 1) return report_message("!must have one component");
  if (!link.component[0].closed) return report_message("!component must be closed");
  const std::string name = line.count() >= 2 ? line.word(2) : "xsect" + std::to_string(next_number);
  if (int(name.size()) > kLongestName)
    return report_messagef("!name `%s' longer than maximum length allowed (%d)", name.c_str(), kLongestName);
  // The positions are copied, so the link may move afterwards without changing the section.
  CrossSection section{{link.position.begin(), link.position.begin() + n}, {}};
  for (int i = 3; i <= line.count(); ++i) section.triangles.push_back(line.integer(i));
  if (section.triangles.size() % 3) return report_message("!number of indices must be a multiple of three");
  for (int index : section.triangles)
    if (index < 0 || index >= n)
      return report_messagef("!illegal value of %d for index, must be from 0 to %d\n", index, n - 1);
  output_textf("xsection `%s' installed with %s", name.c_str(), describe(section).c_str());
  // Adds 1 only when the name was made up here, so the next unnamed section gets a fresh number.
  next_number += line.count() < 2;
  sections[name] = std::move(section);
  ++version;
}

void xsection_print(const CommandWords& line) {
  const CrossSection* section = xsection_lookup(line.word(2));
  if (!section) return report_messagef("!xsect `%s' not found\n", line.word(2).c_str());
  for (std::size_t i = 0; i < section->points.size(); ++i) {
    const Vector3& p = section->points[i];
    output_textf("%d: %f %f %f\n", int(i), p.x, p.y, p.z);
  }
  if (section->triangles.empty()) return;
  output_text("triangle info: ");
  for (int index : section->triangles) output_textf(" %d", index);
  output_text("\n");
}

void xsection_list(const CommandWords&) {
  for (const auto& [name, section] : sections) output_text(name + ": " + describe(section));
}

// Stores the name alone and doesn't look it up, so a section may be given to a component before it
// is installed.
void xsection_use(const CommandWords& line) {
  if (line.count() < 3)
    return output_text("Usage: xsect use XSECT_NAME COMPONENT\n       COMPONENT can be the name or the number\n");
  const std::string& name = line.word(2);
  if (int(name.size()) > kLongestName)
    return report_messagef("!name `%s' longer than maximum length allowed (%d)", name.c_str(), kLongestName);
  const int k = component_argument(line, 3);
  if (!valid_component(k)) return report_messagef("!bad value of %d for component number", k);
  link.component[k].cross_section = name;
}

// Hands the outline over as a closed filament, so that it can be changed as a knot and installed
// again.
void xsection_get(const CommandWords& line) {
  if (line.count() < 2) return output_text("Usage: xsect get XSECT_NAME\n");
  const CrossSection* section = xsection_lookup(line.word(2));
  if (!section) return report_messagef("!xsect `%s' not found", line.word(2).c_str());
  Knot knot;
  knot.filaments.push_back(Filament(section->points, true));
  knot_to_scene(knot);
}

const OptionWord<> kOptions[] = {{"init", xsection_init}, {"install", xsection_install}, {"print", xsection_print},
                                 {"list", xsection_list}, {"use", xsection_use},         {"get", xsection_get}};

void xsection_command(const CommandWords& line) {
  if (!run_option(kOptions, line))
    report_messagef("!unknown option `%s', use one of: init install list use get", line.word(1).c_str());
}

}  // namespace

// The pointer stays good while other sections are installed, since a map doesn't move its entries.
// Installing the same name again changes what it points to, and `init` makes it invalid.
const CrossSection* xsection_lookup(const std::string& name) {
  const auto found = sections.find(name);
  return found == sections.end() ? nullptr : &found->second;
}
int xsection_version() {
  return version;
}

// Each pass adds one triangle and removes one corner, so n corners give n - 2 triangles: 5 corners
// give 9 indices. Fewer than 3 corners give none. The triangles turn the same way round as the
// polygon.
std::vector<int> triangulate_polygon(const std::vector<Vector3>& corners) {
  std::vector<int> left(corners.size()), triangles;
  std::iota(left.begin(), left.end(), 0);
  double area = 0;
  // A fan of triangles from corner 0; parts outside a hollow polygon count negative and cancel.
  // Its sum is twice the area, with the sign of the direction.
  for (std::size_t i = 1; i + 1 < corners.size(); ++i) area += cross2(corners[0], corners[i], corners[i + 1]);
  // Multiplying by this lets the tests below treat clockwise outlines like anticlockwise ones.
  const double sense = area < 0 ? -1 : 1;
  // Cuts off one corner after the other whose triangle holds no other corner.
  while (left.size() > 2) {
    const std::size_t n = left.size();
    std::size_t ear = 0;
    for (; ear < n; ++ear) {
      const int ia = left[(ear + n - 1) % n], ib = left[ear], ic = left[(ear + 1) % n];
      const Vector3 &a = corners[ia], &b = corners[ib], &c = corners[ic];
      // A hollow corner, or one on a straight line, can't be cut off now. It may become an ear
      // once its neighbours are gone.
      if (sense * cross2(a, b, c) <= 0) continue;
      // A corner on the edge of the triangle counts as inside, hence >= 0. The three corners of
      // the triangle itself must be left out, as they would all pass.
      const auto lies_inside = [&](int i) {
        const Vector3& p = corners[i];
        return i != ia && i != ib && i != ic && sense * cross2(a, b, p) >= 0 && sense * cross2(b, c, p) >= 0 &&
               sense * cross2(c, a, p) >= 0;
      };
      if (std::ranges::none_of(left, lies_inside)) break;
    }
    // Taking corner 0 regardless makes `left` shrink in every pass, so the loop ends for crossed
    // outlines too.
    if (ear == n) ear = 0;  // only what isn't simple has no ear
    triangles.insert(triangles.end(), {left[(ear + n - 1) % n], left[ear], left[(ear + 1) % n]});
    left.erase(left.begin() + std::ptrdiff_t(ear));
  }
  return triangles;
}

void register_cross_sections() {
  register_command("xsection,xsect", xsection_command);
}

}  // namespace vortikal
