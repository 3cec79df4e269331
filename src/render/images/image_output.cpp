/*
 * Reads pictures back from OpenGL windows and writes them to files, and does the same with the
 * depths of the view. The command `imgout` either changes the shared `settings` or starts an
 * output. For a picture the chosen window is made current, drawn afresh, read by grab_pixels,
 * shrunk if asked, encoded and written. The view is drawn into its own buffers, other windows into
 * a framebuffer object.
 */
#include "render/images/image_output.h"

#include <algorithm>
#include <cstdlib>
#include <new>
#include <optional>
#include <span>

#define GL_GLEXT_PROTOTYPES
#include <GL/freeglut.h>

#include "app/shell/changes.h"
#include "app/shell/display.h"
#include "app/shell/loop.h"
#include "app/shell/view_window.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/options.h"
#include "core/bytes.h"
#include "core/files.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "render/camera/camera.h"
#include "render/images/image_readers.h"

namespace vortikal {

namespace {

constexpr int kSmallestPicture = 8;

// What `imgout` remembers between calls. `quality` goes from 0 to 1, though the command takes 0 to
// 100. The two depths are distances from the origin towards the viewer, so at first the near place
// lies 5 before the origin and the far one 5 behind it.
struct ImageSettings {
  int squish = 1;
  ImageFormat format = ImageFormat::Png;
  double quality = 0.75;
  double depth_near = 5, depth_far = -5;
  int window = kViewWindow;
} settings;

struct FormatName {
  ImageFormat format;
  const char* name;  ///< also the extension of its files
  const char* long_name;
};
// name_of uses what it finds here without a test, so each format that can be chosen needs an
// entry.
const FormatName kFormats[] = {{ImageFormat::Ppm, "PPM", "PPM"},           {ImageFormat::Pgm, "PGM", "PGM"},
                               {ImageFormat::Raw, "RAW", "RAW"},           {ImageFormat::Bmp, "BMP", "BMP"},
                               {ImageFormat::Jpeg, "JPG", "JPEG"},         {ImageFormat::Png, "PNG", "PNG"},
                               {ImageFormat::Tiff, "TIF", "TIFF"},         {ImageFormat::Gif, "GIF", "GIF"},
                               {ImageFormat::Jpeg2000, "JP2", "JPEG 2000"}};

const FormatName& name_of(ImageFormat format) {
  return *std::ranges::find(kFormats, format, &FormatName::format);
}
std::string extension_of(const FormatName& format) {
  return "." + string_to_lower(format.name);
}

/// Draws the view as it is now and leaves it in the buffer that is given back. What other windows cover can't be read
/// from the screen, and a command may stand before its picture has been shown.
GLenum draw_unseen_frame() {
  // Has to be read before the next line overrides the flag, as it decides which buffer the caller
  // must read.
  const bool swaps = double_buffered;
  const Kept buffering(double_buffered, false);
  const Kept drawing(par.Drawing, 1);
  const int stopped = stopped_frames;
  view_handlers().display();
  // A frame that was given up raises the counter, and its unfinished picture must not be handed
  // out. If end_if_interrupted returns, lack of memory is taken to be the cause.
  if (stopped_frames != stopped) {
    end_if_interrupted();
    throw std::bad_alloc();
  }
  if (!is_drawing()) redisplay_window(kViewWindow);  // a frame that asks for its own picture is shown anyway
  return swaps ? GL_BACK : GL_FRONT;
}

/// Every pixel is the mean of a block. What is left over at the top and on the right is dropped.
Image shrink(const Image& picture, int factor) {
  Image small(picture.width / factor, picture.height / factor, picture.channels);
  // Row 0 is the top one, so leftover rows are skipped there. With factor 4 a picture of 803x602
  // becomes 200x150: 602 % 4 = 2 rows at the top and 3 columns on the right are dropped.
  const int top = picture.height % factor;
  for (int y = 0; y < small.height; ++y)
    for (int x = 0; x < small.width; ++x)
      for (int c = 0; c < small.channels; ++c) {
        int sum = 0;
        for (int i = 0; i < factor; ++i)
          for (int j = 0; j < factor; ++j) sum += picture.pixel(x * factor + j, top + y * factor + i)[c];
        small.pixel(x, y)[c] = std::uint8_t(sum / (factor * factor));
      }
  return small;
}

/// A window with smooth edges holds several samples of each pixel. While this lives, reading gives their mean.
class MeanOfSamples {
 public:
  // The read buffer must be chosen before, because the blit takes its pixels from there. Copying
  // from a buffer with several samples to one with single samples does the averaging, and needs
  // rectangles of equal size. Last, the new framebuffer is bound for reading too, so that the next
  // glReadPixels gets the means.
  MeanOfSamples(int width, int height) {
    glGenFramebuffers(1, &frame_);
    glGenRenderbuffers(1, &colour_);
    glBindRenderbuffer(GL_RENDERBUFFER, colour_);
    glRenderbufferStorage(GL_RENDERBUFFER, GL_RGBA8, width, height);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, frame_);
    glFramebufferRenderbuffer(GL_DRAW_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, colour_);
    glBlitFramebuffer(0, 0, width, height, 0, 0, width, height, GL_COLOR_BUFFER_BIT, GL_NEAREST);
    glBindFramebuffer(GL_FRAMEBUFFER, frame_);
  }
  ~MeanOfSamples() {
    glBindFramebuffer(GL_FRAMEBUFFER, 0);
    glDeleteRenderbuffers(1, &colour_);
    glDeleteFramebuffers(1, &frame_);
  }
  MeanOfSamples(const MeanOfSamples&) = delete;
  MeanOfSamples& operator=(const MeanOfSamples&) = delete;

 private:
  GLuint frame_ = 0, colour_ = 0;
};

/// Lets a window other than the view draw into a buffer of our own: after a swap its own ones can't be relied on.
Image grab_other_window(int index) {
  const WholeDrawing whole;
  GLuint frame, colour_and_depth[2];
  glGenFramebuffers(1, &frame);
  glGenRenderbuffers(2, colour_and_depth);
  glBindFramebuffer(GL_FRAMEBUFFER, frame);
  const GLenum formats[] = {GL_RGBA8, GL_DEPTH_COMPONENT24}, places[] = {GL_COLOR_ATTACHMENT0, GL_DEPTH_ATTACHMENT};
  for (int i = 0; i < 2; ++i) {
    glBindRenderbuffer(GL_RENDERBUFFER, colour_and_depth[i]);
    glRenderbufferStorage(GL_RENDERBUFFER, formats[i], windows[index].width, windows[index].height);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, places[i], GL_RENDERBUFFER, colour_and_depth[i]);
  }
  draw_current_window();
  // This attachment has single samples, so grab_pixels makes no MeanOfSamples, whose destructor
  // would unbind the framebuffer.
  Image picture = grab_pixels(GL_COLOR_ATTACHMENT0);
  glBindFramebuffer(GL_FRAMEBUFFER, 0);
  glDeleteRenderbuffers(2, colour_and_depth);
  glDeleteFramebuffers(1, &frame);
  redisplay_window(index);
  return picture;
}

/// Writes what the chosen window shows, shrunk by a whole factor.
void output_window_as_image(std::string_view name, ImageFormat format, int squish) {
  if (!program.graphics) return report_message("!no picture written: that needs windows");
  const WindowRecord& window = windows[settings.window];
  if (!window.open) return report_message("!this window is not open");
  if (squish < 1) return report_messagef("!bad value of %d for squish", squish);
  // `squish` is at least 1 by now, so the division is defined. A window of 800x600 can be shrunk
  // by 75, as 600 / 75 = 8, but not by 76, which gives 7.
  if (std::min(window.width, window.height) / squish < kSmallestPicture)
    return report_messagef("!value of squish (%d) is absurdly large!", squish);
  const FormatName& format_name = name_of(format);
  output_textf("outputting view window as a %s image\n", format_name.long_name);
  const CurrentWindow current(window.id);
  Image picture =
      settings.window == kViewWindow ? grab_pixels(draw_unseen_frame()) : grab_other_window(settings.window);
  if (squish > 1) {
    output_textf("squishing image by factor of %d ... ", squish);
    picture = shrink(picture, squish);
  }
  const std::string bytes = encode_picture(picture, format, settings.quality);
  if (bytes.empty()) return report_messagef("!the picture can't be written as %s", format_name.long_name);
  const std::string path = add_extension(extension_of(format_name), name);
  if (!write_whole_file(path, bytes)) return;
  output_textf("saving image ... Done!\nimage written to file `%s'\n", path.c_str());
}

/// Writes the depths of the view window as grey levels, or as numbers when the name ends in ".fdm".
void output_depth_buffer(std::string_view name) {
  if (!program.graphics) return report_message("!no picture written: that needs windows");
  const CurrentWindow current(windows[kViewWindow].id);
  const int width = windows[kViewWindow].width, height = windows[kViewWindow].height;
  {
    const Kept texts(texts_drawn, false);  // they would stand right before the eye
    draw_unseen_frame();
  }
  view.cache_state = kCacheStale;

  // The two settings are places on the line of sight through the origin.
  const Vector3 middle{width / 2.0, height / 2.0, 0};
  // Window depth 0 is the nearest plane and 1 the farthest, so two points in the middle of the
  // window, one on each plane, give the direction to the viewer.
  const Vector3 nearest = view_unproject(middle);
  const Vector3 to_viewer = vec_unit(nearest - view_unproject(middle + kAxisZ));
  // Gives the window depth, as the depth buffer holds it, of the place `setting` units from the
  // origin towards the viewer. Places cut off by the nearest plane get 0, the depth of that plane.
  const auto depth_at = [&](double setting) {
    const Vector3 place = setting * to_viewer;
    // With perspective depths lose their meaning behind the eye. Nothing is seen in front of the nearest plane anyway.
    const bool unseen = view.projection_mode != kOrthographic && vec_dot(place - nearest, to_viewer) > 0;
    return unseen ? 0 : view_project(place).z;
  };
  const double near = depth_at(settings.depth_near), far = depth_at(settings.depth_far);
  if (par.verbose >= 2)
    output_textf("depths %f %f %f    %f %f %f    near = %f, far = %f\n", far, view_project(kOrigin).z, near,
                 to_viewer.x, to_viewer.y, to_viewer.z, settings.depth_near, settings.depth_far);
  // Different settings can still give equal depths, for example when both places lie before the
  // nearest plane and become 0. The division by near - far below needs them to differ.
  if (near == far) return report_message("!Values of near and far must be different.");

  std::vector<float> depths(std::size_t(width) * height);
  glPixelStorei(GL_PACK_ALIGNMENT, 1);
  glFinish();
  glReadPixels(0, 0, width, height, GL_DEPTH_COMPONENT, GL_FLOAT, depths.data());

  const bool numbers = has_extension(".fdm", name);
  const std::string path = numbers ? std::string(name) : add_extension(".pgm", name);
  ByteWriter out;
  if (numbers) {
    // The header holds the size, then the two settings and the depths they came to, from which a
    // reader can work the values back into depths.
    out.text("VXDM");
    out.write_int_be(width), out.write_int_be(height);
    for (double v : {settings.depth_near, settings.depth_far, near, far}) out.write_float_be(float(v));
  } else {
    out.text(text_printf("P5\n%d %d\n255\n", width, height));
  }
  // OpenGL gives the bottom row first, files begin with the top one.
  for (int y = height - 1; y >= 0; --y)
    for (int x = 0; x < width; ++x) {
      // 1 at the near place and 0 at the far one, so near things are bright. With near = 0.4 and
      // far = 0.6 a depth of 0.45 gives -0.15 / -0.2 = 0.75, grey level 191. Grey levels are
      // clamped, the floats of a ".fdm" file aren't.
      const double t = (depths[std::size_t(y) * width + x] - far) / (near - far);
      if (numbers)
        out.write_float_be(float(t));
      else
        out.write_byte(std::uint8_t(round_to_int(clamp01(t) * 255)));
    }
  if (!write_whole_file(path, out.bytes())) return;
  output_textf("%s buffer written to file `%s'\n", numbers ? "Floating point depth" : "Depth", path.c_str());
}

// The words of `imgout`.

void set_squish(const CommandWords& line) {
  // Taken as it is; output_window_as_image refuses it when it is below 1 or too large for the
  // window.
  if (line.count() > 1) settings.squish = line.integer(2);
  note_possible_change();  // the control panel shows it
  output_textf("Image output squishing factor set to %d.\n", settings.squish);
}

const OptionWord<ImageFormat> kFormatWords[] = {
    {"PPM", ImageFormat::Ppm},  {"PGM", ImageFormat::Pgm},      {"RAW", ImageFormat::Raw},
    {"PNG", ImageFormat::Png},  {"PNGT", ImageFormat::Png},     {"TIFF", ImageFormat::Tiff},
    {"TIF", ImageFormat::Tiff}, {"JPEG", ImageFormat::Jpeg},    {"JPG", ImageFormat::Jpeg},
    {"BMP", ImageFormat::Bmp},  {"JP2", ImageFormat::Jpeg2000}, {"GIF", ImageFormat::Gif}};
void set_format(const CommandWords& line) {
  if (line.count() > 1) {
    const ImageFormat* format = find_option(kFormatWords, line.word(2), match_abbrev_nocase);
    if (!format) return report_message("!unrecognized format, choose one of: png tif jpg ppm pgm raw jp2 bmp gif");
    if (string_to_lower(line.word(2)) == "pngt") report_message("!option `PNGT' no longer available, using PNG");
    settings.format = *format;
  }
  output_textf("current image format is `%s'\n", name_of(settings.format).name);
}

void set_quality(const CommandWords& line) {
  if (line.count() > 1) {
    const double quality = line.real(2);
    // Written so that NaN is refused as well.
    if (!(quality >= 0 && quality <= 100)) return report_message("!quality out of range, valid range is from 0 to 100");
    settings.quality = quality / 100;
  }
  output_textf("current JPG image quality is %.0f\n", settings.quality * 100);
}

/// A number, or "min" and "max" of the beads' z coordinates, to which a number may be added: max+1.
double depth_value(const CommandWords& line, int argument) {
  const std::string& word = line.word(argument);
  const bool lowest = word.starts_with("min");
  // Without beads there is no lowest or highest, and the word is read like a plain number.
  if ((!lowest && !word.starts_with("max")) || link.bead_count == 0) return line.real(argument);
  const auto [low, high] =
      std::ranges::minmax_element(std::span(link.position).first(link.bead_count), {}, &Vector3::z);
  // What follows the three letters is added, and strtod gives 0 if that is nothing. With z from -2
  // to 3, `max+1` gives 4 and `min-1` gives -3.
  return (lowest ? low->z : high->z) + std::strtod(word.c_str() + 3, nullptr);
}

void depth_words(const CommandWords& line) {
  // The number of words decides: `depth NAME` writes a file, `depth NEAR FAR` sets both places,
  // `depth` alone tells them.
  if (line.count() == 2) return output_depth_buffer(line.word(2));
  if (line.count() > 3) return;
  if (line.count() == 3) {
    const double near = depth_value(line, 2), far = depth_value(line, 3);
    if (near == far) return report_message("!Values of near and far must be different.");
    settings.depth_near = near, settings.depth_far = far;
  }
  output_textf("near = %f, far = %f\n", settings.depth_near, settings.depth_far);
}

const OptionWord<int> kWindowWords[] = {{"view", kViewWindow}, {"cpanel", kPanelWindow}, {"command", kCommandWindow}};
void choose_window(const CommandWords& line) {
  if (const int* window = find_option(kWindowWords, line.word(2), match_abbrev_nocase))
    settings.window = *window;
  else
    report_message("!invalid window name, use one of: view cpanel command");
  output_textf("will output %s window\n", settings.window == kViewWindow    ? "View"
                                          : settings.window == kPanelWindow ? "Control Panel"
                                                                            : "Command");
}

void output_image(const CommandWords& line) {
  const std::string name = line.count() ? line.word(1) : "knot-pict";
  ImageFormat format = settings.format;
  // An extension in the name wins over the format setting, and a second argument over the squish
  // setting, for this picture alone. `imgout a.gif 2` writes a GIF of half the size and changes no
  // setting.
  for (const FormatName& f : kFormats)
    if (has_extension(extension_of(f), name)) format = f.format;
  output_window_as_image(name, format, line.count() > 1 ? line.integer(2) : settings.squish);
}

const OptionWord<> kOptions[] = {
    {"squish", set_squish}, {"format", set_format}, {"quality", set_quality}, {"depth", depth_words}};

void imgout_command(const CommandWords& line) {
  // Whatever isn't an option is the name of a picture. `window` counts as an option only with
  // exactly one word after it.
  if (line.word(1) == "window" && line.count() == 2) return choose_window(line);
  if (!run_option(kOptions, line, match_whole)) output_image(line);
}

}  // namespace

Image grab_pixels(unsigned buffer, int width, int height) {
  const int full_width = glutGet(GLUT_WINDOW_WIDTH), full_height = glutGet(GLUT_WINDOW_HEIGHT);
  // Sizes below 1, such as the default 0, and sizes beyond the window mean the whole side.
  if (width < 1 || width > full_width) width = full_width;
  if (height < 1 || height > full_height) height = full_height;
  Image picture(width, height, 3);
  // Rows are stored without gaps: at a width of 5 one takes 15 bytes, which the default alignment
  // of 4 would pad to 16.
  glPixelStorei(GL_PACK_ALIGNMENT, 1);
  glFinish();
  glReadBuffer(buffer);
  GLint samples = 0;
  glGetIntegerv(GL_SAMPLES, &samples);
  std::optional<MeanOfSamples> mean;
  if (samples > 1) mean.emplace(width, height);
  glReadPixels(0, 0, width, height, GL_RGB, GL_UNSIGNED_BYTE, picture.samples.data());
  turn_rows(picture);
  return picture;
}

Image grab_view(int width, int height) {
  const CurrentWindow current(windows[kViewWindow].id);
  return grab_pixels(draw_unseen_frame(), width, height);
}

int& image_squish() {
  return settings.squish;
}

void register_image_commands() {
  register_command("imgout", imgout_command);
  register_command("gentrace", [](const CommandWords&) { report_message("!This command is currently unavailable."); });
}

}  // namespace vortikal
