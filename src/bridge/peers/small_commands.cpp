#include "bridge/peers/small_commands.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <initializer_list>
#include <set>
#include <string>

#include <sys/utsname.h>
#include <unistd.h>

#include "command/command.h"
#include "command/parameters.h"
#include "construct/shaping/cutting.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/output.h"
#include "dynamics/measures/crossings.h"
#include "dynamics/relax/relax.h"
#include "knotio/objects/snapshots.h"
#include "tangle/holders/holders.h"

namespace vortikal {

namespace {

void set_tube_resolution(int segments, int curve) {
  param_set("nsegments", segments);
  param_set("ncurve", curve);
}

/// Whether the discs of this radius that were cut out around the crossings lie apart, and every free end belongs to one
/// holder: then no other strand runs through a disc.
bool holders_fit(double radius) {
  const std::vector<TangleSite> sites = tholder_point_list();
  for (auto site = sites.begin(); site != sites.end(); ++site)
    if (std::any_of(sites.begin(), site, [&](auto& other) { return vec_dist(other.place, site->place) < 2 * radius; }))
      return false;
  std::set<int> held;
  for (const TangleHolder& holder : tangle_holders) held.insert(holder.bead.begin(), holder.bead.end());
  int ends = 0;
  for (int bead = 0; bead < link.bead_count; ++bead) ends += bead_is_open_end(bead);
  return int(held.size()) == ends && held.size() == 4 * tangle_holders.size();
}

/// False after the message of the line that failed.
bool run_lines(std::initializer_list<std::string> lines) {
  const ErrorWatch errors;
  for (const std::string& line : lines) {
    execute_command(line);
    if (errors.failed()) return false;
  }
  return true;
}

/// Flattens the knot and evens its crossings out, so that tangle holders fit around them. Where crossings or other
/// strands lie too close for that, the holders are made smaller.
void template_command(const CommandWords& line) {
  if (line.word(1) != "auto") return;
  if (link.bead_count > 0 && count_crossings(kAxisZ) == 0) return report_message("!there are no crossings");
  const KeptLink before;
  const Kept crossings_of_any_link(par.mxbx, kMostBeads);  // the many beads are its own
  double longest = 0;                                      // cylinder
  for_each_cylinder(
      [&](int i, int) { longest = std::max(longest, vec_dist(link.position[i], link.position[link.next[i]])); });
  for (int finer = 1; finer <= 32; finer *= 2) {
    const double radius = 1.0 / finer;
    const int pieces = int(std::clamp(std::ceil(2 * longest / radius), 8.0 * finer, 1e6));
    bool is_cut;
    std::string told;  // also of crossings that take another radius
    {
      const OutputCapture answers;
      is_cut = run_lines({"scale 1 1 0.01", text_printf("refine %d", pieces), text_printf("cut xings %f", radius)});
      told = answers.text();
    }
    if (!is_cut) {
      output_text(told);
      return before.put_back();
    }
    if (!tholder_point_list().empty()) {
      const OutputCapture answers;  // of holders that may not fit
      if (run_lines({"scale 1 1 0", "refine equilateral", "tholder auto"}) && holders_fit(radius)) {
        relax_stop();  // it would crumple the strands, which are flat and finely divided now
        return execute_command("show +tholders");
      }
    }
    before.put_back();
  }
  report_message("!the crossings lie too close together for tangle holders: try `align axes; fitto 10' first");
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
  register_command("VXpid", [](const CommandWords&) { output_textf("%d\n", int(::getpid())); });
  register_command("template", template_command);
  register_command("wand", [](const CommandWords&) {});
  register_command("joy", [](const CommandWords&) { output_text("no joy found\n"); });
  register_command("video", video_command);
  register_command("FFmpeg,ffmpeg", ffmpeg_command);
  register_command("python", python_command);
}

}  // namespace vortikal
