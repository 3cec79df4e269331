/*
 * Copies the look of the scene out of the global parameters, the view and the drawing layers, and
 * writes it back later. A `SavedLook` takes its copy when it is constructed, and `put_back` may
 * run more than once. The two commands share one such object, `kept`, which a second `parsave`
 * replaces. Beads, the camera's distance and the field of view are not brought back.
 */
#include "render/view/draw_params.h"

#include <optional>

#include "command/command.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "render/appearance/gl_options.h"
#include "render/camera/camera.h"
#include "render/draw/draw_function.h"
#include "render/view/link_zoom.h"
#include "render/view/stereo.h"

namespace vortikal {

namespace {

std::optional<SavedLook> kept;  ///< by `parsave`

/// Copies what belongs to the look of the scene.
void copy_look(ParameterValues& to, const ParameterValues& from) {
  for (double ParameterValues::*member :
       {&ParameterValues::par0, &ParameterValues::par1, &ParameterValues::par2, &ParameterValues::par3,
        &ParameterValues::par4, &ParameterValues::par5, &ParameterValues::trx, &ParameterValues::try_,
        &ParameterValues::vscale, &ParameterValues::cyl_rad, &ParameterValues::cradius, &ParameterValues::sradius,
        &ParameterValues::bradius, &ParameterValues::vcA, &ParameterValues::hstart, &ParameterValues::hincr,
        &ParameterValues::value, &ParameterValues::broff})
    to.*member = from.*member;
  for (int ParameterValues::*member : {&ParameterValues::nsegments, &ParameterValues::ncurve, &ParameterValues::vcn,
                                       &ParameterValues::verbose, &ParameterValues::silent})
    to.*member = from.*member;
  to.background = from.background;
}

}  // namespace

// The default member values read the globals, so constructing the struct is what takes the copy.
// `parameters` holds the whole set, but `copy_look` brings back just the members it lists.
struct SavedLook::DrawParams {
  ParameterValues parameters = par;
  double saturation = users_saturation();
  double zoom_for_other_links = zoom_without_link();
  Matrix4 rotation = view.rotation_matrix;
  DrawLayers layers = knot_drawing_mode;
  std::string draw_function{last_drawing_function()};
};
SavedLook::SavedLook() : values_(std::make_shared<const DrawParams>()) {}

void SavedLook::put_back() const {
  copy_look(par, values_->parameters);
  users_saturation() = values_->saturation;
  // `copy_look` has just written the saved zoom. If that was fitted to another link, it must not
  // stay: saved as 0.4 while the zoom before was 1, it becomes 1. If it is the zoom fitted to the
  // present link, `zoom_without_link` gives a different value and 0.4 stays.
  if (zoom_without_link() == par.vscale) par.vscale = values_->zoom_for_other_links;
  view.rotation_matrix = values_->rotation;
  knot_drawing_mode = values_->layers;
  if (program.graphics) set_draw_function(values_->draw_function);
}

void save_restore_draw_params(int mode) {
  if (mode == 0) kept.emplace();
  if (mode == 1) kept ? kept->put_back() : report_message("!no drawing parameters have been saved");
}

void register_draw_params() {
  register_command("parsave,pars", [](const CommandWords&) { save_restore_draw_params(0); });
  register_command("parrestore,parr,parres", [](const CommandWords&) { save_restore_draw_params(1); });
}

}  // namespace vortikal
