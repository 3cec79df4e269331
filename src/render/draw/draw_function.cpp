/*
 * Holds the list of drawing functions, puts the chosen one's hooks into pfun, and measures the
 * twist that closes tubes. Functions are registered first; a name or abbreviation then passes
 * through select, which installs the hooks and remembers the name, the kind of surface and a copy
 * of pfun. That copy tells later whether the hooks are still those of the choice. The twist is
 * measured by drawing closed tubes with empty hooks, and SmartTwists puts the old values back when
 * it goes out of scope.
 */
#include "render/draw/draw_function.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include <GL/gl.h>

#include "app/shell/display.h"
#include "app/shell/windows.h"
#include "command/lending.h"
#include "command/reset.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "render/appearance/component_colours.h"
#include "render/draw/breakup.h"
#include "render/draw/draw_knot.h"
#include "render/draw/surface_modes.h"
#include "render/draw/swept_tube.h"

namespace vortikal {

namespace {

/// The order in which an abbreviation is tried.
constexpr std::string_view kOrder =
    " normal nothing anormal bnormal spectrum forces broken sbroken newbroken tbroken t2broken texture rnormal snormal "
    "cnormal dnormal circ flat SE shadow wshadow hflat enormal companion optik raw skipping ";

std::vector<DrawFunction> draw_functions;
std::string current = "normal", save_drawing_function = "normal";
bool broken = false;
KeptSurface kept = KeptSurface::Whole;
// What pfun held right after the last choice, for comparison in draws_chosen_way.
PrimitiveTable installed = default_primitives();

// The spaces keep `normal` from being found inside `anormal`. A name that isn't in the list gives
// npos and so sorts behind the others.
std::size_t place(const DrawFunction& function) {
  return kOrder.find(" " + std::string(function.name) + " ");
}

// The first match in the sorted list wins, so an abbreviation that fits both `normal` and
// `nothing` means `normal`. Functions that write files are passed over unless the caller allows
// them. The pointer leads into the vector and holds until another function is registered.
const DrawFunction* find_draw_function(std::string_view name, bool with_files) {
  for (const DrawFunction& function : draw_functions)
    if (match_abbrev(name, function.name) && (with_files || !function.writes_file)) return &function;
  report_message("!Unknown drawing function.");
  return nullptr;
}

// A hook that the function leaves null keeps what pfun has already, so the rest comes from the
// function chosen before.
void install(const DrawFunction& function) {
  const auto take = [](auto& hook, auto wanted) { hook = wanted ? wanted : hook; };
  const PrimitiveTable& hooks = function.hooks;
  take(pfun.normal, hooks.normal), take(pfun.vertex, hooks.vertex);
  take(pfun.begin_polygon, hooks.begin_polygon), take(pfun.end_polygon, hooks.end_polygon);
  take(pfun.begin_quad, hooks.begin_quad), take(pfun.end_quad, hooks.end_quad);
  take(pfun.begin_lines, hooks.begin_lines), take(pfun.end_lines, hooks.end_lines);
  take(pfun.begin_closedline, hooks.begin_closedline), take(pfun.end_closedline, hooks.end_closedline);
}

// An unknown name changes nothing. A function with a script hands over to it and returns before
// the state here is touched.
void select(std::string_view name, bool with_files) {
  const CurrentWindow view(windows[kViewWindow].id);
  const DrawFunction* function = find_draw_function(name, with_files);
  if (!function) return;
  if (!function->script.empty()) return void(read_own_script(function->script));
  broken = function->broken;
  install(*function);
  kept = function->kept;
  // Copied before on_select runs, so a hook that on_select or later code replaces makes
  // draws_chosen_way false.
  installed = pfun;
  if (function->on_select) function->on_select();
  current = name;
}

void draw_command(const CommandWords& line) {
  if (line.count() == 0) return report_message("!needs at least one argument");
  if (line.count() == 1) return select(line.word(1), false);
  const DrawFunction* function = find_draw_function(line.word(1), false);
  if (!function) return;
  if (!function->options) return report_messagef("!`%s' takes no further words", std::string(function->name).c_str());
  // The options are read before the function is selected, so its on_select already finds them set.
  function->options(line);
  select(line.word(1), false);
}

}  // namespace

// Inserts behind functions of the same place, so the list stays sorted and those outside kOrder
// keep the order of their registration.
void register_draw_function(const DrawFunction& function) {
  const auto before = [](const DrawFunction& a, const DrawFunction& b) { return place(a) < place(b); };
  draw_functions.insert(std::upper_bound(draw_functions.begin(), draw_functions.end(), function, before), function);
}

// For functions that do their work at the end of a quad: the normals, vertices and its beginning
// do nothing.
PrimitiveTable quad_hooks(void (*end_quad)()) {
  return {
      .normal = do_nothing_with_vect, .vertex = do_nothing_with_vect, .begin_quad = do_nothing, .end_quad = end_quad};
}

void set_draw_function(std::string_view name) {
  select(name, true);
}
const std::string& last_drawing_function() {
  return current;
}
bool drawing_function_is_broken() {
  return broken;
}

bool draws_chosen_way() {
  return program.graphics && pfun == installed;
}
// While other hooks are swapped in, as in compute_twists, the kind chosen by select doesn't apply.
KeptSurface present_surface() {
  return draws_chosen_way() ? kept : KeptSurface::No;
}

// Adds nothing for the default hooks. Otherwise it adds the name and the settings listed here; a
// drawing function that reads another setting needs it in this list, or a change of it would leave
// the fingerprint the same. The last value is the opacity of the front material, read from GL,
// which needs a current context.
void add_drawing_way(Fingerprint& fingerprint) {
  if (pfun == default_primitives()) return;
  fingerprint.add(int(hash_string(current)));
  for (const double x : {par.par0, par.par1, par.par2, par.broff, par.v_dist, par.hstart, par.saturation, par.value,
                         par.nscale, par.ascale, par.rnscale, par.rnoffset, open_hue_span})
    fingerprint.add(x);
  for (const int i : {par.i, par.j, par.k, breakup_version()}) fingerprint.add(i);
  float diffuse[4];
  glGetMaterialfv(GL_FRONT, GL_DIFFUSE, diffuse);
  fingerprint.add(double(diffuse[3]));
}

// 0 saves the name, 1 selects it again, other modes do nothing. There is one place, so a second
// save replaces the first.
void save_restore_draw_function(int mode) {
  if (mode == 0) save_drawing_function = current;
  if (mode == 1) set_draw_function(save_drawing_function);
}

// Draws one closed component at a time with empty hooks and reads what is missing from
// missing_twist. From a start of 10 with -25 missing, the component gets -15 and par.best_twist is
// 25. Each component begins from the same start, and par.twist ends as that of the last one
// measured. Open components keep their twist.
void compute_twists() {
  const Kept hooks(pfun, no_primitives());
  const Kept scmode(par.scmode, kMaterialColour);
  const Kept range(draw_component_range);
  const double start = par.twist;
  par.itw = 0;
  int measured = 0;
  for (int k = 0; k < link.component_count; ++k) {
    if (!link.component[k].closed) continue;
    ++measured;
    // Lifts the hidden flag for the measurement, so hidden components get their twist too.
    const Kept flags(link.component[k].flags, link.component[k].flags & ~kHiddenFlag);
    draw_component_range = {k, k};
    par.twist = start;
    missing_twist = 0;
    draw_whole_tubes();
    par.test_twist = missing_twist;
    par.best_twist = std::fabs(missing_twist);
    par.twist += par.test_twist;
    link.component[k].twist = par.twist;
  }
  // Set only if something was measured and the link has more than one component.
  par.itw = measured > 0 && link.component_count > 1;
}
void compute_twists(double start) {
  par.twist = start;
  compute_twists();
}

// Saves the shared values and the twist of each component. The destructor writes back by index, so
// the link must not lose components meanwhile.
SmartTwists::SmartTwists()
    : twist_(par.twist), test_twist_(par.test_twist), best_twist_(par.best_twist), itw_(par.itw) {
  for (int k = 0; k < link.component_count; ++k) of_components_.push_back(link.component[k].twist);
}
// The values are saved before the test of par.smart, so the destructor restores them in either
// case. It also runs if the measurement throws, because the delegated constructor has finished by
// then.
SmartTwists::SmartTwists(bool align) : SmartTwists() {
  if (!par.smart) return;
  output_text("Fixing the twist (set `smart = false' if you don't want this).\n");
  // `align` can switch par.atw on for the measurement but not off.
  const Kept atw(par.atw, par.atw | align);
  compute_twists();
}
SmartTwists::~SmartTwists() {
  par.twist = twist_, par.test_twist = test_twist_, par.best_twist = best_twist_, par.itw = itw_;
  for (std::size_t k = 0; k < of_components_.size(); ++k) link.component[k].twist = of_components_[k];
}

void register_draw_commands() {
  register_draw_function({.name = "normal", .hooks = default_primitives(), .kept = KeptSurface::Whole});
  register_draw_function({.name = "nothing", .hooks = no_primitives()});
  register_draw_function({.name = "shadow", .script = "draw-shadow.vxc"});
  register_draw_function({.name = "wshadow", .script = "draw-wshadow.vxc"});
  register_command("twfix",
                   [](const CommandWords& line) { line.count() ? compute_twists(line.real(1)) : compute_twists(); });
  register_command("draw", draw_command);
  // Used at a reset and again when graphics start, so a program that began with `nothing` changes
  // to `normal` then.
  const auto start = [] { set_draw_function(program.graphics ? "normal" : "nothing"); };
  add_reset_hook(ResetStep::DrawFunction, start);
  lend_with_link([] { return current; }, [](const std::string& name) { set_draw_function(name); });
  on_graphics_start(start);
}

}  // namespace vortikal
