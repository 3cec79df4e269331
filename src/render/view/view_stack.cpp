/*
 * Keeps copies of seven view parameters, the drawing mode and the rotation matrix on a stack. The
 * same tuple of references serves both ways: turned into a snapshot it copies the values, and
 * assigned to it writes them back.
 */
#include "render/view/view_stack.h"

#include <string>
#include <tuple>
#include <vector>

#include "command/command.h"
#include "core/output.h"
#include "core/parameters.h"
#include "render/appearance/gl_options.h"
#include "render/camera/camera.h"
#include "render/camera/rotate.h"

namespace vortikal {

namespace {

using ViewSnapshot = std::tuple<double, double, double, double, double, double, double, DrawLayers, Matrix4>;
std::vector<ViewSnapshot> view_stack;

/// What a snapshot holds.
auto present_view() {
  return std::tie(par.vscale, par.sradius, par.cradius, par.bradius, par.trx, par.try_, par.trz, knot_drawing_mode,
                  view.rotation_matrix);
}
void pop_view() {
  if (view_stack.empty()) return report_message("!no view to pop");
  present_view() = view_stack.back();
  view_stack.pop_back();
}

void view_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (word == "push") return view_stack.push_back(present_view());
  if (word == "pop") return pop_view();
  // Words 2 to 4 make one vector and 5 to 7 the other, so another count changes nothing.
  if (word == "matrix" && line.count() == 7) set_view_axes(line.vector(2), line.vector(5));
}

}  // namespace

void register_view_stack() {
  register_command("view", view_command);
}

}  // namespace vortikal
