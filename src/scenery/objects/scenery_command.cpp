/*
 * Carries out the `scenery` command by looking up its first word in a table and giving the whole
 * line to the handler found there. Word 1 is the option, so arguments begin at word 2 and a count
 * of 1 means that there are none. Many handlers only change settings that later objects copy,
 * while others, such as `set`, `translate` and `shift`, change the objects that exist. Handlers
 * for single values usually report the present value when none is given.
 */
#include "scenery/objects/scenery_command.h"

#include <algorithm>
#include <optional>
#include <tuple>

#include "app/shell/windows.h"
#include "command/command.h"
#include "command/harmless.h"
#include "command/options.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "core/strings.h"
#include "core/time.h"
#include "scenery/objects/crossing_sphere.h"
#include "scenery/objects/groups.h"
#include "scenery/objects/loading.h"
#include "scenery/objects/scenery.h"
#include "scenery/objects/scenery_drawing.h"

namespace vortikal {

namespace {

void scenery_report_setting(const char* name, double value) {
  if (par.verbose >= 2) output_textf("scenery %s set to %f\n", name, value);
}
// Without an argument the value stays and is only reported, which itself needs a verbosity of at
// least 2.
void set_number(double& value, const char* name, const CommandWords& line) {
  if (line.count() >= 2) value = line.real(2);
  scenery_report_setting(name, value);
}
/// Says "TEXTon" and "TEXToff", with what stands behind them.
void set_switch(bool& value, const char* text, const CommandWords& line, const char* yes = "on\n",
                const char* no = "off\n") {
  // Any number but 0 switches on. Without a number the state is only printed.
  if (line.count() >= 2) value = line.integer(2) != 0;
  output_textf("%s%s", text, value ? yes : no);
}

// This changes no object by itself; `scenery set rotate` copies the mode to those that exist.
void scenery_set_orientation_mode(const CommandWords& line) {
  static constexpr OptionWord<unsigned> kModes[] = {
      {"billboard", kSceneryBillboard}, {"orientation", kSceneryAlongEye}, {"yorientation", kSceneryAlongUp},
      {"walk", kSceneryWalk},           {"testing", kSceneryTestFrame},    {"none", 0}};
  const unsigned* const flag = find_option(kModes, line.word(2));
  if (!flag) return report_message("!Unknown option, choose from: none  billboard  orientation  yorientation  walk");
  scenery.orientation = *flag;
}

// Takes three numbers or one colour word. With any other count the colour stays and is only
// reported.
void set_colour(const CommandWords& line) {
  Colour& c = scenery.colour;
  if (line.count() == 4) c = {line.real(2), line.real(3), line.real(4)};
  if (line.count() == 2) {
    const auto spec = parse_colour_spec(line.word(2));
    if (!spec) return;
    c = spec->colour;
  }
  if (par.verbose >= 2) output_textf("scenery EOBJ colour set to (%f, %f, %f)\n", c.red, c.green, c.blue);
}

void set_material(const CommandWords& line) {
  constexpr int kLastMaterial = kMaterialCount - 1;
  if (line.count() == 2) {
    const int n = line.integer(2);
    // A number out of range is refused before the conversion, so the setting always holds a valid
    // material here.
    if (n < 0 || n > kLastMaterial) return report_messagef("!materials have numbers from 0 to %d", kLastMaterial);
    eobj_settings.material = MaterialIndex(n);
  }
  output_textf("eobj material is %d\n", eobj_settings.material);
}

/// What `scenery push` keeps and `pop` brings back.
auto defaults() {
  // The tuple holds references, so one function serves both ways: push copies the values out of
  // it, and pop assigns through it into the settings. A setting added here must also be added to
  // the type of kept_defaults, in the same order.
  return std::tie(scenery.group, scenery.priority, scenery.scale, eobj_settings.vertex_scale, eobj_settings.material);
}
// There is one place and no stack: a second push overwrites the first, and repeated pops bring
// back the same values. A pop before any push gives these initial ones.
std::tuple<int, int, double, double, MaterialIndex> kept_defaults{0, 0, 1, 1, kBoxMaterial};

void scenery_push_defaults() {
  kept_defaults = defaults();
}
void scenery_pop_defaults() {
  defaults() = kept_defaults;
}

void scenery_list() {
  // Objects otherwise learn of their anchor's movement only when they are drawn, so the list would
  // show old places.
  move_scenery_to_anchors();
  for (const SceneryObject& object : scenery_objects) {
    output_textf("#%d, ", object.id);
    if (object.kind == SceneryObject::TexturedQuad) output_text("textured quad: \n");
    if (object.kind != SceneryObject::Eobj) continue;
    const Vector3& p = object.location;
    output_textf("object: %s  loc %f %f %f  scale %f %f %f %f  flags %d\n", object.eobj->name.c_str(), p.x, p.y, p.z,
                 object.scale, object.target_scale, object.growth, object.shrink, int(object.flags));
  }
  output_text(count_noun(long(scenery_objects.size()), "scenery object") + "\n");
}

// `delete group 3` deletes by group number and a bare `delete` clears the list. Anything else is
// one name up to the end of the line, so names may contain spaces.
void delete_objects(const CommandWords& line) {
  if (line.count() == 3 && match_abbrev(line.word(2), "group")) return scenery_delete_group(line.integer(3));
  line.count() < 2 ? scenery_delete_all() : scenery_delete_by_name(line.text_from(2));
}

/// Deletes the component groups that lie below a height.
void scenery_cull(double y) {
  // The height is the group's own plus that of the object: a group at y = -4 with a location of y
  // = 1 counts as -3 and goes when culling at -2.
  std::erase_if(scenery_objects, [&](const SceneryObject& object) {
    return object.kind == SceneryObject::Group && group_position(object.component_group).y + object.location.y < y;
  });
}

void scenery_translate_all(const Vector3& by) {
  for (SceneryObject& object : scenery_objects) object.location += by;
}

/// Models whose names begin like this grow or shrink to the size.
void scenery_set_target_size(std::string_view prefix, double size) {
  for (SceneryObject& object : scenery_objects) {
    if (object.kind != SceneryObject::Eobj || !match_abbrev(prefix, object.eobj->name)) continue;
    // The size doesn't jump: grow() brings it there in the coming frames, at the object's own
    // rates.
    object.target_scale = size;
    object.last_drawn = picture_seconds();  // growth begins now, not when the last frame was drawn
  }
}

void set_test_frame(const CommandWords& line) {
  const Vector3 u = line.vector(2), v = line.vector(5), w = vec_cross(u, v);
  // The vectors become the first three columns as OpenGL reads them, and the third is the cross
  // product of the given two. They aren't normalized, so (2, 0, 0) as the first one also stretches
  // the object. (1, 0, 0) and (0, 1, 0) give the identity.
  scenery.test_frame.m = {u.x, u.y, u.z, 0, v.x, v.y, v.z, 0, w.x, w.y, w.z, 0, 0, 0, 0, 1};
}

// `scenery set` changes the objects that are there.

struct Changes {
  // The first four only say what to copy from the settings in `scenery`; the values themselves are
  // read when the changes are applied.
  bool rotate = false, offset = false, alpha = false, colour = false;
  int fewest = -1, most = 1000111000;  ///< vertices of what gets the colour
  std::optional<Vector3> axis;
  struct Spin {
    double rate_low, rate_high, phase_low, phase_high;  ///< each object gets its own value in between
  };
  std::optional<Spin> spin;
};

/// Reads the words from an option on and moves to its last one. False after a message.
bool read_change(Changes& changes, const CommandWords& line, int& i) {
  // On return `i` stands on the last word used, and the caller's loop steps past it. In `set zrot
  // 10 20 0 360 alpha` it goes from 2 to 6, and the loop then finds `alpha` at 7.
  const std::string& word = line.word(i);
  // The assignment yields true, which serves as the result as well.
  if (match_abbrev(word, "rotate")) return changes.rotate = true;
  if (match_abbrev(word, "offset")) return changes.offset = true;
  if (match_abbrev(word, "alpha")) return changes.alpha = true;
  if (match_abbrev(word, "colour") || match_abbrev(word, "color")) {
    if (line.kind(i + 1) == kInteger) {
      // One number stands for both ends, and two may come in either order: `colour 500 100` means
      // 100 to 500 vertices, `colour 8` exactly 8.
      const int first = line.integer(++i), second = line.kind(i + 1) == kInteger ? line.integer(++i) : first;
      std::tie(changes.fewest, changes.most) = std::minmax({first, second});
    }
    return changes.colour = true;
  }
  if (match_abbrev(word, "zrot") || match_abbrev(word, "autorotate")) {
    const auto s = changes.spin = {line.real(i + 1), line.real(i + 2), line.real(i + 3), line.real(i + 4)};
    if (par.verbose >= 2)
      output_textf("setting scenery auto rotation to (%f, %f) * T + (%f, %f)\n", s->rate_low, s->rate_high,
                   s->phase_low, s->phase_high);
    i += 4;
    return true;
  }
  if (match_abbrev(word, "axis")) {
    const Vector3 axis = line.vector(i + 1), size = vec_abs(axis);
    // A vector with every component this small has no usable direction to normalize. Others may
    // have any length: (0, 0, 2) is kept as (0, 0, 1).
    if (std::max({size.x, size.y, size.z}) < 1e-5)
      return report_failure("!can't have the zero vector as a rotation axis");
    const Vector3 unit = vec_unit(axis);
    changes.axis = unit;
    if (par.verbose >= 2) output_textf("setting scenery auto rotation axis to (%f, %f, %f)\n", unit.x, unit.y, unit.z);
    i += 3;
    return true;
  }
  if (match_abbrev(word, "scale")) return true;  // is accepted and changes nothing
  return report_failure(
      text_printf("unknown option `%s', choose from: rotate offset alpha colour autorotate", word.c_str()));
}

void scenery_set_all(const CommandWords& line) {
  Changes changes;
  // The whole line is read before any object is touched, so a wrong word at its end leaves all
  // objects unchanged.
  for (int i = 2; i <= line.count(); ++i)
    if (!read_change(changes, line, i)) return;
  if (changes.colour || changes.alpha) scenery_forget_last_file();  // what is loaded next looks as its file says
  for (SceneryObject& object : scenery_objects) {
    // All orientation bits are cleared first, so that modes replace each other and don't add up;
    // attachments stay. An object with bead and billboard (0x9) that gets `walk` ends with 0x108.
    if (changes.rotate) object.flags = (object.flags & ~kSceneryOrientations) | scenery.orientation;
    if (changes.offset) object.offset = scenery.offset;
    if (changes.alpha && object.eobj) eobj_set_alpha(*object.eobj, scenery.alpha);
    if (changes.colour && object.eobj)
      eobj_set_colour_in_range(*object.eobj, scenery.colour, changes.fewest, changes.most);
    if (changes.axis) object.rotation_axis = *changes.axis;
    if (changes.spin) {
      const auto& [rate_low, rate_high, phase_low, phase_high] = *changes.spin;
      // Rate and phase are drawn separately for each object. With rates from 10 to 20, a random
      // number of 0.25 gives 12.5 degrees by second.
      object.rotation_rate = rate_low + (rate_high - rate_low) * random_uniform();
      object.rotation_phase = phase_low + (phase_high - phase_low) * random_uniform();
    }
  }
}

using Line = const CommandWords&;

void refuse_option(Line line) {
  report_messagef("!scenery: unknown option `%s'", line.word(1).c_str());
}

// Without exactly one number, `group` and `priority` are no options.
void set_group(Line line) {
  if (line.count() != 2) return refuse_option(line);
  scenery.group = line.integer(2);
}
void set_priority(Line line) {
  // A shortened word may fit both `priority` and `push`. Without exactly one argument it is taken
  // as `push` if it fits that.
  if (line.count() != 2) return match_abbrev(line.word(1), "push") ? scenery_push_defaults() : refuse_option(line);
  scenery.priority = line.integer(2);
}

// Each handler gets the complete line, including the option word. `transform` and `tritri` are
// accepted and do nothing.
const OptionWord<> kOptions[] = {
    {"snapshot", scenery_snapshot},
    {"on", [](Line) { scenery.shown = true; }},
    {"off", [](Line) { scenery.shown = false; }},
    {"toggle", [](Line) { scenery.shown = !scenery.shown; }},
    {"init", [](Line) { scenery_reset(); }},
    {"delete", delete_objects},
    {"offset", [](Line line) { scenery.offset = line.vector(2); }},
    {"avoid", [](Line line) { set_switch(scenery.avoidance, "scenery avoidance is ", line); }},
    {"dynamic", [](Line line) { set_switch(scenery.dynamic, "scenery dynamics is ", line); }},
    {"rolling", [](Line line) { set_switch(scenery.rolling, "scenery rolling is ", line); }},
    {"movable", [](Line) { scenery.movable = true; }},
    {"set", scenery_set_all},
    {"translate", [](Line line) { scenery_translate_all(line.vector(2)); }},
    {"shift", [](Line line) { scenery_shift_beads(line.integer(2)); }},
    {"rotate", scenery_set_orientation_mode},
    {"cull", [](Line line) { scenery_cull(line.real(3)); }},
    {"transform", [](Line) {}},
    {"sort", [](Line line) { set_switch(scenery.sorted, "Snapshot sorting is ", line, "on.\n", "off.\n"); }},
    {"snsize", set_snapshot_size},
    {"sncyl", set_snapshot_radius},
    {"snluxo", set_snapshot_light},
    {"scale", [](Line line) { set_number(scenery.scale, "scale", line); }},
    {"wmincr", [](Line line) { set_number(scenery.growth, "wmincr", line); }},
    {"wmdecr", [](Line line) { set_number(scenery.shrink, "wmdecr", line); }},
    {"wmsize",
     [](Line line) {
       // The option word counts too, so three words are the option, the name and the size.
       if (line.count() < 3) return report_message("!usage: scenery wmsize NAME SIZE");
       scenery_set_target_size(line.word(2), line.real(3));
     }},
    {"file", [](Line line) { scenery_load_eobj_file(line.word(2)); }},
    {"vscale", [](Line line) { set_number(eobj_settings.vertex_scale, "vertex scale", line); }},
    {"alpha",
     [](Line line) {
       // Merely asking for the value must not forget the file.
       if (line.count() >= 2) scenery_forget_last_file();
       set_number(scenery.alpha, "alpha", line);
     }},
    {"dscale", [](Line line) { set_number(scenery.display_scale, "display scale", line); }},
    {"detach", [](Line line) { scenery_detach(line.text_from(2)); }},
    {"zrot", [](Line line) { output_textf("%f * T + %f\n", line.real(2), line.real(3)); }},
    {"acn", crossing_sphere_option},
    {"map", crossing_sphere_option},
    {"group", set_group},
    {"priority", set_priority},
    {"push", [](Line) { scenery_push_defaults(); }},
    {"pop", [](Line) { scenery_pop_defaults(); }},
    {"eobjmat", set_material},
    {"eobjmeth",
     [](Line) {
       // Each call flips the method; arguments aren't looked at.
       eobj_settings.new_method = !eobj_settings.new_method;
       output_textf("%s method\n", eobj_settings.new_method ? "new" : "old");
     }},
    {"object", [](Line line) { scenery_load_object(line); }},
    {"knot", [](Line line) { scenery_add_group_object(line, false); }},
    {"oknot", [](Line line) { scenery_add_group_object(line, true); }},
    {"list", [](Line) { scenery_list(); }},
    {"colour", set_colour},
    {"color", set_colour},
    {"ofn",
     [](Line line) {
       set_switch(eobj_settings.old_fancy_normals, "using old fancy normals: ", line, "yes\n", "no\n");
     }},
    {"save", scenery_save_eobj},
    {"tritri", [](Line) {}},
    {"test", set_test_frame},
    {"viewport", scenery_load_in_viewport}};

bool match_scenery_option(std::string_view typed, std::string_view word) {
  // Options that begin with `eobj` must be typed in full, so an abbreviation can't change the
  // material or flip the method by accident. All others may be shortened.
  return word.starts_with("eobj") ? typed == word : match_abbrev(typed, word);
}

void scenery_command(const CommandWords& line) {
  // Without graphics the command is ignored silently, even for options that only change settings.
  if (!program.graphics) return;
  if (line.count() == 0) return scenery_list();
  // Kept in a named variable so that it lasts while the handler runs: `snapshot`, for one, draws
  // and reads pixels.
  const CurrentWindow view_window(windows[kViewWindow].id);
  if (!run_option(kOptions, line, match_scenery_option)) return refuse_option(line);
}

bool harmless_scenery(const CommandWords& line) {
  // `toggle` isn't among these, nor are the options that load, save or delete.
  return is_among(line.word(1), "on off");
}

}  // namespace

void register_scenery_commands() {
  register_command("scenery,scen,scene", scenery_command, harmless_scenery);
}

}  // namespace vortikal
