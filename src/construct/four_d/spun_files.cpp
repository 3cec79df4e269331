/*
 * Saves and loads spun surfaces and exports them for other programs. Loading parses into a list of
 * its own, and only a complete, non-empty one replaces spun_surface, after which
 * build_spin_segments runs. Saving writes the four-dimensional corners, whereas the exports write
 * the images in space, so those must be up to date first. spun_net arranges them as rings for the
 * DXF mesh, and spun_patch_net turns that net around for the SDL patch; `spface` writes the active
 * segments one by one.
 */
#include "construct/four_d/spun_files.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "command/command.h"
#include "construct/four_d/spun_surface.h"
#include "core/bytes.h"
#include "core/files.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/strings.h"
#include "core/time.h"
#include "export/models/dxf.h"

namespace vortikal {

namespace {

constexpr std::string_view kMagic = "VX4D";
constexpr std::size_t kSegmentBytes = 64;  ///< four corners of four floats
constexpr int kMark = 12345;               ///< x and y of a corner that holds a mark in its z

// Files of this program: the magic, the number of segments, their corners.

void save_4ds_file(const CommandWords& line) {
  const std::string name = add_extension(".4ds", line.count() ? line.word(1) : "surface");
  if (nothing_to_write(spun_surface.segments.size()) || !spin_changed_link()) return;
  // Only the corners are stored, rounded to floats. Whether a segment is active is lost, except
  // for marks, which live in the corners.
  ByteWriter out;
  out.text(kMagic);
  out.write_int_be(int(spun_surface.segments.size()));
  for (const SpinSegment4d& s : spun_surface.segments)
    for (const Vector4& p : s.corners)
      for (double x : {p.x, p.y, p.z, p.w}) out.write_float_be(float(x));
  if (write_whole_file(name, out.bytes())) output_textf("Data saved to file `%s'.\n", name.c_str());
}

std::optional<std::vector<SpinSegment4d>> read_surface(std::string_view content) {
  ByteReader in(content);
  if (in.take(kMagic.size()) != kMagic) {
    report_message("!bad magic number");
    return std::nullopt;
  }
  const std::int32_t count = in.read_int_be();
  // Dividing what is left keeps the comparison from overflowing and refuses a false count before
  // memory is taken for it. With 200 bytes left, at most 3 segments are accepted.
  if (count < 0 || std::size_t(count) > in.left() / kSegmentBytes) {
    report_message("!the file is shorter than it says");
    return std::nullopt;
  }
  std::vector<SpinSegment4d> segments(count);
  for (SpinSegment4d& s : segments) {
    for (Vector4& p : s.corners)
      for (double* x : {&p.x, &p.y, &p.z, &p.w}) {
        *x = in.read_float_be();
        if (!std::isfinite(*x)) {
          report_message("!the file holds a corner that lies nowhere");
          return std::nullopt;
        }
      }
    // A first corner of (12345, 12345, 4) makes this segment the mark 4 of draw_curves. The value
    // is cut to a byte, and 0 makes the segment inactive. Other segments keep the default.
    const Vector4& mark = s.corners[0];
    if (round_to_int(mark.x) != kMark || round_to_int(mark.y) != kMark) continue;
    s.active = (unsigned char)round_to_int(mark.z);
    if (par.verbose >= 3) output_textf("%td:%d  ", &s - segments.data(), s.active);
  }
  return segments;
}

/// The mean of this corner of all segments.
void print_centre_of_corners(const std::vector<SpinSegment4d>& segments, int corner) {
  Vector3 sum;
  double w = 0;
  for (const SpinSegment4d& s : segments) {
    const Vector4& p = s.corners[corner];
    sum += {p.x, p.y, p.z};
    w += p.w;
  }
  // At least 1, so that an empty list isn't divided by zero.
  const double n = std::max(double(segments.size()), 1.0);
  output_textf("cofm = (%f, %f, %f, %f)\n", sum.x / n, sum.y / n, sum.z / n, w / n);
}

/// A segment in each line: x, y, z and w of its corners.
std::optional<std::vector<SpinSegment4d>> load_4d_curve(const std::string& content) {
  std::vector<SpinSegment4d> segments;
  for (const std::string& line : string_split(content, "\r\n")) {
    const std::vector<std::string> words = string_split(line, " \t");
    const int count = int(words.size());
    // Exactly 16 numbers are accepted; this test just gives shorter lines a message of their own.
    if (count < 12) {
      report_messagef("!expecting at least 12 coordinates, found %d", count);
      return std::nullopt;
    }
    if (count != 16) {
      report_messagef("!inappropriate number of coordinates (%d)", count);
      return std::nullopt;
    }
    std::array<double, 16> x;
    for (int i = 0; i < count; ++i) {
      char* end;
      x[i] = std::strtod(words[i].c_str(), &end);
      // The whole word must be used up, so "1.5x" is refused. strtod also reads "nan" and "inf",
      // which the second test keeps out.
      if (*end == 0 && std::isfinite(x[i])) continue;
      report_messagef("!`%s' is not a number", words[i].c_str());
      return std::nullopt;
    }
    SpinSegment4d& s = segments.emplace_back();
    for (int k = 0; k < 4; ++k) s.corners[k] = {x[4 * k], x[4 * k + 1], x[4 * k + 2], x[4 * k + 3]};
  }
  // Corners 0 and 2 lie opposite each other in a segment.
  for (int corner : {0, 2}) print_centre_of_corners(segments, corner);
  return segments;
}

void load_4ds_file(const CommandWords& line) {
  const std::string& name = line.word(1);
  if (name.empty()) return report_message("!needs a file name");
  const std::string path = find_file_or_complain(name);
  const std::optional<std::string> content = path.empty() ? std::nullopt : read_whole_file(path);
  if (!content) return;
  // The extension alone decides: ".txt" is read as text, any other name as the binary format.
  auto segments = has_extension(".txt", name) ? load_4d_curve(*content) : read_surface(*content);
  if (!segments) return;
  if (segments->empty()) return report_messagef("!`%s' holds no surface", name.c_str());
  // Nothing has touched the present surface up to here, so a bad file leaves it as it was.
  take_spun_surface(std::move(*segments));
  output_textf("data loaded from file `%s'!!!!!!!!**!!\n", name.c_str());
  build_spin_segments();
}

// Files for other programs.

bool surface_is_there() {
  // Builds first, because the number of segments is known only afterwards.
  return build_spin_segments() && !nothing_to_write(spun_surface.segments.size());
}
// The message comes in either case; the command goes on only with debugging turned on.
bool still_wanted() {
  report_message("!command no longer supported, turn debugging on to use this command");
  return par.Debug;
}
void finish(OutputFile& file, const std::string& name) {
  if (file.commit()) output_textf("Data written to file `%s'.\n", name.c_str());
}

/// The spun surface as a smooth one: rings around the spin, from the first bead of the arc to the last.
ControlNet spun_net() {
  const std::vector<SpinSegment4d>& s = spun_surface.segments;
  ControlNet net{.nu = std::min(spun_surface.slices, int(s.size())), .v_closed = false, .points = {}, .normals = {}};
  // Without slices or segments the net stays empty, and the division below is avoided.
  if (net.nu == 0) return net;
  net.nv = int(s.size()) / net.nu + 1;
  for (int k = 0; k < net.nu; ++k) net.points.push_back(s[k].images[0]);
  for (int i = 0; i < net.nu * (net.nv - 1); ++i) net.points.push_back(s[i].images[1]);
  return net;
}

void spun_dxf_mesh(const CommandWords& line) {
  if (!still_wanted() || !surface_is_there()) return;
  const std::string name = (line.word(1).empty() ? "spun-knot" : line.word(1)) + ".dxf";
  ControlNet net = spun_net();
  if (line.integer(2)) {
    output_text("Not using option.\n");
    // Leaves out the first ring; nv has to shrink with it, or the net would claim more points than
    // it has.
    net.points.erase(net.points.begin(), net.points.begin() + net.nu);
    --net.nv;
  } else {
    output_text("Using option.\n");
  }
  OutputFile file(name);
  if (!file || !write_dxf_head(file, "SphereHeader.dxf")) return;
  nurbs_write_dxf_mesh(file, net);
  finish(file, name);
}

void spun_dxf_faces(const CommandWords& line) {
  if (!still_wanted() || (!spun_surface.segments.empty() && !spin_changed_link())) return;
  // The faces are written from the images and not through spun_net, so these are refreshed here.
  update_spun_images();
  if (nothing_to_write(std::ranges::count_if(spun_surface.segments, [](const auto& s) { return s.active != 0; })))
    return;
  const std::string name = add_extension(".dxf", line.count() ? line.word(1) : "spface.dxf");
  OutputFile file(name);
  if (!file) return;
  output_textf("number of faces is %zu\n", spun_surface.segments.size());
  // DXF alternates a group code with its value. This head ends with the code 0, and so does each
  // face below; the next thing written must therefore be a name, "3DFACE" or "ENDSEC".
  file.printf("0\nSECTION\n2\nENTITIES\n999\nOriginal 4D surface from Vortikal. Creation date: %s\n0\n",
              utc_time_stamp().c_str());
  for (const SpinSegment4d& s : spun_surface.segments) {
    if (!s.active) continue;
    file.write("3DFACE\n  8\n0\n");
    // Corner i has the codes 10 + i, 20 + i and 30 + i for x, y and z, so the last corner uses 13,
    // 23 and 33.
    for (int i = 0; i < 4; ++i)
      file.printf(" 1%d\n%f\n 2%d\n%f\n 3%d\n%f\n", i, s.images[i].x, i, s.images[i].y, i, s.images[i].z);
    file.write("  0\n");
  }
  file.write("ENDSEC\n0\nEOF\n");
  if (file.commit()) output_textf("-\ndata written to file `%s'\n", name.c_str());
}

void spun_sdl_patch(const CommandWords& line) {
  if (!surface_is_there()) return;
  const std::string name = (line.word(1).empty() ? "spun-knot" : line.word(1)) + ".sdl";
  OutputFile file(name);
  if (!file) return;
  // The third and fourth names are optional: the patch and its shader have defaults.
  sdl_write_patch(file, spun_patch_net(), line.count() >= 2 ? line.word(2) : "SpunKnot",
                  line.count() >= 3 ? line.word(3) : "SpunKnotShader");
  finish(file, name);
}

}  // namespace

// Swaps the two directions of spun_net: u now runs along the open arc and v around the spin. Rings
// of 36 by 11 become a net of 11 by 36, with u running fastest in the list of points.
ControlNet spun_patch_net() {
  const ControlNet rings = spun_net();
  ControlNet net{.nu = rings.nv, .nv = rings.nu, .u_closed = false, .points = {}, .normals = {}};
  for (int v = 0; v < net.nv; ++v)
    for (int u = 0; u < net.nu; ++u) net.points.push_back(rings.at(v, u));
  return net;
}

void register_spun_files() {
  register_command("ssave", save_4ds_file);
  register_command("sload", load_4ds_file);
  register_command("spdxf", spun_dxf_mesh);
  register_command("spface", spun_dxf_faces);
  register_command("spsdl", spun_sdl_patch);
}

}  // namespace vortikal
