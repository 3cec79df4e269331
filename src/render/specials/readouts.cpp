/*
 * Joins the values of the special items that are on into one line of text and draws it in the
 * window. Values of the link's shape are kept with the fingerprint they were made for, and the
 * others are made anew in each frame. The two rates come from meters that average over a ring of
 * samples, so their text must be asked for once a frame.
 */
#include "render/specials/readouts.h"

#include <array>
#include <cmath>
#include <numeric>
#include <utility>

#include <GL/gl.h>

#include "app/shell/display.h"
#include "command/parameters.h"
#include "command/reset.h"
#include "core/fingerprint.h"
#include "core/geometry.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/time.h"
#include "dynamics/measures/crossing_measures.h"
#include "dynamics/measures/energy.h"
#include "dynamics/measures/shape_measures.h"
#include "render/camera/camera.h"
#include "render/camera/trackball.h"
#include "render/draw/kept_geometry.h"
#include "render/specials/special_items.h"
#include "render/specials/special_options.h"

namespace vortikal {

namespace {

/// A mean over the last frames, which keeps quiet until it has seen enough of them.
class RateMeter {
 public:
  /// To be called once a frame with what has been done since the last one.
  std::string text(const char* name, double done) {
    const int now = elapsed_milliseconds();
    // A rate per second: one frame in 20 ms gives 50. Two calls within the same millisecond would
    // divide by zero, so the slot then keeps its older sample.
    if (now != last_call_) samples_[index_] = done * 1000 / (now - last_call_);
    index_ = (index_ + 1) % samples_.size();
    last_call_ = now;
    // The first 58 calls after a start or restart only collect, which is enough to go once round
    // the 54 samples; the 59th gives the first number.
    const bool ready = frames_++ >= kFirstFrames;
    // While the meter collects, the mean follows each call, so mean() is current even then. Later
    // it changes at most every 556 ms, or the digits would flicker too fast to read.
    if (!ready || now - last_mean_ >= kRefresh) {
      mean_ = std::accumulate(samples_.begin(), samples_.end(), 0.0) / double(samples_.size());
      last_mean_ = ready ? now : 0;
    }
    return ready ? text_printf("%s = %.2f", name, mean_) : "stabilizing";
  }
  double mean() const { return mean_; }
  // The old samples stay, but the calls that follow overwrite them before a number is shown again.
  void restart() { frames_ = 0; }

 private:
  static constexpr int kFirstFrames = 58, kRefresh = 556;  // milliseconds between changes of the number
  std::array<double, 54> samples_{};
  std::size_t index_ = 0;
  int last_call_ = 0, last_mean_ = 0, frames_ = 0;
  double mean_ = 0;
};
// Two meters, as each measures the time since its own last call.
RateMeter frame_rate, step_rate;

std::array<std::string, 2> captions;

/// Everything that values of the link's shape depend on.
std::uint64_t shape_fingerprint() {
  Fingerprint shape;
  shape.add(link_fingerprint());
  // Moving the view changes no value, and a long one would make every drag slow.
  static ParameterWatch parameters({&par.trx, &par.try_, &par.trz, &par.vscale, &par.iteration});
  static int version = 0;
  // The sum stays different after a change even when later calls report none, so the fingerprint
  // doesn't fall back to its earlier value.
  shape.add(version += parameters.changed());
  // The text for a fixed energy of 0 brings in the wording of the readout, so that a change of the
  // wording alone renews it, too.
  for (const char letter : energy_text(0)) shape.add(int(letter));
  shape.add(energy_model_version());
  return shape.value();
}

std::string readout_energy() {
  return energy_text(link_energy());
}
std::string readout_length() {
  return text_printf("length = %.1f", knot_total_length());
}
std::string readout_acn() {
  const Entanglement e = acn_writhe_exact();
  return text_printf("acn = %f, space writhe = %f", e.acn, e.space_writhe);
}
std::string readout_rog() {
  return text_printf("rog = %f", first_component_rog());
}
std::string readout_lenrat() {
  std::string text = "Length (mx / mn : aver) =";
  for (int k = 0; k < link.component_count; ++k) {
    const EdgeStats edges = component_edge_stats(k);
    text += text_printf(" (%.3f %.3f)", edges.ratio, edges.mean);
  }
  return text;
}
std::string readout_fps() {
  // The text comes first, since making it takes the sample and updates the mean that par.fps then
  // receives.
  const std::string text = frame_rate.text("fps", 1);
  par.fps = frame_rate.mean();
  return text;
}
std::string readout_ips() {
  static int last = 0;
  // Steps since the last call of this readout. From iteration 1200 to 1230 in 20 ms, the meter
  // gets 30 and takes a sample of 1500 a second.
  const int steps = round_to_int(double(par.iteration) - std::exchange(last, par.iteration));
  return step_rate.text("ips", steps);
}
std::string readout_euler() {
  const Vector3 angles = matrix_to_euler(view.rotation_matrix);
  // An angle of -0.04 rounds to -0.0, and adding 0.0 turns that into 0.0.
  const auto rounded = [](double angle) { return std::round(10 * angle) / 10 + 0.0; };  // no "-0.0"
  return text_printf("%.1f %.1f %.1f", rounded(angles.z), rounded(angles.y), rounded(angles.x));
}

/// Values of the shape may take long for large links, so they are computed only when it has changed.
struct Readout {
  SpecialItem item;
  std::string (*text)();
  bool of_shape = false;
  std::uint64_t shape_seen = 0;
  std::string last = {};
};
// The order here is the order in the line of text.
Readout readouts[] = {{kSpecialEnergy, readout_energy, true},
                      {kSpecialLength, readout_length, true},
                      {kSpecialCrossings, readout_acn, true},
                      {kSpecialRog, readout_rog, true},
                      {kSpecialLengthRatio, readout_lenrat, true},
                      {kSpecialFrameRate, readout_fps},
                      {kSpecialStepRate, readout_ips},
                      {kSpecialEuler, readout_euler}};

std::string readout_line() {
  constexpr SpecialModes kOfShape =
      kSpecialEnergy | kSpecialLength | kSpecialCrossings | kSpecialRog | kSpecialLengthRatio;
  // The fingerprint is taken only if a value that needs it is on; the rates and angles do without.
  const std::uint64_t shape = special_modes & kOfShape ? shape_fingerprint() : 0;
  std::string line;
  for (Readout& readout : readouts) {
    if (!(special_modes & readout.item)) continue;
    if (!readout.of_shape || std::exchange(readout.shape_seen, shape) != shape) {
      // What the user has stopped isn't begun anew in the next frame.
      readout.last = "interrupted";
      // The assignment happens only if text() returns. Otherwise "interrupted" stands until the
      // fingerprint changes, because the new one has been stored already.
      run_guarded("show", [&] { readout.last = readout.text(); });
    }
    line += (line.empty() ? "" : ", ") + readout.last;
  }
  // Captions follow without a separator, so they must bring their own.
  return special_modes & kSpecialCaptions ? line + captions[0] + captions[1] : line;
}

/// The look-at alone is on.
void draw_special_readouts() {
  if (!program.graphics || special_modes == 0) return;
  glPushAttrib(GL_ENABLE_BIT | GL_CURRENT_BIT | GL_LIGHTING_BIT);
  glDisable(GL_LIGHTING);
  gl_text_colour(special_colours.cole);
  draw_special_text(readout_line(), view_unproject_base(special_options.readout_position));
  glPopAttrib();
}

}  // namespace

void set_overlay_captions(int which, const std::string& text) {
  if (which == 0) captions = {};
  // Captions 1 and 2 lie at indices 0 and 1; other numbers except 0 are ignored.
  if (which == 1 || which == 2) captions[which - 1] = text;
}

void register_readouts() {
  on_draw(DrawStep::Readouts, draw_special_readouts);
  // After a reset or a move of the trackball the old frame times no longer tell much, so the frame
  // rate is collected anew. The step rate runs on.
  add_reset_hook(ResetStep::Readouts, [] { frame_rate.restart(); });
  trackball_hooks.add(TrackballStep::Moved, [] { frame_rate.restart(); });
}

}  // namespace vortikal
