#include "knotio/files/anim_file.h"

#include <string>

#include "command/command.h"
#include "core/files.h"
#include "core/geometry.h"
#include "core/link.h"
#include "core/output.h"
#include "render/appearance/component_colours.h"
#include "render/draw/draw_knot.h"
#include "render/view/stereo.h"

namespace vortikal {

namespace {

// A group has a frame within the group around it, whose w runs along the stick.

Vector3 inside(const Frame& frame, const Vector3& v) {
  return frame_to_local(v, frame.u, frame.v, frame.w);
}
Frame frame_along(const Vector3& stick, const Frame& last) {
  const Vector3 w = vec_unit(stick);
  if (w == kOrigin) return last;  // of two beads at one place
  const bool upright = w.z * w.z > 2000 * (w.x * w.x + w.y * w.y);
  const Vector3 u = vec_unit(vec_cross(w, upright ? kAxisX : kAxisZ));
  return {u, vec_cross(w, u), w};
}

/// Begins the group of a stick. `frame` is that of the group around it, in which `origin` lies.
void begin_stick(OutputFile& file, const Colour& colour, const Vector3& origin, const Frame& frame, const Frame& next) {
  file.printf("begin\nstick %f %f %f\n%f %f %f\n", colour.red, colour.green, colour.blue, origin.x, origin.y, origin.z);
  const char* separator = "";
  for (const Vector3& axis : {next.u, next.v, next.w}) {
    const Vector3 turned = inside(frame, axis);
    file.printf("%s%f %f %f", separator, turned.x, turned.y, turned.z);
    separator = " ";
  }
  file.write("\n1 1 1\n");
}

void write_component(OutputFile& file, int k) {
  const ComponentRecord& c = link.component[k];
  const Colour colour = component_colour(k);
  Frame frame;
  Vector3 origin = link.position[c.first];
  const int last = last_cylinder(c);
  for (int b = c.first; b <= last; ++b) {
    const Vector3 stick = link.position[link.next[b]] - link.position[b];
    const Frame next = frame_along(stick, frame);
    begin_stick(file, colour, origin, frame, next);
    origin = inside(next, stick);
    frame = next;
  }
  for (int b = c.first; b <= last; ++b) file.write("end\n");
}

/// The edges of a graph make no chain: each is a group of its own.
void write_graph(OutputFile& file) {
  for_each_shown_cylinder([&](int from, int to, int component) {
    const Vector3 start = link.position[from];
    begin_stick(file, cylinder_colour(component), start, {}, frame_along(link.position[to] - start, {}));
    file.write("end\n");
  });
}

void anout_command(const CommandWords& line) {
  const std::string name = add_extension(".anim", line.count() ? line.word(1) : "test");
  std::size_t sticks = 0;
  for_each_shown_cylinder([&](int, int, int) { ++sticks; });
  if (nothing_to_write(sticks)) return;
  OutputFile file(name);
  const WithoutGlasses colours;
  const bool grouped = link.component_count > 1 || par.HVA;
  file.write("1\n");
  if (grouped) file.write("begin\nempty 0 0 0\n0 0 0\n1 0 0 0 1 0 0 0 1\n1 1 1\n");
  if (par.HVA) write_graph(file);
  for (int i = 0; i < link.component_count && !par.HVA; ++i)
    if (!link.component[i].hidden()) write_component(file, i);
  if (grouped) file.write("end\n");
  if (file.commit()) output_textf("Data written to file `%s'.\n", name.c_str());
}

}  // namespace

void register_anim_command() {
  register_command("anout", anout_command);
}

}  // namespace vortikal
