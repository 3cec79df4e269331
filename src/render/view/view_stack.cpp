#include "render/view/view_stack.h"

#include <string>
#include <vector>

#include "command/command.h"
#include "core/output.h"
#include "core/parameters.h"
#include "render/appearance/gl_options.h"
#include "render/camera/camera.h"
#include "render/camera/rotate.h"

namespace vortikal {

namespace {

struct ViewSnapshot {
  double vscale, sradius, cradius, bradius, trx, try_, trz;
  DrawLayers layers;
  Matrix4 rotation;
};
std::vector<ViewSnapshot> view_stack;

void push_view() {
  view_stack.push_back({par.vscale, par.sradius, par.cradius, par.bradius, par.trx, par.try_, par.trz,
                        knot_drawing_mode, view.rotation_matrix});
}
void pop_view() {
  if (view_stack.empty()) return report_message("!no view to pop");
  const ViewSnapshot& s = view_stack.back();
  par.vscale = s.vscale;
  par.sradius = s.sradius, par.cradius = s.cradius, par.bradius = s.bradius;
  par.trx = s.trx, par.try_ = s.try_, par.trz = s.trz;
  knot_drawing_mode = s.layers;
  view.rotation_matrix = s.rotation;
  view_stack.pop_back();
}

void view_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (word == "push") return push_view();
  if (word == "pop") return pop_view();
  if (word == "matrix" && line.count() == 7) set_view_axes(line.vector(2), line.vector(5));
}

}  // namespace

void register_view_stack() {
  register_command("view", view_command);
}

}  // namespace vortikal
