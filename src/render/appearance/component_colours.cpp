/*
 * Decides which colour and which cylinder radius each component is drawn with, and runs the
 * `colour` and `mcyl` commands. A component's record holds its own colour, but whether that, a hue
 * or a material is seen depends on `scmode`, `ccmode` and the layers on show. Colours that come
 * with a link are a loan: `show_own_colours` saves the user's colours and modes before they are
 * written, and `give_back_users_colours` restores them when the link goes. `given_hues` remembers
 * which own colours are merely copied hues, so that these can follow the parameters.
 */
#include "render/appearance/component_colours.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "app/shell/changes.h"
#include "command/arguments.h"
#include "command/command.h"
#include "command/lending.h"
#include "command/options.h"
#include "command/reset.h"
#include "command/trust.h"
#include "core/belongings.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"
#include "render/appearance/colour.h"
#include "render/appearance/colour_names.h"
#include "render/appearance/gl_options.h"
#include "render/appearance/materials.h"

namespace vortikal {

int scmode_behind_glasses = kHueRamp;
bool component_radii = false;
Slot<void()> show_colour_palette;

namespace {

constexpr DrawLayers kStraightLayers = kCylinderLayer | kMitredLayer;

// A layer that is not on show has no say: with only cylinders drawn and `ccmode` at hues, this is
// true whatever `scmode` is. Lines count for both modes, so they need both at hues.
bool hues_on_show() {
  const bool tubes_by_hue = par.scmode == kHueRamp || !(knot_drawing_mode & (kTubeLayer | kLineLayer | kTubeMeshLayer));
  const bool cylinders_by_hue = par.ccmode == kHueRamp || !(knot_drawing_mode & (kStraightLayers | kLineLayer));
  return tubes_by_hue && cylinders_by_hue;
}
/// The greys of an anaglyph picture never become anybody's own colours.
bool own_colours_are_hues() {
  // Both modes must be free of own colours even if their layer is hidden, since otherwise a hidden
  // choice of the user would be overwritten.
  return !anaglyph_greys && par.scmode != kOwnColours && par.ccmode != kOwnColours && hues_on_show();
}

void set_colour(int k, const Colour& colour) {
  ComponentRecord& c = link.component[k];
  c.red = colour.red, c.green = colour.green, c.blue = colour.blue;
}

// A component whose record still equals its entry here has not been given another colour since.
// The vector grows and never shrinks.
std::vector<Colour> given_hues;  ///< by `colour_components_by_hue`

void give_hue(int k) {
  set_colour(k, given_hues[k] = hue_of_component(k));
}

/// Components whose own colour is a hue that they got earlier take the present one, so that they don't change with the
/// mode.
void keep_shown_hues() {
  if (!own_colours_are_hues()) return;
  for (int k = 0; k < std::min(link.component_count, int(given_hues.size())); ++k) {
    const ComponentRecord& c = link.component[k];
    const Colour& given = given_hues[k];
    // One channel that differs is enough to leave the component alone; the others get the hue of
    // the present parameters, which is remembered in turn.
    if (c.red == given.red && c.green == given.green && c.blue == given.blue) give_hue(k);
  }
}

// During an anaglyph picture `par.scmode` belongs to the picture, so reading or setting the user's
// choice has to go to the variable that holds it meanwhile.
int& users_scmode() {
  return anaglyph_greys ? scmode_behind_glasses : par.scmode;
}

/// What the colours of the present link stand in for.
struct UsersColours {
  // These initialisers run when `show_own_colours` creates the record, so that must happen before
  // it switches a mode to own colours.
  int scmode = users_scmode(), ccmode = par.ccmode;
  unsigned layers = 0;  ///< that take them
  std::vector<Colour> components;
};
std::optional<UsersColours> users_colours;

}  // namespace

void give_back_users_colours() {
  if (!users_colours) return;
  // Empties the shared record before anything is restored, so a second call finds nothing and
  // returns.
  const UsersColours users = *std::exchange(users_colours, {});
  if (anaglyph_greys && par.scmode == kOwnColours) par.scmode = kMaterialColour;
  // A mode is put back only if it still shows own colours; if the user has picked another since,
  // that one stays.
  if (users_scmode() == kOwnColours) users_scmode() = users.scmode;
  if (par.ccmode == kOwnColours) par.ccmode = users.ccmode;
  // Runs over the capacity, not the count, as records beyond the present components can hold
  // colours too. Those that were not there when the colours were saved get their hue.
  for (int k = 0; k < link.component_capacity; ++k)
    set_colour(k, k < std::ssize(users.components) ? users.components[k] : hue_of_component(k));
}

double own_radius(const ComponentRecord& c) {
  return component_radii ? c.radius : 0;
}
// A radius of 0 in the record means none of its own, so such a component falls back on the common
// `cradius` even while `mcyl` is on.
double cylinder_radius(const ComponentRecord& c) {
  const double own = par.HVA ? 0 : own_radius(c);  // the edges of a graph belong to no component
  return own != 0 ? own : par.cradius;
}

// With `hstart` 0 and `hincr` 120, component 2 gets hue 240. The hook is asked each time, so a
// change of `cmode` shows without any stored colour being touched.
Colour hue_of_component(int k) {
  return hsv_to_rgb_hook(par.hstart + k * par.hincr, par.saturation, par.value);
}
Colour component_colour(int k) {
  return component_colour(k, par.scmode);
}
// For a mode other than own colours the answer still depends on the layers: as soon as one on show
// does not go by hue, the stored colour is returned. Asking with `kOwnColours` gives the stored
// colour in any case.
Colour component_colour(int k, int mode) {
  if (mode != kOwnColours && hues_on_show()) return hue_of_component(k);
  const ComponentRecord& c = link.component[k];
  return {c.red, c.green, c.blue};
}

Colour tube_colour(int k) {
  return par.scmode == kMaterialColour ? material_colour(kTubeMaterial) : component_colour(k);
}
Colour cylinder_colour(int k) {
  if (par.ccmode == kMaterialColour || par.HVA) return material_colour(kCylinderMaterial);
  // Asks for the hue directly, because `component_colour` would return the stored colour while
  // tubes on show go by another mode.
  return par.ccmode == kHueRamp ? hue_of_component(k) : component_colour(k, kOwnColours);
}

void colour_components_by_hue(bool force) {
  if (!force && !own_colours_are_hues()) return;
  // `give_hue` writes by index, so the vector must have room before the loop. Entries beyond the
  // present count are kept.
  given_hues.resize(std::max(given_hues.size(), std::size_t(link.component_count)));
  for (int k = 0; k < link.component_count; ++k) give_hue(k);
}

// Call this before writing the link's colours into the records, as it saves what stands there.
// First the copied hues are brought up to date, then the colours and modes are saved, and only
// then do the modes change. A second call for the same link keeps the first copy, since by then
// the records may hold the link's colours.
void show_own_colours(unsigned layers) {
  keep_shown_hues();
  if (!users_colours) {
    users_colours.emplace();
    for (int k = 0; k < link.component_capacity; ++k) {
      const ComponentRecord& c = link.component[k];
      users_colours->components.push_back({c.red, c.green, c.blue});
    }
  }
  if (layers & kOwnOnShown) {
    const bool tubes = knot_drawing_mode & kTubeLayer, cylinders = knot_drawing_mode & kCylinderLayer;
    // Turns "on show" into real layers: tubes alone give 1, cylinders alone 2, both or neither 3.
    // The comparisons count as 0 or 1, so each product keeps or drops its bit.
    layers = (tubes || !cylinders) * kOwnOnTubes | (cylinders || !tubes) * kOwnOnCylinders;
  }
  users_colours->layers |= layers;
  if (layers & kOwnOnTubes) users_scmode() = kOwnColours;  // through the glasses, tubes stay grey
  if (layers & kOwnOnCylinders) par.ccmode = kOwnColours;
}
unsigned layers_with_own_colours() {
  if (!users_colours) return 0;
  const ParameterValues shown = links_parameters();
  return (shown.scmode == kOwnColours) * kOwnOnTubes | (shown.ccmode == kOwnColours) * kOwnOnCylinders;
}

namespace {

void spread_hues() {
  if (link.component_count == 0) return;
  // Spaces the hues evenly round the circle: three components get steps of 120 degrees. The empty
  // link has returned above, which keeps the division from zero. For one component the step
  // doesn't matter to component 0; 180 would put a second one opposite.
  par.hincr = link.component_count == 1 ? 180 : 360.0 / link.component_count;
  colour_components_by_hue();
}

/// The `ColourMode` of the layer on show.
int& colour_mode() {
  return knot_drawing_mode & kStraightLayers ? par.ccmode : par.scmode;
}

// Words of `colour` that change the mode or the hues.

void colour_auto(const CommandWords&) {
  // The mode comes first: while it is still at own colours, `spread_hues` would change the step
  // but not the components' stored colours.
  colour_mode() = kHueRamp;
  spread_hues();
}
void colour_off(const CommandWords&) {
  colour_mode() = kHueRamp;
  if (par.verbose >= 1) output_text("fancy colouring disabled\n");
}
void colour_on(const CommandWords&) {
  // Must come before the mode changes, because it does nothing once own colours are on. That way
  // the components keep the hues that were just seen.
  keep_shown_hues();
  if (par.verbose >= 1) output_text("fancy colouring enabled\n");
  colour_mode() = kOwnColours;
}

// Words of `colour` that print.

void print_random_name(const CommandWords& line) {
  if (par.verbose >= 3) output_textf("`%s', %d\n", line.word(2).c_str(), line.count());
  output_textf("%s\n", random_colour_name().c_str());
}
void print_nearest_names(const CommandWords&) {
  for (int k = 0; k < link.component_count; ++k) {
    const Colour c = component_colour(k);
    output_textf("colour %d %s\n", k, nearest_colour_name(c.red, c.green, c.blue).c_str());
  }
}
void print_nearest_name(const CommandWords& line) {
  output_textf("%s\n", nearest_colour_name(line.real(2), line.real(3), line.real(4)).c_str());
}
void print_fractions(const CommandWords&) {
  for (int k = 0; k < link.component_count; ++k) {
    const Colour c = component_colour(k);
    output_textf("colour %d %f %f %f\n", k, c.red, c.green, c.blue);
  }
}
void list_colour_database(const CommandWords&) {
  for (const ColourEntry& entry : colour_list())
    output_textf("%d %d %d %s\n", entry.red, entry.green, entry.blue, entry.name.c_str());
}
void use_colour_file(const CommandWords& line) {
  load_colour_file(line.word(2));
}

// `-rgb` prints the fractions, `-RGB` the whole numbers and `-lookup` both on one line. A word
// that is no colour prints nothing, as its message is silenced.
void look_up_colour(const CommandWords& line) {
  std::optional<ColourSpec> found;
  {
    const SilentScope silence;
    found = parse_colour_spec(line.word(2));
  }
  if (!found) return;
  const Colour& c = found->colour;
  if (line.word(1) != "-RGB") output_textf("%f %f %f", c.red, c.green, c.blue);
  if (line.word(1) == "-lookup") output_text(" ");
  if (line.word(1) != "-rgb") output_textf("%d %d %d", found->red, found->green, found->blue);
  output_text("\n");
}

void colour_all_at_random(const CommandWords&) {
  // One command for each component, so that each draws a name of its own.
  for (int k = 0; k < link.component_count; ++k) run_command({"colour", std::to_string(k), "random"});
}

const OptionWord<> kColourOptions[] = {{"choose", print_random_name}, {"set", use_colour_file},
                                       {"-lookup", look_up_colour},   {"-rgb", look_up_colour},
                                       {"-RGB", look_up_colour},      {"list", list_colour_database}};
/// Words that count only when nothing follows them.
const OptionWord<> kLoneColourOptions[] = {{"match", print_nearest_names},
                                           {"comps", print_fractions},
                                           {"init", [](const CommandWords&) { colour_components_by_hue(true); }},
                                           {"auto", colour_auto},
                                           {"off", colour_off},
                                           {"on", colour_on},
                                           {"show", [](const CommandWords&) { show_colour_palette(); }}};

/// Prints the colours of all components, or of the one that is named.
void print_colours(const CommandWords& line) {
  const auto chosen = line.count() ? read_component_range(line, 1, 1) : all_components();
  if (!chosen) return;
  const auto [first, last] = chosen->clipped();
  for (int k = first; k <= last; ++k) {
    const Colour c = component_colour(k);
    output_textf("colour %d rgb:%f/%f/%f\n", k, c.red, c.green, c.blue);
  }
}

struct ChosenColour {
  Colour colour;
  std::string description;
};
/// Three whole numbers are red, green and blue from 0 to 255, others hue, saturation and value.
ChosenColour colour_of_numbers(const CommandWords& line, int first) {
  // The way the numbers are written decides: `255 0 0` is red by channels, while `0.0 1 1` is red
  // by hue. One number with a decimal point makes all three HSV, and these go through the plain
  // conversion, not through colour cycling.
  if (line.kind(first) == kInteger && line.kind(first + 1) == kInteger && line.kind(first + 2) == kInteger) {
    const int r = line.integer(first), g = line.integer(first + 1), b = line.integer(first + 2);
    return {{r / 255.0, g / 255.0, b / 255.0}, text_printf("RGB of (%d, %d, %d)", r, g, b)};
  }
  const double h = line.real(first), s = line.real(first + 1), v = line.real(first + 2);
  return {hsv_to_rgb(h, s, v), text_printf("HSV of (%f, %f, %f)", h, s, v)};
}

/// `colour K COLOUR` or `colour K1 K2 COLOUR`, the colour as one word or as three numbers.
void set_component_colours(const CommandWords& line) {
  if (line.count() > 5) {
    colour_mode() = kOwnColours;
    return report_message("!bad parameters");
  }
  // The count of words tells where the colour starts: `3 red` (2) and `3 255 0 0` (4) have it at
  // word 2, `1 3 red` (3) and `1 3 255 0 0` (5) at word 3.
  const int colour_at = line.count() == 3 || line.count() == 5 ? 3 : 2;
  const bool all = colour_at == 2 && line.word(1) == "all";
  const auto range = all ? all_components() : read_component_range(line, 1, colour_at - 1);
  if (!range) return;
  ChosenColour chosen;
  if (line.count() <= 3) {
    const auto spec = parse_colour_spec(line.word(colour_at));
    if (!spec) return;
    chosen = {spec->colour, "`" + spec->text + "'"};
  } else {
    chosen = colour_of_numbers(line, colour_at);
  }
  // This and the next line need the old mode and the old colours, so they stand before the mode is
  // set and the records are written.
  colour_components_by_hue();  // the others stay as they are seen
  if (running_links_lines()) show_own_colours();
  colour_mode() = kOwnColours;
  // Components to come can have their colours already.
  const ComponentRange ends = all ? *range : range->ordered();
  const int low = std::max(ends.first, 0), high = std::min(ends.last, link.component_capacity - 1);
  if (par.verbose >= 2 && low < high)
    output_textf("setting colour of components #%d to #%d to %s\n", low, high, chosen.description.c_str());
  else if (par.verbose >= 2)
    output_textf("setting colour of component #%d to %s\n", low, chosen.description.c_str());
  for (int k = low; k <= high; ++k) set_colour(k, chosen.colour);
  // A user who colours components while a link's colours are on means it to last. The choice
  // therefore goes into the saved copy as well, or `give_back_users_colours` would undo it. Lines
  // run from the link itself stop here and leave the copy alone.
  if (!users_colours || running_links_lines()) return;
  (&colour_mode() == &par.scmode ? users_colours->scmode : users_colours->ccmode) = kOwnColours;
  // The copy has as many entries as there were records when it was made, which can be fewer than
  // now.
  for (int k = low; k <= std::min(high, int(users_colours->components.size()) - 1); ++k)
    users_colours->components[k] = chosen.colour;
}

// The order matters. `all random` has to be caught first, since `set_component_colours` would draw
// one colour for everybody. `match` alone lists the components and with three numbers names one
// colour, so the count is tested before the word tables. What no table knows is taken as component
// numbers.
void colour_command(const CommandWords& line) {
  if (line.count() == 2 && line.word(1) == "all" && line.word(2) == "random") return colour_all_at_random(line);
  if (line.count() == 4 && line.word(1) == "match") return print_nearest_name(line);
  if (line.count() == 1 && run_option(kLoneColourOptions, line, match_whole)) return;
  if (run_option(kColourOptions, line, match_whole)) return;
  if (line.count() <= 1) return print_colours(line);
  set_component_colours(line);
}

/// `mcyl off`, `on`, `all R`, `K R` or `K1 K2 R`: radii of single components.
void set_component_radii(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (match_abbrev(word, "off") || match_abbrev(word, "on")) {
    component_radii = !match_abbrev(word, "off");
    output_textf("Multi-valued cylinders %s.\n", component_radii ? "enabled" : "disabled");
    return;
  }
  // `K1 K2 R` has the radius at word 3, `K R` and `all R` at word 2.
  const int radius_at = line.count() == 3 ? 3 : 2;
  ComponentRange range = all_components();
  if (!match_abbrev(word, "all")) {
    if (line.count() != 2 && line.count() != 3) return report_message("!Needs another parameter.");
    const auto named = read_component_range(line, 1, radius_at - 1);
    if (!named) return;
    range = named->ordered();
  }
  const auto [low, high] = range.clipped();
  const double radius = line.real(radius_at);
  // Written as a negation so that a value that is not a number is refused too. `low` is above
  // `high` when no component is left after clipping.
  if (!(radius > 0) || low > high) return report_message("!bad value for parameter");
  component_radii = true;
  if (par.verbose) output_textf("Setting radius of components #%d to #%d to %f.\n", low, high, radius);
  for (int k = low; k <= high; ++k) link.component[k].radius = radius;
}

}  // namespace

// Connects the file with the rest. Changed parameters bring copied hues up to date through
// `keep_shown_hues`, and a link that ends gives the user's colours back. After a reset the hues
// are spread again only if `auto_colour` asks for it.
void register_component_colours() {
  parameters_changed = keep_shown_hues;
  spread_component_hues = spread_hues;
  register_command("colour,color", colour_command,
                   [](const CommandWords& line) { return line.word(1) != "set" && line.word(1) != "show"; });
  register_command("mcyl", set_component_radii, kHarmless);
  lend_with_link(component_radii);
  register_belonging({.forget = give_back_users_colours});  // copies of the link hold its own by themselves
  add_reset_hook(ResetStep::DrawSwitches, [] {
    component_radii = false;
    if (par.auto_colour) spread_hues();
  });
}

}  // namespace vortikal
