/*
 * Fills the window with four corner colours that blend into each other, before the scene is drawn.
 * The drawing hook runs with the frame's background step, so it checks for itself whether the item
 * is on, and then has the corners worked out from the viewport. The `drop` command changes the
 * shared corners and colours, which the next frame picks up.
 */
#include "render/specials/backdrop.h"

#include <array>

#include <GL/gl.h>

#include "app/shell/display.h"
#include "command/command.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "render/appearance/colour.h"
#include "render/camera/camera.h"
#include "render/draw/draw_knot.h"
#include "render/specials/special_items.h"
#include "render/specials/special_options.h"

namespace vortikal {

bool backdrop_follows_window = true;
BackdropColours backdrop_colours;

namespace {

/// From the lower left corner on against the clock; the command calls them a to d.
std::array<Vector3, 4> corners;

/// Part of every frame, right after the clearing, so that the scene may shine through.
void draw_backdrop() {
  if (!program.graphics || !(special_modes & kSpecialBackdrop)) return;
  update_backdrop_corners();
  glPushAttrib(GL_ENABLE_BIT | GL_CURRENT_BIT | GL_DEPTH_BUFFER_BIT | GL_LIGHTING_BIT);
  // With the depth test off nothing is written to the depth buffer either, so what is drawn later
  // covers the backdrop.
  for (const GLenum feature : {GL_LIGHTING, GL_DEPTH_TEST, GL_BLEND, GL_FOG, GL_CULL_FACE}) glDisable(feature);
  glShadeModel(GL_SMOOTH);
  glBegin(GL_POLYGON);
  for (int i = 0; i < 4; ++i) {
    gl_colour_packed(backdrop_colours[i]);
    glVertex3d(corners[i].x, corners[i].y, corners[i].z);
  }
  glEnd();
  glPopAttrib();
}

/// `drop ca red`, `drop pa 1 2 3`
void drop_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (match_abbrev(word, "all")) return;
  // `cb` gives index 1; a word of a single letter gives -1 and is refused below.
  const int index = word.size() > 1 ? word[1] - 'a' : -1;
  if (index < 0 || index >= int(corners.size())) return report_message("!Bad value for index.");
  if (word[0] == 'p') {
    corners[index] = line.vector(2);
  } else if (word[0] == 'c') {
    const auto spec = parse_colour_spec(line.word(2));
    if (!spec) return;
    // The multiplication copies the mean into the three lower bytes: 200, 100 and 30 give 110, or
    // 0x6e, and so 0xff6e6e6e.
    const unsigned grey = unsigned(spec->red + spec->green + spec->blue) / 3;
    backdrop_colours[index] = 0xff000000 | (anaglyph_greys ? grey * 0x010101 : spec->packed);
  } else {
    return report_messagef("!unknown option `%c'", word[0]);
  }
}

}  // namespace

void update_backdrop_corners() {
  // While this is off the corners keep their last places, or those set with `drop p`.
  if (!backdrop_follows_window) return;
  // Has to come before the viewport is read, which is a cached copy.
  refresh_view_matrices();
  const auto [x, y, width, height] = view.cached_viewport;
  // Just short of 1, the far end of the depth range, so that rounding can't push the corners out
  // of view.
  const double depth = 0.999;
  const Vector3 places[] = {{double(x), double(y), depth},
                            {double(x + width), double(y), depth},
                            {double(x + width), double(y + height), depth},
                            {double(x), double(y + height), depth}};
  for (int i = 0; i < 4; ++i) corners[i] = view_unproject_base(places[i]);
}

void reset_backdrop_colours() {
  const PackedColour below = anaglyph_greys ? 0xff555555 : 0xff884422, above = anaglyph_greys ? 0xff292929 : 0xff330033;
  backdrop_colours = {below, below, above, above};
}

void register_backdrop() {
  register_command("drop,backdrop", drop_command);
  on_draw(DrawStep::Background, draw_backdrop);
}

}  // namespace vortikal
