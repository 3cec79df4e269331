/*
 * Turns the words of a `celtic` command into calls on the grid, the trace and the copy, or into
 * changed settings. The option table pairs each word with a handler, and the matching rule below
 * decides which abbreviations count. Handlers compare the word count with what they need and fill
 * in defaults for missing arguments. Those that make a new grid also show it, while edits of cells
 * leave retracing to the functions they call. The same reset serves as an option and as a hook of
 * the program's own reset.
 */
#include "models/celtic/celtic_command.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <optional>
#include <string>
#include <string_view>

#include "command/command.h"
#include "command/harmless.h"
#include "command/options.h"
#include "command/reset.h"
#include "construct/links/constructors.h"
#include "core/kept.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/strings.h"
#include "models/celtic/celtic_copy.h"
#include "models/celtic/celtic_generators.h"
#include "models/celtic/celtic_grid.h"
#include "models/celtic/celtic_settings.h"
#include "models/celtic/celtic_trace.h"
#include "models/celtic/celtic_view.h"
#include "models/celtic/celtic_voxel.h"
#include "panel/toolkit/panel_window.h"

namespace vortikal {

namespace {

// Arguments: word 1 is the option itself.

void grid_option(const CommandWords& line) {
  // The count includes the option itself: `celtic grid 8 5` gives n = 3, and `celtic grid 8` makes
  // 8 by 8 cells. The first letter tells `cgrid` from `grid`, so it works for abbreviations too.
  const int n = line.count();
  const int columns = n < 2 ? celtic_settings.columns : line.integer(2);
  celtic_make_grid(columns, n < 3 ? columns : line.integer(3),
                   line.word(1)[0] == 'c' ? CelticShape::Circle : CelticShape::Rectangle, n < 4 ? 4 : line.real(4),
                   line.real(5));
  celtic_show_new_grid();
}

void border_option(const CommandWords& line) {
  // Here n counts the arguments alone. Without any, the board is 12 by 12 with a border 2 cells
  // wide.
  const int n = line.count() - 1;
  const int columns = n < 1 ? 12 : line.integer(2);
  celtic_border(columns, n < 2 ? columns : line.integer(3), n < 3 ? 2 : line.integer(4), n < 4 ? 4 : line.real(5));
  celtic_show_new_grid();
}

void scale_option(const CommandWords& line) {
  // A missing factor repeats the one before it: `2` scales by (2, 2, 2) and `2 3` by (2, 3, 3).
  const double sx = line.real(2), sy = line.count() < 3 ? sx : line.real(3);
  celtic_scale_grid({sx, sy, line.count() < 4 ? sy : line.real(4)});
}

void sproject_option(const CommandWords& line) {
  celtic_sproject_grid(line.count() < 2 ? 10 : line.real(2));
  celtic_show_new_grid();  // the usual ball is larger than the board
}

void random_option(const CommandWords& line) {
  const double chance = line.real(3);
  // A null pointer means that no chance was typed, which a number couldn't say because 0 is a
  // chance too. The default then depends on the word: 0.8 for cells, 0.2 for breaklines.
  celtic_random_breaklines(line.word(2), line.count() > 2 ? &chance : nullptr);
}

void celtic_show(const CommandWords& line) {
  // The place of a letter is its bit: p is 1, s is 2, t is 4, up to n with 64. So `psk` and the
  // number 35 give the same mask.
  constexpr std::string_view kLetters = "pstbikn";
  if (line.count() == 1) return;
  int mask = 0;
  const std::string& word = line.word(2);
  const bool is_letter = word.size() == 1 && std::isalpha((unsigned char)word[0]);  // t and n would be true and no
  if (line.count() == 2 && !is_letter && parse_value(word).kind == kInteger) {
    mask = line.integer(2);
  } else {
    for (const char letter : word) {
      const std::size_t bit = kLetters.find(letter);
      // Returns before the setting is written, so one wrong letter leaves the whole mask as it
      // was.
      if (bit == kLetters.npos) return report_messagef("unknown value `%c'", letter);
      mask |= 1 << bit;
    }
  }
  celtic_settings.show = mask;
}

void celtic_clear(const CommandWords& line) {
  static constexpr OptionWord<int> kKinds[] = {{"all", kClearPrimary | kClearSecondary},
                                               {"secondary", kClearSecondary},
                                               {"primary", kClearPrimary},
                                               {"active", kClearUnused}};
  // `all` means both kinds of breakline but leaves unused cells alone; a word that isn't found
  // clears the breaklines and puts those cells back in use as well.
  const int* const kind = find_option(kKinds, line.word(2));
  celtic_clear_breaklines(kind ? *kind : kClearPrimary | kClearSecondary | kClearUnused);
}

void mesh_option(const CommandWords& line) {
  // The same request as a line for the construct command, which only the legacy method runs. Word
  // 1 is the kind of mesh and becomes an argument there.
  const CommandWords construct{"construct",
                               "CelticGrid",
                               std::to_string(kConstructorCaller),
                               line.word(1),
                               line.word(2),
                               text_printf("%f", line.real(2)),
                               text_printf("%f", line.real(3)),
                               text_printf("%f", line.real(4)),
                               text_printf("%f", line.real(5))};
  output_textf("using %s method\n", celtic_settings.legacy ? "legacy" : "new");
  // Set up before the mesh is made, so that it can tell afterwards whether that failed.
  const ErrorWatch errors;
  {
    // The inner block limits the silence to the making of the mesh; the copy below reports as
    // usual.
    const Kept<int> quiet(par.verbose, 0);
    if (celtic_settings.legacy)
      run_command(construct);
    else
      celtic_voxel(line.integer(2), line.integer(3), line.integer(4), line.integer(5));
  }
  // With the Celtic page open the new grid is only shown. Otherwise, as in a script, the design
  // goes straight into the link, unless an error came up.
  if (current_panel() == panel_mask(kCelticPanel)) return celtic_show_new_grid();
  if (!errors.failed()) execute_command("celt copy");
}

void annulus_option(const CommandWords& line) {
  const int n = line.count();
  if (n != 4 && n != 6)
    return output_text(
        "usage: celtic inside|outside RADMIN RADMAX on|off\n"
        "       celtic inside|outside RADMIN RADMAX XCEN YCEN on|off\n");
  // The state is the last word in both forms, hence word n. Four words leave the centre at the
  // origin, six name it.
  const Vector3 centre = n == 6 ? Vector3{line.real(4), line.real(5), 0} : kOrigin;
  celtic_annulus(line.word(1)[0] == 'o', line.integer(n) != 0, line.real(2), line.real(3), centre);
}

void half_plane_option(const CommandWords& line) {
  const int n = line.count();
  if (n != 5 && n != 6)
    return output_text(
        "usage: celtic pinside|poutside XCEN YCEN ANGLE on|off\n"
        "       celtic pinside|poutside XCEN YCEN XDIR YDIR on|off\n");
  // The angle is that of the normal of the line, in degrees. `celtic poutside 0 0 90 off` has n =
  // 5 and direction (0, 1), so it takes the cells with y above 0 out of use.
  const double angle = line.real(4) * kDegree;
  const Vector3 direction =
      n == 5 ? Vector3{std::cos(angle), std::sin(angle), 0} : Vector3{line.real(4), line.real(5), 0};
  // Both options begin with p, so the second letter decides.
  celtic_half_plane(line.word(1)[1] == 'o', line.integer(n) != 0, {line.real(2), line.real(3), 0}, direction);
}

void smallest_option(const CommandWords& line) {
  // Without a number the option only reports. A copy is refused when the trace's smallest
  // component has fewer points than this.
  if (line.count() > 1) celtic_settings.smallest = line.integer(2);
  output_textf("smallest number of points allowed in any component is %d\n", celtic_settings.smallest);
}
void nugatories_option(const CommandWords& line) {
  // The option is a negative: 1 makes a copy refuse designs with nugatory crossings, 0 lets them
  // through.
  if (line.count() > 1) celtic_settings.no_nugatories = line.integer(2) != 0;
  output_textf("%s nugatories\n", celtic_settings.no_nugatories ? "no" : "yes");
}
void legacy_option(const CommandWords& line) {
  if (line.count() == 2) celtic_settings.legacy = line.integer(2) != 0;
  output_textf("using %s method\n", celtic_settings.legacy ? "legacy" : "new");
}
void debug_option(const CommandWords& line) {
  if (line.count() == 2) celtic_settings.debug = line.integer(2) != 0;
  output_textf("debug %s\n", celtic_settings.debug ? "on" : "off");
}

void celtic_colour(const CommandWords& line) {
  CelticColours& c = celtic_colours;
  const OptionWord<Colour*> names[] = {
      {"p", &c.primary},          {"ph", &c.primary_hover},   {"pb", &c.primary_break}, {"s", &c.secondary},
      {"sh", &c.secondary_hover}, {"sb", &c.secondary_break}, {"t", &c.tertiary},       {"kp", &c.path},
      {"bg", &c.background}};
  // Whole words only, because p is also the beginning of ph and pb, and s that of sh and sb.
  const auto* const colour = find_option(names, line.word(2), match_whole);
  if (line.count() < 3 || !colour)
    return output_text(
        "usage: celtic colour WHICH COLOUR_NAME\n"
        "       where WHICH is one of p ph pb s sh sb t kp bg\n"
        "       p == primary, s == secondary, t == tertiary\n"
        "       h == hover, b == breakline\n"
        "       kp == knot path, bg = background\n");
  // A colour that can't be parsed leaves the old one in place. Channels are held to 0 to 1, and
  // the result is opaque.
  if (const std::optional<ColourSpec> spec = parse_colour_spec(line.word(3)))
    **colour = {clamp01(spec->colour.red), clamp01(spec->colour.green), clamp01(spec->colour.blue), 1};
}

// Leaves the cells, the colours, the mask of what is shown and the choice of method as they are.
void celtic_reset() {
  CelticSettings& s = celtic_settings;
  s.auto_complete = s.regular_auto = s.circular_auto = 1;
  s.smallest = 0;
  s.no_nugatories = false;
  celtic_grid.ring_step = 2;
  // The minimum can only lower the state: EveryLink drops to PresentLink, and anything below that
  // stays.
  celtic_grid.saving = std::min(celtic_grid.saving, CelticSaving::PresentLink);
}

/// Tried in this order.
const OptionWord<> kOptions[] = {
    {"grid", grid_option},
    {"cgrid", grid_option},
    {"diagram", [](const CommandWords&) { celtic_trace_all(); }},
    {"copy", [](const CommandWords&) { celtic_copy_to_arena(); }},
    {"dual", [](const CommandWords&) { celtic_make_dual(); }},
    {"rotate", [](const CommandWords& line) { celtic_rotate_grid(line.real(2)); }},
    {"translate", [](const CommandWords& line) { celtic_translate_grid(line.real(2), line.real(3)); }},
    {"scale", scale_option, "FACTOR"},
    {"sproject", sproject_option},
    {"random", random_option},
    {"auto", [](const CommandWords& line) { celtic_settings.auto_complete = line.count() < 2 || line.integer(2); }},
    {"show", celtic_show},
    {"clear", celtic_clear},
    {"border", border_option},
    {"box", mesh_option},
    {"star", mesh_option},
    {"voxel", mesh_option},
    {"Penrose", mesh_option},
    {"Ammann", mesh_option},
    {"tube", mesh_option},
    {"Image", mesh_option},
    {"info", [](const CommandWords&) {}},
    {"inside", annulus_option},
    {"outside", annulus_option},
    {"pinside", half_plane_option},
    {"poutside", half_plane_option},
    {"smallest", smallest_option},
    {"nonugatories", nugatories_option},
    {"colour", celtic_colour},
    {"color", celtic_colour},
    {"legacy", legacy_option},
    {"click", [](const CommandWords& line) { celtic_click_at(line.real(2), line.real(3)); }, "X Y"},
    {"debug", debug_option},
    {"reset", [](const CommandWords&) { celtic_reset(); }},
    {"init", [](const CommandWords&) { celtic_reset(); }},
    {"actions", [](const CommandWords& line) { celtic_settings.after_copy = line.integer(2); }, "N"},
    {"active", [](const CommandWords& line) {
       // The count goes along so that `new` can tell typed numbers from missing ones, and a row of
       // the picture from an option with arguments.
       celtic_cell_picture(line.word(2), line.integer(3), line.integer(4), line.count());
     }}};

/// The kinds of mesh may be typed in any case, and the last four words only in full.
bool match_celtic_option(std::string_view typed, std::string_view word) {
  // No rule below accepts a word that fails even without regard to case, so this test can come
  // first. After it `BOX` passes, `GRID` doesn't, and `act` means neither `actions` nor `active`.
  if (!match_abbrev_nocase(typed, word)) return false;
  if (is_among(word, "box star voxel Penrose Ammann tube Image")) return true;
  return is_among(word, "reset init actions active") ? typed == word : match_abbrev(typed, word);
}

void celtic_command(const CommandWords& line) {
  if (!run_option(kOptions, line, match_celtic_option))
    return report_messagef("!unknown option: `%s'", line.word(1).c_str());
}

}  // namespace

// The five spellings share one handler. The hook puts the settings back whenever the models are
// reset.
void register_celtic_commands() {
  register_command("celtic,celt,kelt,keltic,keltik", celtic_command);
  add_reset_hook(ResetStep::Models, celtic_reset);
}

}  // namespace vortikal
