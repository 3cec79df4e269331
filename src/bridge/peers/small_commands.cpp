#include "bridge/peers/small_commands.h"

#include <cstdio>
#include <string>

#include <sys/utsname.h>
#include <unistd.h>

#include "command/command.h"
#include "command/parameters.h"
#include "core/output.h"
#include "knotio/objects/snapshots.h"

namespace vortikal {

namespace {

void set_tube_resolution(int segments, int curve) {
  param_set("nsegments", segments);
  param_set("ncurve", curve);
}

/// Flattens the knot and evens its crossings out, so that tangle holders fit around them.
void template_command(const CommandWords& line) {
  if (line.word(1) != "auto") return;
  const KeptLink before;
  const ErrorWatch errors;
  for (const char* step : {"scale 1 1 0.01", "refine 8", "cut xings 1.0", "scale 1 1 0", "refine equilateral",
                           "tholder auto", "show +tholders"}) {
    execute_command(step);
    if (errors.failed()) return before.put_back();
  }
}

// These only answer, so that scripts that use them go on.
void video_command(const CommandWords&) {
  report_message("!nuthin' to see here!");
}
void ffmpeg_command(const CommandWords&) {
  output_text("Seren!\n");
}
void python_command(const CommandWords&) {
  report_message("!Python support not available (yet)");
}

}  // namespace

SystemVersion dump_process_info() {
  for (char** variable = environ; variable && *variable; ++variable) {
    const std::string_view entry = *variable;
    std::fprintf(stderr, "%s\n", std::string(entry.substr(0, entry.find('='))).c_str());
  }
  SystemVersion version;
  utsname system;
  if (::uname(&system) == 0) std::sscanf(system.release, "%d.%d", &version.major, &version.minor);
  return version;
}

void register_misc_commands() {
  register_command(
      "cheapo", [](const CommandWords&) { set_tube_resolution(par.chnseg, par.chncur); }, kHarmless);
  register_command(
      "luxo", [](const CommandWords&) { set_tube_resolution(par.lxnseg, par.lxncurve); }, kHarmless);
  register_command(
      "VXpid", [](const CommandWords&) { output_textf("%d\n", int(::getpid())); }, kHarmless);
  register_command(
      "wand", [](const CommandWords&) {}, kHarmless);
  register_command(
      "joy", [](const CommandWords&) { output_text("no joy found\n"); }, kHarmless);
  register_command("template", template_command, kHarmless);
  register_command("video", video_command, kHarmless);
  register_command("FFmpeg,ffmpeg", ffmpeg_command, kHarmless);
  register_command("python", python_command, kHarmless);
}

}  // namespace vortikal
