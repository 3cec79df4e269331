/*
 * Mixes each new frame, while switched on, with a fading memory of the earlier ones, so that
 * moving things leave traces. At the accumulation step of a draw, accbuff_frame takes the picture
 * from the buffer it was drawn to, adds it to the sums and writes the mixture back. The sums live
 * either in the accumulation buffer of the graphics card or in a float array, and the same three
 * factors steer both ways. Starting anew or choosing one of the two ways clears them.
 */
#include "render/effects/accumulation.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <utility>
#include <vector>

#define GL_GLEXT_PROTOTYPES
#include <GL/freeglut.h>

#include "app/shell/display.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/conditions.h"
#include "command/options.h"
#include "command/reset.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "render/images/image_output.h"

namespace vortikal {

namespace {

/// After each frame: buffer = decay × buffer + accum × frame, and the view shows result × buffer.
struct AccumSettings {
  double decay = 1, accum = 1, result = 1;
  bool accbuff_on = false;
};
AccumSettings settings;
double depth = 0;  ///< in front of which the frame stays as it is, from 0 (nothing does) to 1
bool hardware = false;

// The buffer in memory, for graphics cards without one: red, green and blue, row by row from the top.
Image frame;
std::vector<float> sums;

// Reads the frame back, mixes it on the processor and draws the result over it. With decay 0.5,
// accum 0.5 and result 1, a white sample (255) on empty sums gives 127.5, shown as 128; after one
// black frame the sum is 63.75 and 64 is shown.
void accumulate_in_memory(GLenum buffer) {
  const Image before = std::exchange(frame, grab_pixels(buffer));
  if (frame.width != before.width || frame.height != before.height) {
    // Old sums belong to other pixels once the size has changed, so they start from zero.
    sums.assign(frame.samples.size(), 0);
    if (par.Debug) output_textf("allocated %d numpix for software accumulation buffer\n", frame.width * frame.height);
  }
  // A decay above 1 would enlarge the old traces in each frame, so it counts as 1. The hardware
  // way has the same limit, as it leaves out the multiplication from 1 upwards.
  const float decay = float(std::min(settings.decay, 1.0)), accum = float(settings.accum),
              result = float(settings.result);
  // Under a constant picture a sum moves by (1 - decay) times its distance from the final value:
  // with decay 0.9, a step of 0.05 means that half a level is left.
  const float still = std::max((1 - decay) / 2, 1e-4f);  // half a level of what it is going to be
  bool changes = false;
  for (std::size_t i = 0; i < sums.size(); ++i) {
    const float sum = decay * sums[i] + accum * frame.samples[i];
    changes |= std::abs(sum - sums[i]) > still;
    sums[i] = sum;
    frame.samples[i] = std::uint8_t(std::clamp(result * sums[i] + 0.5f, 0.0f, 255.0f));
  }
  // With a decay of 1 the sums need not settle, and asking for frames would go on without end.
  if (changes && std::abs(decay) < 1) draw_next_frame_soon();  // old traces fade also when nothing moves any more
  // The two pops bring back the state changed below, except the pixel zoom, which belongs to
  // neither group and is set back by hand.
  glPushAttrib(GL_ENABLE_BIT | GL_DEPTH_BUFFER_BIT | GL_CURRENT_BIT);
  glPushClientAttrib(GL_CLIENT_PIXEL_STORE_BIT);
  for (const GLenum feature : {GL_LIGHTING, GL_TEXTURE_2D, GL_BLEND, GL_FOG}) glDisable(feature);
  glEnable(GL_DEPTH_TEST);
  glDepthFunc(GL_LEQUAL);
  glDepthMask(GL_FALSE);
  // Rows are packed without gaps. The default alignment of 4 would skew a picture 101 pixels wide,
  // whose rows have 303 bytes.
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  // The rows come from the top, so drawing begins at the upper edge and the negative zoom leads
  // downwards.
  glWindowPos3d(0, frame.height, depth);
  glPixelZoom(1, -1);
  glDrawPixels(frame.width, frame.height, GL_RGB, GL_UNSIGNED_BYTE, frame.samples.data());
  glPixelZoom(1, 1);
  glPopClientAttrib();
  glPopAttrib();
}

void accbuff_frame() {
  if (!settings.accbuff_on) return;
  GLint buffer;  // that holds the new frame, whether it is going to be shown or not
  glGetIntegerv(GL_DRAW_BUFFER, &buffer);
  if (!hardware) return accumulate_in_memory(GLenum(buffer));
  // GL_ACCUM takes its pixels from the read buffer, which therefore has to be the one just drawn
  // to.
  glReadBuffer(GLenum(buffer));
  if (settings.decay < 1) glAccum(GL_MULT, float(settings.decay));
  glAccum(GL_ACCUM, float(settings.accum));
  glAccum(GL_RETURN, float(settings.result));
}

/// The next frame begins without traces.
void accbuff_clear() {
  std::ranges::fill(sums, 0);
  if (!hardware) return;
  glClearAccum(0, 0, 0, 0);
  glClear(GL_ACCUM_BUFFER_BIT);
}

// A refused request leaves the present way in use. Clearing follows the switch because
// accbuff_clear touches the hardware buffer only when `hardware` is set.
void use_hardware(bool use) {
  if (use && !hardware_accumulation) return report_message("!graphics has no hardware accumulation buffer");
  hardware = use;
  accbuff_clear();
}

void print_settings() {
  output_textf("using %sware accumulation buffer\n", hardware ? "hard" : "soft");
  output_textf("accbuff decay %f\naccbuff accum %f\naccbuff return %f\n", settings.decay, settings.accum,
               settings.result);
}

void set_accbuff_depth(const CommandWords& line) {
  if (line.count() >= 2) depth = clamp01(line.real(2));
  output_textf("current depth is %f", depth);
  std::printf("%f\n", depth);
}
void start_accumulating(const CommandWords&) {
  settings.accbuff_on = true;
  accbuff_clear();
}
template <double AccumSettings::*factor>
void set_factor(const CommandWords& line) {
  if (line.count() >= 2) settings.*factor = line.real(2);
}
const OptionWord<> kOptions[] = {
    {"depth", set_accbuff_depth},
    {"on", start_accumulating},
    {"off", [](const CommandWords&) { settings.accbuff_on = false; }},
    {"clear", [](const CommandWords&) { accbuff_clear(); }},
    {"decay", set_factor<&AccumSettings::decay>},
    {"accum", set_factor<&AccumSettings::accum>},
    {"return", set_factor<&AccumSettings::result>},
    {"hardware", [](const CommandWords&) { use_hardware(true); }},
    {"software", [](const CommandWords&) { use_hardware(false); }},
};

void accbuff_command(const CommandWords& line) {
  if (!program.graphics) return;
  if (line.count() == 0) return print_settings();
  const CurrentWindow view(windows[kViewWindow].id);
  if (!run_option(kOptions, line)) report_messagef("!unknown option `%s'", line.word(1).c_str());
}

// The depth and the choice between hardware and software stand outside the settings and so outlast
// a reset.
void accbuff_reset() {
  settings = {};
}

}  // namespace

void register_accbuff_commands() {
  register_command("accbuffer,accbuff,accb", accbuff_command);
  register_condition("accbuffon", [] { return double(settings.accbuff_on); });
  add_reset_hook(ResetStep::Textures, accbuff_reset);
  on_draw(DrawStep::Accumulation, accbuff_frame);
}

}  // namespace vortikal
