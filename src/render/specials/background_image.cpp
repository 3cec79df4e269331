/*
 * Shows pictures behind the link: a single one on an upright rectangle, and a cube of six that
 * surrounds the eye. Loading only stores the pixels and marks the textures as out of date; the
 * textures are made from the stored pixels when a drawing function binds them. The single picture
 * is drawn as a special item, and also in the background step if it was loaded as a background.
 * The cube is drawn in the background step while its special mode is on. Both drawing paths set up
 * OpenGL through PlainTexture and share draw_picture.
 */
#include "render/specials/background_image.h"

#include <array>
#include <optional>
#include <utility>

#include <GL/gl.h>

#include "app/shell/display.h"
#include "command/reset.h"
#include "core/files.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/strings.h"
#include "platform/gl_objects.h"
#include "render/camera/camera.h"
#include "render/images/image_output.h"
#include "render/images/image_readers.h"
#include "render/specials/special_items.h"

namespace vortikal {

double bgimage_zoom = 1;

namespace {

struct BackgroundImage {
  Image pixels;  ///< rows from the bottom
  WindowTexture texture;
  double scale = 10;  ///< a picture is 1280 / scale units wide
  double depth = 0;   ///< of the picture along z, before its distance
  // Has the picture drawn in the background step too, without the depth test, so that the scene
  // covers it whatever its depth.
  bool behind_everything = false;
};
BackgroundImage background;
double default_scale = 54, scale_multiplier = 1;
// Read when a picture is loaded, so a change does not touch the one already shown.
bool black_is_transparent = false;
constexpr std::array<std::uint8_t, 3> kTransparent{0, 0, 0};

/// From the lower left corner against the clock.
void draw_picture(const std::array<Vector3, 4>& corners) {
  // In step with the order of the corners. The first row of the pixels is at texture height 0,
  // which is why pictures are kept from the bottom up.
  constexpr double kTexture[][2] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
  glBegin(GL_QUADS);
  for (int i = 0; i < 4; ++i) {
    glTexCoord2d(kTexture[i][0], kTexture[i][1]);
    glVertex3d(corners[i].x, corners[i].y, corners[i].z);
  }
  glEnd();
}

/// While it lives, quads show the texture that is bound as it is.
class PlainTexture {
 public:
  // The attributes are saved before the first change, and the destructor brings them back. Objects
  // of this class must therefore end in the reverse order of other pushes, which scopes take care
  // of; a copy would pop twice.
  PlainTexture() {
    glPushAttrib(GL_ENABLE_BIT | GL_TEXTURE_BIT | GL_CURRENT_BIT | GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT |
                 GL_POLYGON_BIT);
    for (const GLenum feature : {GL_LIGHTING, GL_CULL_FACE, GL_TEXTURE_GEN_S, GL_TEXTURE_GEN_T, GL_FOG})
      glDisable(feature);
    glEnable(GL_TEXTURE_2D);
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    // The texture's own colour and alpha replace the current colour, so one set earlier does not
    // tint the picture. Blending then lets what is behind show where alpha is 0.
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_REPLACE);
  }
  ~PlainTexture() { glPopAttrib(); }
  PlainTexture(const PlainTexture&) = delete;
  PlainTexture& operator=(const PlainTexture&) = delete;
};

void draw_bgimage_quad() {
  const Image& picture = background.pixels;
  // Also keeps the division by the width below from being one by zero.
  if (picture.width == 0) return;
  const PlainTexture plain;
  background.texture.bind([] { make_texture(background.pixels); });
  constexpr double kWidth = 1280;  // pixels that every picture counts as
  constexpr double kDistance = 6;  // behind the middle of the link
  // Half the width and half the height. At zoom 1 and scale 10 a picture of 640 x 480 gets x = 64
  // and y = 48, so it is 128 units wide and 96 high; a larger scale makes it smaller.
  const double x = bgimage_zoom * kWidth / 2 / background.scale, y = x * picture.height / picture.width;
  const double z = bgimage_zoom * background.depth - kDistance;
  draw_picture({{{-x, -y, z}, {x, -y, z}, {x, y, z}, {-x, y, z}}});
}

void draw_bgimage_unlit() {
  if (!background.behind_everything) return;
  // A pair of its own, since PlainTexture saves and restores only what it finds, which here is a
  // depth test already off.
  glPushAttrib(GL_DEPTH_BUFFER_BIT);
  glDisable(GL_DEPTH_TEST);
  draw_bgimage_quad();
  glPopAttrib();
}

std::optional<Image> read_picture(const CommandWords& line) {
  const std::string& name = line.word(1);
  // The key goes to the PIX and PPM readers; a PAM picture gets its alpha from load_pam instead.
  const KeyColour key = black_is_transparent ? KeyColour(kTransparent) : std::nullopt;
  if (name == "*") {
    Image shown = grab_view(line.integer(3), line.integer(3));
    // The picture has to be stored from the bottom up like those from files.
    turn_rows(shown);
    return shown;
  }
  if (has_extension(".pix", name)) return pix_load_rgba(name, key);
  if (has_extension(".pam", name)) return load_pam(name);
  return pnm_load_rgba(add_extension(".ppm", name), key);
}

void set_transparency(const CommandWords& line) {
  output_text("bgimage alpha turned ");
  if (line.word(2) == "off") {
    black_is_transparent = false;
    output_text("off\n");
  } else if (line.word(2) == "on") {
    black_is_transparent = true;
    const auto& [red, green, blue] = kTransparent;
    output_textf("on, setting pixels with colour rgbi:%d/%d/%d to transparent\n", red, green, blue);
  } else {
    report_message("!odious use of command");
  }
}

/// PICTURE [SCALE [background]]
void load_picture(const CommandWords& line) {
  const bool behind = match_abbrev(line.word(3), "background");
  if (line.count() >= 2) {
    // A scale of 0 stands for the default: 54 with a multiplier of 2 gives 108, and the picture is
    // about 11.9 units wide.
    const double scale = line.real(2) == 0 ? default_scale : line.real(2);
    // Written with a negation so that a NaN is refused too. The return comes before anything is
    // stored, so the earlier picture and its scale stay.
    if (!(scale * scale_multiplier > 0)) return report_message("!the scale must be above 0");
    background.scale = scale * scale_multiplier;
    output_textf("bgimage_scale set to %f", background.scale);
    if (behind) output_text(", image used as a background");
  }
  output_text("\n");
  if (line.count() == 0) return;
  background.pixels = read_picture(line).value_or(Image());  // one that can't be read leaves none
  if (background.pixels.width == 0) return;
  // Makes the next bind build the texture from the new pixels.
  background.texture.invalidate();
  background.depth = 0;
  if (line.count() >= 2) background.behind_everything = behind;  // else it takes the place of the one before
  static int loaded = 0;
  ++loaded;
  if (par.verbose)
    output_textf("Background texture image of size %d x %d loaded from file `%s' (%d).\n", background.pixels.width,
                 background.pixels.height, line.word(1).c_str(), loaded);
}

// The surroundings: a cube about the eye, which turns with the link and never comes nearer.

struct Face {
  const char* file;
  // Both must have length 1 and be at right angles, as draw_skybox derives the third edge from
  // their cross product.
  Vector3 towards, up;
};
const Face kFaces[] = {{"up.ppm", {0, 1, 0}, {0, 0, 1}},  {"dn.ppm", {0, -1, 0}, {0, 0, -1}},
                       {"bk.ppm", {0, 0, 1}, {0, 1, 0}},  {"ft.ppm", {0, 0, -1}, {0, 1, 0}},
                       {"lf.ppm", {-1, 0, 0}, {0, 1, 0}}, {"rt.ppm", {1, 0, 0}, {0, 1, 0}}};
// Pictures and textures are indexed like kFaces. The set is replaced as a whole, so the first
// picture tells whether there is one.
struct SkyBox {
  std::array<Image, 6> pictures;
  std::array<WindowTexture, 6> textures;
};
SkyBox skybox;

void draw_skybox() {
  if (!(special_modes & kSpecialSkybox) || skybox.pictures[0].width == 0) return;
  // Half the edge of the cube. Near 1 and far 99 give 25, and the corners are then about 43 from
  // the centre.
  const double size = (view.perspective_near + view.perspective_far) / 4;  // all of it is within the view's depth
  Matrix4 place = view.flight_scale > 0 ? view.base_matrix : view.base_matrix * view.rotation_matrix;
  Matrix4 projection;
  glGetDoublev(GL_PROJECTION_MATRIX, projection.m.data());  // a stereo view has its own
  // In OpenGL's column order this element is -1 for a perspective projection and 0 for a parallel
  // one.
  const bool parallel = projection[11] == 0;
  // Without its shift the cube stays centred on the eye, however the link is moved.
  place[12] = place[13] = 0;
  if (!parallel) place[14] = 0;  // else it stays in the visible box
  const PlainTexture plain;
  glDisable(GL_DEPTH_TEST);
  glPushMatrix();
  glLoadMatrixd(place.m.data());
  for (int i = 0; i < 6; ++i) {
    // Without perspective the eye looks in from outside.
    if (parallel && mat4_transform_point(place, kFaces[i].towards).z >= place[14]) continue;
    // d leads to the middle of the face, u and r to its upper and right edges as seen from inside.
    // For ft.ppm at size 25, r is (25, 0, 0) and the first corner (-25, -25, -25).
    const Vector3 d = size * kFaces[i].towards, u = size * kFaces[i].up, r = vec_cross(kFaces[i].towards, u);
    skybox.textures[i].bind([i] { make_texture(skybox.pictures[i]); });
    draw_picture({d - r - u, d + r - u, d + r + u, d - r + u});
  }
  glPopMatrix();
}

}  // namespace

void bgimage_option(const CommandWords& line) {
  const std::string& word = line.word(1);
  // The second word must begin with an o, so a picture named alpha can still be loaded.
  if (word == "alpha" && line.word(2).starts_with('o')) return set_transparency(line);
  // With another number of words, `scale` and `multiplier` fall through and are taken as the name
  // of a picture.
  if (line.count() == 2 && match_abbrev(word, "scale")) {
    default_scale = line.real(2);
    return output_textf("default scale set to %f\n", default_scale);
  }
  if (line.count() == 2 && match_abbrev(word, "multiplier")) {
    scale_multiplier = line.real(2);
    return output_textf("default image scale multiplier set to %f\n", scale_multiplier);
  }
  if (match_abbrev(word, "depth")) {
    if (line.count() >= 2) background.depth = line.real(2);
    return output_textf("image depth is %f\n", background.depth);
  }
  load_picture(line);
}

bool load_skybox() {
  // Collected here first, so that a failure at any of the six leaves the earlier surroundings
  // whole.
  std::array<Image, 6> pictures;
  for (int i = 0; i < 6; ++i) {
    auto picture = pnm_load_rgba(kFaces[i].file);
    if (!picture) return false;
    pictures[i] = std::move(*picture);
  }
  skybox.pictures = std::move(pictures);
  for (WindowTexture& texture : skybox.textures) texture.invalidate();
  return true;
}

void register_background_image() {
  register_special_item(kSpecialImage, ItemLight::Flat, draw_bgimage_quad);
  on_draw(DrawStep::Background, draw_skybox);
  on_draw(DrawStep::Background, draw_bgimage_unlit);
  add_reset_hook(ResetStep::Readouts, [] { black_is_transparent = false; });
}

}  // namespace vortikal
