#include "render/view/draw_params.h"

#include <algorithm>
#include <array>
#include <functional>
#include <optional>

#include "command/command.h"
#include "command/language.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "render/appearance/component_colours.h"
#include "render/appearance/gl_options.h"
#include "render/camera/camera.h"
#include "render/draw/draw_function.h"
#include "render/specials/special_items.h"

namespace vortikal {

namespace {

/// A parameter that an assignment may change without asking for a redraw.
struct Watched {
  double value;
  bool matters = true;  ///< what is on show depends on it
};

auto watched_parameters() {
  const bool tubes = knot_drawing_mode & kTubeLayer, labels = special_modes & kSpecialLabels,
             grid = special_modes & kSpecialGrid,
             arrows = knot_drawing_mode & kForceLayer || special_modes & (kSpecialFrameAxes | kSpecialAttitude);
  const bool surface_way = last_drawing_function() != "normal";
  return std::array{Watched{par.trx},
                    Watched{par.try_},
                    Watched{par.vscale},
                    Watched{double(par.background)},
                    Watched{par.twist},
                    Watched{par.hstart},
                    Watched{par.hincr},
                    Watched{double(par.p4dsm)},
                    Watched{par.saturation},
                    Watched{par.value},
                    Watched{double(par.grmode)},
                    Watched{double(par.vcn)},
                    Watched{par.vcphi},
                    Watched{double(par.scmode)},
                    Watched{double(par.ccmode)},
                    Watched{par.cluster_radius},
                    Watched{par.vcA},
                    Watched{double(knot_drawing_mode)},
                    Watched{double(par.nsegments)},
                    Watched{par.sradius},
                    Watched{par.cradius},
                    Watched{double(par.grmajor)},
                    Watched{double(par.grminor)},
                    Watched{par.grsize},
                    Watched{par.broff, drawing_function_is_broken()},
                    Watched{par.par0, surface_way},
                    Watched{par.par1, surface_way},
                    Watched{par.par2, surface_way},
                    Watched{double(par.i), surface_way},
                    Watched{double(par.j), surface_way},
                    Watched{double(par.k), surface_way},
                    Watched{par.nscale, surface_way},
                    Watched{par.rnscale, surface_way},
                    Watched{par.rnoffset, surface_way},
                    Watched{par.fmax, surface_way},
                    Watched{double(par.ncurve), tubes},
                    Watched{par.bezcpp, tubes},
                    Watched{par.fscale, arrows},
                    Watched{par.ascale, arrows},
                    Watched{double(par.label_mode), labels},
                    Watched{double(par.HVA)},
                    Watched{double(par.grradials), grid},
                    Watched{par.grlwidth, grid},
                    Watched{par.fov},
                    Watched{par.aspect},
                    Watched{par.bradius, bool(knot_drawing_mode & kBeadLayer)}};
}

std::optional<SavedLook> kept;  ///< by `parsave`

/// Copies what belongs to the look of the scene.
void copy_look(ParameterValues& to, const ParameterValues& from) {
  for (double ParameterValues::*member :
       {&ParameterValues::par0, &ParameterValues::par1, &ParameterValues::par2, &ParameterValues::par3,
        &ParameterValues::par4, &ParameterValues::par5, &ParameterValues::trx, &ParameterValues::try_,
        &ParameterValues::vscale, &ParameterValues::cradius, &ParameterValues::sradius, &ParameterValues::bradius,
        &ParameterValues::vcA, &ParameterValues::saturation, &ParameterValues::hstart, &ParameterValues::hincr,
        &ParameterValues::value, &ParameterValues::broff})
    to.*member = from.*member;
  for (int ParameterValues::*member : {&ParameterValues::nsegments, &ParameterValues::ncurve, &ParameterValues::vcn,
                                       &ParameterValues::verbose, &ParameterValues::silent})
    to.*member = from.*member;
  to.background = from.background;
}

}  // namespace

bool check_for_dirt() {
  static auto last = watched_parameters();
  static bool first = true;
  const auto now = watched_parameters();
  const auto differs = [](const Watched& a, const Watched& b) { return a.matters && a.value != b.value; };
  if (first || !std::equal(now.begin(), now.end(), last.begin(), std::not_fn(differs))) {
    first = false;
    last = now;
    par.dirty = 1;
    keep_shown_hues();
    if (par.Debug >= 4) output_text("check_for_dirt () finds dirt.\n");
  }
  return par.dirty;
}

void redisplay_if_dirty() {
  check_for_dirt();
  if (par.dirty || par.locdirty) redisplay_view();
}

struct SavedLook::DrawParams {
  ParameterValues parameters = par;
  Matrix4 rotation = view.rotation_matrix;
  DrawLayers layers = knot_drawing_mode;
  std::string draw_function{last_drawing_function()};
};
SavedLook::SavedLook() : values_(std::make_shared<const DrawParams>()) {}

void SavedLook::put_back() const {
  copy_look(par, values_->parameters);
  view.rotation_matrix = values_->rotation;
  knot_drawing_mode = values_->layers;
  if (program.graphics) set_draw_function(values_->draw_function);
  par.dirty = 1;
}

void save_restore_draw_params(int mode) {
  if (mode == 0) kept.emplace();
  if (mode == 1) kept ? kept->put_back() : report_message("!no drawing parameters have been saved");
}

void register_draw_params() {
  register_command(
      "parsave,pars", [](const CommandWords&) { save_restore_draw_params(0); }, kHarmless);
  register_command(
      "parrestore,parr,parres", [](const CommandWords&) { save_restore_draw_params(1); }, kHarmless);
  check_redraw = redisplay_if_dirty;
}

}  // namespace vortikal
