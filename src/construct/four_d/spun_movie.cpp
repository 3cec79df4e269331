/*
 * Renders a spun knot frame by frame through another program while it turns. One command changes
 * the settings in `movie` and the frame parameters; the other reads the scene file once, then for
 * each frame builds the surface at the current angles, writes the scene with a new patch to a
 * temporary file and runs the program on that. Frame number and angles advance only after a frame
 * has succeeded.
 */
#include "construct/four_d/spun_movie.h"

#include <algorithm>
#include <optional>
#include <string>

#include "app/shell/display.h"
#include "command/command.h"
#include "command/options.h"
#include "construct/four_d/spun_files.h"
#include "construct/four_d/spun_surface.h"
#include "core/files.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "core/strings.h"
#include "panel/toolkit/panel_window.h"
#include "platform/process.h"

namespace vortikal {

namespace {

struct {
  bool raytracer = true;
  std::string shader = "SpunKnotShader", patch = "SpunKnot", sdl = "spun";
} movie;

void print_movie_setup() {
  output_textf("ALIAS Spun Movie Setup: %s  starting at frame %.3f, increment %.3f\n",
               movie.raytracer ? "raytracer" : "renderer", double(par.frame), double(par.fr_incr));
  output_textf("Shader: %s   Patch: %s   SDL file: %s\n", movie.shader.c_str(), movie.patch.c_str(), movie.sdl.c_str());
}

// An empty value leaves the old name in place. Up to 25 characters are kept whole; a value of 26
// is cut to its first 24.
void set_bounded_string(std::string& name, const std::string& value) {
  constexpr std::size_t kMost = 25, kKept = 24;
  if (value.empty()) return report_message("!Must specify a string.");
  if (value.size() > kMost) report_message("!String too long, truncating.");
  name = value.size() > kMost ? value.substr(0, kKept) : value;
}

const OptionWord<> kOptions[] = {
    {"run",
     [](const CommandWords& line) {
       // The renderer is tested first, so an abbreviation that matches both words selects it.
       const bool renderer = match_abbrev(line.word(2), "renderer");
       if (!renderer && !match_abbrev(line.word(2), "raytracer")) return report_message("!Unknown option.");
       movie.raytracer = !renderer;
     }},
    {"frame", [](const CommandWords& line) { par.frame = line.integer(2); }},
    {"increment", [](const CommandWords& line) { par.fr_incr = line.integer(2); }},
    {"frame-increment", [](const CommandWords& line) { par.fr_incr = line.integer(2); }},
    {"frame_increment", [](const CommandWords& line) { par.fr_incr = line.integer(2); }},
    {"shader", [](const CommandWords& line) { set_bounded_string(movie.shader, line.word(2)); }},
    {"patch", [](const CommandWords& line) { set_bounded_string(movie.patch, line.word(2)); }},
    {"sdl", [](const CommandWords& line) { set_bounded_string(movie.sdl, line.word(2)); }},
};

void spun_movie_setup(const CommandWords& line) {
  // The result is ignored, so the current setup is printed whether or not an option matched.
  run_option(kOptions, line);
  print_movie_setup();
}

/// The scene around the patch that every frame replaces.
struct Scene {
  std::string before, behind;
};
std::optional<Scene> read_scene() {
  const std::string path =
      find_file_or_complain("sdl/" + movie.sdl, movie.sdl == "spun" ? FileUse::Own : FileUse::Read);
  const std::optional<std::string> content = path.empty() ? std::nullopt : read_whole_file(path);
  if (!content) return {};
  // The added newline lets a patch on the very first line match a search that begins with a
  // newline.
  const std::string text = "\n" + *content;
  const std::size_t start = text.find("\npatch " + movie.patch), end = text.find("\n);", start);
  if (start == text.npos || end == text.npos) {
    report_messagef("!`%s' has no patch %s", path.c_str(), movie.patch.c_str());
    return {};
  }
  // `before` leaves out the added newline and ends with the one in front of the patch. `behind`
  // begins with the newline after the closing line and is empty if the file ends there.
  return Scene{text.substr(1, start), text.substr(std::min(text.find('\n', end + 1), text.size()))};
}

bool render_frame(const Scene& scene) {
  const std::string path = make_temp_name() + ".sdl";
  OutputFile file(path);
  if (!file) return false;
  file.write(scene.before);
  sdl_write_patch(file, spun_patch_net(), movie.patch, movie.shader);
  file.write(scene.behind);
  // The program reads the scene by its path, so the file has to be complete before the program
  // starts.
  if (!file.commit()) return false;
  const std::string number = text_printf("%f", double(par.frame)),
                    program_name = movie.raytracer ? "raytracer" : "renderer";
  output_textf("Executing: %s -s%s -e%s %s\n", program_name.c_str(), number.c_str(), number.c_str(), path.c_str());
  const ProcessResult result = run_program({program_name, "-s" + number, "-e" + number, path});
  output_text(result.output);
  // This comes before the result is checked, so that a failed run is cleaned up too.
  remove_temporary_files(path);
  if (!result.started || result.status != 0) return report_failure(text_printf("!%s has failed", program_name.c_str()));
  return true;
}

void spun_movie(const CommandWords& line) {
  const int frames = line.integer(1);
  const Vector3 turn = kDegree * line.vector(2);
  if (frames < 1) return report_message("!Number of frames must be positive.");
  if (view4d.shown != Shown4d::SpunKnot) return report_message("!This command only works for spun knots.");
  print_movie_setup();
  const std::optional<Scene> scene = read_scene();
  if (!scene) return;
  for (int n = 0; n < frames && !user_interrupt_requested(); ++n) {
    wrap_4d_angles();
    if (!build_spin_segments()) return;
    display_view();
    update_control_panel();
    const auto& [a, b, c] = view4d.angle_sliders;
    output_textf("\nFrame %.3f: 4D rotation (%.3f, %.3f, %.3f).\n", double(par.frame), a, b, c);
    if (!render_frame(*scene)) return;
    // The step follows the rendering, so the first frame shows the angles as they were. Starting
    // at 0 with a turn of 10 degrees, three frames are seen at 0, 10 and 20 and leave the angle at
    // 30, where the next movie goes on.
    par.frame = round_to_int(double(par.frame) + par.fr_incr);
    for (int k = 0; k < 3; ++k) view4d.angles[k] += turn[k];
  }
}

}  // namespace

void register_spun_movie() {
  register_command("asmsetup", spun_movie_setup);
  register_command("asmovie", spun_movie);
}

}  // namespace vortikal
