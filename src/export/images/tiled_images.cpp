#include "export/images/tiled_images.h"

#include <algorithm>
#include <filesystem>
#include <optional>
#include <string>
#include <utility>

#include <GL/gl.h>

#include "app/shell/display.h"
#include "app/shell/text_scale.h"
#include "app/shell/windows.h"
#include "bridge/lua/lua_engine.h"
#include "command/command.h"
#include "command/trust.h"
#include "core/files.h"
#include "core/kept.h"
#include "core/output.h"
#include "core/program.h"
#include "core/time.h"
#include "export/images/converter.h"
#include "export/models/surface.h"
#include "render/appearance/gl_options.h"
#include "render/camera/camera.h"
#include "render/draw/draw_knot.h"
#include "render/images/image_output.h"
#include "render/specials/backdrop.h"
#include "render/view/stereo.h"

namespace vortikal {

namespace {

struct TiledImageSettings {
  bool raw = false;
  int largest = 10000;  ///< pixels of a side
  int dpi = 72;
  std::string converter = "not set";
};
TiledImageSettings settings;

struct TileGrid {
  int columns = 2, rows = 2;
  int width = 0, height = 0;  ///< of a tile

  int image_width() const { return columns * width; }
  int image_height() const { return rows * height; }
};

/// While it lives, the view is drawn as large as the picture, and the window shows one tile of it. Places in the window
/// that texts and the like stand at keep their part of the whole.
class TiledView {
 public:
  explicit TiledView(const TileGrid& grid) : grid_(grid) {
    whole_frame_hook = [] {  // without trails
      script_has_drawn_ = true;
      run_draw_steps(DrawStep::Prepare, DrawStep::Prepare);
      draw_for_all_eyes();
      return true;
    };
    // A picture of another shape shows all that the window shows, and more beside it.
    const double wider = double(grid.image_width()) / grid.image_height() / view.window_aspect;
    use_scale({std::min(1 / wider, 1.0), std::min(wider, 1.0), 1});
    update_backdrop_corners();
    refresh_view_matrices();  // of the whole window; nobody asks for them anew between the tiles
    backdrop_follows_window = stereo_on();
    // Lines and letters grow with the picture: so many times for so many whole windows, less with smaller tiles.
    const WindowRecord& window = windows[kViewWindow];
    line_width_scale =
        std::max(1.0, std::min(double(grid.image_width()) / window.width, double(grid.image_height()) / window.height));
    // Whole, so that no text is wider than its box. Tiles of half an odd window make a little less than a whole number.
    text_scale = int(line_width_scale + 0.05);
    glPushAttrib(GL_VIEWPORT_BIT | GL_LINE_BIT | GL_POINT_BIT);
    // Of lines and points that choose none.
    float line_width = 1, point_size = 1;
    glGetFloatv(GL_LINE_WIDTH, &line_width);
    glGetFloatv(GL_POINT_SIZE, &point_size);
    glLineWidth(float(line_width * line_width_scale));
    glPointSize(float(point_size * line_width_scale));
  }
  ~TiledView() {
    glPopAttrib();
    line_width_scale = text_scale = 1;
    backdrop_follows_window = true;
    use_scale({1, 1, 1});
    double_buffered = swaps_;
    view.cache_state = kCacheStale;
    clear();
    redisplay_view();
  }
  TiledView(const TiledView&) = delete;
  TiledView& operator=(const TiledView&) = delete;

  /// Rows count from the bottom. With a script its commands draw the tile, or only choose how it looks. Nothing when
  /// the script can't be run.
  std::optional<Image> draw(int column, int row, const std::string& script) {
    glViewport(-column * grid_.width, -row * grid_.height, grid_.image_width(), grid_.image_height());
    script_has_drawn_ = false;
    clear();  // the tile before
    if (!script.empty() && !read_command_file(script)) return {};
    if (!script_has_drawn_ && !run_guarded("imtile", draw_for_all_eyes, Tells::Failures)) return {};
    return grab_pixels(swaps_ ? GL_BACK : GL_FRONT, grid_.width, grid_.height);
  }

 private:
  /// All of it, whatever frames clear and draw.
  static void clear() {
    glPushAttrib(GL_COLOR_BUFFER_BIT);
    glColorMask(true, true, true, true);
    gl_clear_colour_packed(par.background);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    glPopAttrib();
  }
  static void use_scale(const Vector3& scale) {
    if (scale == view.picture_scale) return;
    view.picture_scale = scale;
    reload_projection();
  }

  const Kept<Slot<bool()>> whole_frame_{whole_frame_hook};
  const HeldMoment moment_;
  inline static bool script_has_drawn_ = false;
  const TileGrid grid_;
  const bool swaps_ = std::exchange(double_buffered, false);
};

/// False after a message.
bool fits(const TileGrid& grid) {
  if (std::min({grid.columns, grid.rows, grid.width, grid.height}) < 1)
    return report_failure("!bad values for one or more parameters");
  const double largest = std::max(double(grid.columns) * grid.width, double(grid.rows) * grid.height);
  if (largest > settings.largest)
    return report_failure(text_printf(
        "!final image size exceeds maximum of %d pixels.  Enter the command `imtile maxdimen %.0f' and retry.",
        settings.largest, largest));
  const WindowRecord& window = windows[kViewWindow];
  if (grid.width > window.width || grid.height > window.height)
    return report_failure("!Tile dimensions should not exceed viewport dimensions.");
  GLint most[2] = {0, 0};
  glGetIntegerv(GL_MAX_VIEWPORT_DIMS, most);
  if (grid.image_width() <= most[0] && grid.image_height() <= most[1]) return true;
  return report_failure(text_printf("!this display draws at most %d x %d pixels", most[0], most[1]));
}

/// Writes the rows of tiles from the top down. False when it had to stop.
bool tile_raw_image(OutputFile& file, const TileGrid& grid, const std::string& script) {
  TiledView tiles(grid);
  const std::size_t tile_row = 3 * std::size_t(grid.width), image_row = tile_row * grid.columns;
  std::string strip(image_row * grid.height, '\0');
  int number = 0;
  for (int row = grid.rows - 1; row >= 0; --row) {
    for (int column = 0; column < grid.columns; ++column) {
      if (user_interrupt_requested()) return false;
      const std::optional<Image> tile = tiles.draw(column, row, script);
      if (!tile) return false;
      output_textf("%d \t", number++);
      for (int y = 0; y < grid.height; ++y)
        std::copy_n(tile->pixel(0, y), tile_row, strip.begin() + long(y * image_row + column * tile_row));
    }
    file.write(strip);
  }
  return true;
}

void imtile_command(const CommandWords& line) {
  if (line.count() == 2 && line.word(1) == "maxdimen") {
    if (line.integer(2) < 1) return report_message("!bad values for one or more parameters");
    settings.largest = line.integer(2);
    return output_textf("maximum image dimension set to %d\n", settings.largest);
  }
  if (!windows_exist_for("imtile") || page_hides_link()) return;
  const WindowRecord& window = windows[kViewWindow];
  TileGrid grid{.width = window.width, .height = window.height};
  if (line.count() >= 2) grid.columns = grid.rows = line.integer(2);
  if (line.count() >= 3) grid.rows = line.integer(3);
  if (line.count() >= 4) grid.width = line.integer(4);
  if (line.count() >= 5) grid.height = line.integer(5);
  const CurrentWindow current(window.id);
  if (!fits(grid)) return;

  std::string name = line.count() ? line.word(1) : "knot", script;
  if (name.starts_with('<')) {
    name = name.substr(1);
    script = name + ".vxc";
  }
  if (has_extension(".raw", name) || has_extension(".ppm", name)) settings.raw = has_extension(".raw", name);
  name = add_extension(settings.raw ? ".raw" : ".ppm", name);
  const int width = grid.image_width(), height = grid.image_height();
  OutputFile file(name);
  if (!file) return report_messagef("!couldn't open image file `%s'", name.c_str());
  output_textf(
      "Rendering a tiled image with %d tiles (%dx%d) of size %dx%d pixels (%dx%d pixels total size), projection is "
      "%s.\n\t",
      grid.columns * grid.rows, grid.columns, grid.rows, grid.width, grid.height, width, height,
      view.projection_mode == kOrthographic ? "orthographic" : "perspective");
  if (!settings.raw) file.printf("P6\n# PPM file created by Vortikal\n%d %d\n255\n", width, height);
  if (!tile_raw_image(file, grid, script)) {
    // A piece of a picture may be worth having, but not in the place of a whole one.
    if (std::error_code error; !user_interrupt_requested() || std::filesystem::exists(file.path(), error))
      return report_messagef("!imtile aborted, nothing was written to `%s'", name.c_str());
    if (file.commit()) output_text("\n\n *** imtile aborted!\n     Incomplete image data written.\n\n");
    return;
  }
  if (file.commit())
    output_textf("\n%s image written to file `%s', size %dx%d pixels.\n", settings.raw ? "RAW" : "PPM", name.c_str(),
                 width, height);
}

void set_dpi(const CommandWords& line) {
  if (line.count() != 2) return output_text("lximgout -dpi DPI\n");
  settings.dpi = line.integer(2);
  if (settings.dpi >= 30 && settings.dpi <= 1022) return output_textf("lximgout DPI set to %d\n", settings.dpi);
  report_messagef("!bad value of %d for DPI", settings.dpi);
  settings.dpi = 72;
}

void set_converter(const CommandWords& line) {
  if (line.count() > 2) return output_text("Usage:\n  lximgout -path /path/to/convert\n");
  if (line.count() == 1) return output_textf("%s\n", settings.converter.c_str());
  if (may_start_programs()) settings.converter = line.word(2);
}

/// The work is done by a script, which finds its orders in globals.
void lximgout(const CommandWords& line) {
  if (line.word(1) == "-dpi") return set_dpi(line);
  if (line.word(1) == "-path") return set_converter(line);
  if (page_hides_link()) return;
  const std::string name = add_extension(".png", line.count() ? line.word(1) : "knot");
  const long long tiles = line.count() >= 2 ? line.integer(2) : 5;
  const long long height = line.count() >= 3 ? line.integer(3) : windows[kViewWindow].height;
  if (tiles < 1 || (line.count() >= 3 && height < 1)) return report_message("!bad values for one or more parameters");
  const Kept kind(settings.raw);  // the tiles of the script are no choice of the user's
  const auto convert = [&](const std::string& file) {
    const LuaVMPointer vm = lua_open_default();
    const OwnLines own;
    return lua_set_global(vm, "convertPath", settings.converter) && lua_set_global(vm, "luxoFilename", file) &&
           lua_set_global(vm, "luxoNumTiles", tiles) && lua_set_global(vm, "luxoImageHeight", height) &&
           lua_set_global(vm, "luxoImageDPI", static_cast<long long>(settings.dpi)) && lua_run_file(vm, "VX-lximgout");
  };
  if (write_converted_file(name, "PNG", "", convert)) output_textf("image written to file `%s'\n", name.c_str());
}

}  // namespace

void register_tiled_images() {
  register_command("imtile", imtile_command);
  register_command("lximgout", lximgout);
}

}  // namespace vortikal
