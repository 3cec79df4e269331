/*
 * Turns the shown knot into a cube of signed bytes and writes it as an MRC volume, or flattened
 * along z as a PGM image; it also reads MRC volumes back. For writing, the grid is filled with the
 * empty value, the strands are scanned into it, and only then is the header made, since it holds
 * statistics of the finished voxels. The options of `mrcout` change `settings`, which later calls
 * of the command use. Reading prints the whole header, checks the size of the file against it, and
 * goes through the data once to find their range and to make a picture of the middle section.
 */
#include "export/volumes/mrc.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstdint>
#include <optional>
#include <string_view>
#include <tuple>

#include "command/command.h"
#include "command/options.h"
#include "core/bytes.h"
#include "core/files.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "core/strings.h"
#include "core/time.h"
#include "export/models/surface.h"
#include "export/volumes/voxels.h"

namespace vortikal {

namespace {

// The ten labels take 800 bytes and end the header, so 224 bytes of numbers must come before them.
constexpr std::size_t kHeaderSize = 1024, kLabelSize = 80;
constexpr int kLabels = 10, kUsedLabels = 3;
constexpr double kVoxelsPerUnit = 10;
// The lowest signed byte, so that no voxel lies below empty space and the sums in `voxel_squish`
// can't become negative.
constexpr std::int8_t kEmptySpace = -128;

struct MrcSettings {
  // Voxels along each side. Memory grows with the cube: 200 takes 8,000,000 bytes.
  int size = 200;
  // The value that strands get; it must differ from `kEmptySpace`, which `set_mark` sees to.
  std::int8_t mark = 126;
  double squish = 10;
};
MrcSettings settings;

/// Writes the values of a header, least significant byte first.
class HeaderWriter {
 public:
  void i32(std::initializer_list<int> values) {
    for (int value : values) out_.write_int_le(std::uint32_t(value));
  }
  void f32(std::initializer_list<float> values) {
    // The bits of the float are kept as they are; a plain conversion would round the value to an
    // integer.
    for (float value : values) out_.write_int_le(std::bit_cast<std::uint32_t>(value));
  }
  void i16(int value) {
    out_.write_byte(std::uint8_t(value));
    out_.write_byte(std::uint8_t(value >> 8));
  }
  // Counts from the start of the header. Does nothing when that many bytes are already written, so
  // it can't repair a header that has grown too long.
  void zeros_up_to(std::size_t offset) {
    while (out_.bytes().size() < offset) out_.write_byte(0);
  }
  // Fills exactly `kLabelSize` bytes, whatever the length of the text, or all that follows would
  // shift. A text is cut to 79 characters and closed with a null, then blanks follow: `Filename:
  // knot.mrc` has 18 characters, so 61 blanks come after its null. An empty text gives blanks
  // alone.
  void label(std::string text) {
    if (!text.empty()) text = text.substr(0, kLabelSize - 1) + '\0';
    text.resize(kLabelSize, ' ');
    out_.text(text);
  }
  void text(std::string_view text) { out_.text(text); }
  const std::string& bytes() const { return out_.bytes(); }

 private:
  ByteWriter out_;
};

/// Viewers take their first contour level from these.
struct Densities {
  float least, most, mean, deviation;
};
Densities densities_of(const VoxelGrid& grid) {
  // Each starts at the far end of its range, so that the first voxel sets both. The grid mustn't
  // be empty, because its size is a divisor below.
  int least = 127, most = -128;
  std::int64_t sum = 0, squares = 0;
  for (const std::uint8_t voxel : grid.voxels) {
    // The grid keeps unsigned bytes; read as signed, 0x80 is -128 again.
    const int value = std::int8_t(voxel);
    least = std::min(least, value), most = std::max(most, value);
    sum += value, squares += value * value;
  }
  const double count = double(grid.voxels.size()), mean = double(sum) / count;
  // The variance of nearly equal voxels can come out slightly below zero by rounding, and its root
  // would be no number; hence the 0.
  return {float(least), float(most), float(mean),
          float(std::sqrt(std::max(0.0, double(squares) / count - mean * mean)))};
}

std::string make_header(const std::string& name, const VoxelGrid& grid) {
  const int n = grid.size;
  const Densities densities = densities_of(grid);
  HeaderWriter out;
  out.i32({n, n, n});
  // The first 0 is the mode, which `mrc_read` also takes for one signed byte per voxel.
  out.i32({0, 0, 0, 0});  // signed bytes; the volume starts at 0
  out.i32({n, n, n});
  const float length = 23.0f * float(n);
  out.f32({length, length, length, 90, 90, 90});
  out.i32({1, 2, 3});
  out.f32({densities.least, densities.most, densities.mean});
  // These zeros cover the length of the extended header, so the voxels begin right after byte
  // 1024.
  out.zeros_up_to(96);
  out.i16(108);
  out.zeros_up_to(208);
  // The two bytes after the word mark the numbers as least significant byte first, as
  // `HeaderWriter` puts them.
  out.text("MAP \x44\x44");
  out.zeros_up_to(216);
  out.f32({densities.deviation});
  out.i32({kUsedLabels});
  out.label("Filename: " + name);
  out.label(text_printf("Creator: Vortikal %.4f (build %d)", program.version, program.build));
  out.label("Creation Date: " + utc_time_stamp());
  // Unused labels are written too, since they bring the header to its full 1024 bytes.
  for (int i = kUsedLabels; i < kLabels; ++i) out.label("");
  return out.bytes();
}

/// How far every column, seen along z, is on average above the empty space, as an image.
std::string voxel_squish(VoxelGrid& grid, double multiplier) {
  const int n = grid.size;
  std::vector<int> sums(std::size_t(n) * n);
  for (int z = 0; z < n; ++z) {
    // Relies on the voxels of one z lying together, n * n of them, so that index i means the same
    // column in every slice.
    const std::uint8_t* slice = &grid.at(0, 0, z);
    for (std::size_t i = 0; i < sums.size(); ++i) sums[i] += std::int8_t(slice[i]) - kEmptySpace;
  }
  std::string image;
  // With n = 200 and a multiplier of 10, a column with ten voxels of value 126 has the sum 10 *
  // 254 = 2540 and becomes 127. With 21 such voxels it would be 267 and is held at 255.
  for (int sum : sums) image += char(std::clamp(round_to_int(multiplier * sum / n), 0, 255));
  return image;
}

/// Of each edge, so close that the strand has no gap.
int samples_per_edge() {
  double longest = 0;
  for_each_shown_cylinder([&](int bead, int next, int) {
    longest = std::max(longest, vec_dist(link.position[bead], link.position[next]));
  });
  // One sample for each voxel of the longest edge, but at least 33 and at most 10000: a longest
  // edge of 5 units gives 50 samples, one of 2 units 33.
  return std::max(33, int(std::ceil(std::min(kVoxelsPerUnit * longest, 1e4))));
}

void write_volume(const CommandWords& line) {
  if (nothing_to_export()) return;
  const std::string wanted = line.count() ? line.word(1) : "knot";
  // The extension alone chooses the format; a name without `.pgm` goes through `add_extension` and
  // becomes a volume.
  const bool image = has_extension(".pgm", wanted);
  const std::string name = image ? wanted : add_extension(".mrc", wanted);
  const int n = settings.size;
  OutputFile file(name);
  if (!file) return;
  VoxelGrid grid;
  if (!make_voxel_grid(grid, n, std::uint8_t(kEmptySpace))) return report_message("!can't get memory for the volume");
  const int half_width = round_to_int(par.cyl_rad);
  if (nothing_to_write(
          voxel_scan_knot(grid, samples_per_edge(), half_width, std::uint8_t(settings.mark), kVoxelsPerUnit)))
    return;
  // Both formats come from the same scanned grid; the squish multiplier plays a part only in the
  // image.
  if (image) {
    file.printf("P5\n%d %d\n255\n", n, n);
    file.write(voxel_squish(grid, settings.squish));
    if (file.commit()) output_textf("PGM image written to file `%s'\n", name.c_str());
    return;
  }
  file.write(make_header(name, grid));
  // The voxels go out as they lie in memory; being single bytes, they have no byte order to mind.
  file.write({reinterpret_cast<const char*>(grid.voxels.data()), grid.voxels.size()});
  if (file.commit()) output_textf("MRC data of size %dx%dx%d written to file `%s'\n", n, n, n, name.c_str());
}

void set_size(const CommandWords& line) {
  if (line.count() >= 2 && (line.integer(2) < 1 || line.integer(2) > kMostVoxels))
    return report_messagef("!the size must lie between 1 and %d", kMostVoxels);
  if (line.count() >= 2) settings.size = line.integer(2);
  output_textf("current size set to %dx%dx%d voxels\n", settings.size, settings.size, settings.size);
}
void set_mark(const CommandWords& line) {
  // The number is narrowed to a signed byte before the test: 200 becomes -56 and is taken, while
  // 128 becomes -128 and is refused.
  const std::int8_t mark = line.count() >= 2 ? std::int8_t(line.integer(2)) : settings.mark;
  if (mark == kEmptySpace) return report_messagef("!strands of the value %d can't be told from empty space", mark);
  settings.mark = mark;
  output_textf("maximum value set to %d\n", settings.mark);
}
void set_squish(const CommandWords& line) {
  if (line.count() >= 2) settings.squish = line.real(2);
  output_textf("squish multiplier set to %f\n", settings.squish);
}

void save_mrc(const CommandWords& line) {
  static constexpr OptionWord<> kOptions[] = {{"-size", set_size}, {"-max", set_mark}, {"-smult", set_squish}};
  // When an option was run, nothing is written: `mrcout -size 100` only sets the size for later
  // calls.
  if (!run_option(kOptions, line)) write_volume(line);
}

/// Reads a header and prints it group by group.
class HeaderReader {
 public:
  explicit HeaderReader(std::string_view bytes) : in_(bytes) {}

  // The format must have exactly `count` conversions of the right type, since the values are
  // handed to it one by one.
  template <std::size_t count>
  std::array<int, count> i32(const char* format) {
    return read<int, count>(format, [this] { return int(in_.read_int_le()); });
  }
  template <std::size_t count>
  std::array<int, count> i16(const char* format) {
    return read<int, count>(format, [this] {
      // Read in a statement of its own, because the order in which the two sides of `|` are
      // evaluated isn't fixed. The cast brings back the sign: the bytes 0xff 0xff give -1.
      const int low = in_.read_byte();
      return int(std::int16_t(low | in_.read_byte() << 8));
    });
  }
  template <std::size_t count>
  std::array<double, count> f32(const char* format) {
    return read<double, count>(format, [this] { return double(std::bit_cast<float>(in_.read_int_le())); });
  }
  // Moves on by the full length even when a null ends the text earlier; without a null all bytes
  // belong to the text.
  std::string text(std::size_t length) {
    const std::string_view bytes = in_.take(length);
    return std::string(bytes.substr(0, bytes.find('\0')));
  }
  void skip(std::size_t length) {
    in_.take(length);
    output_textf("%zu bytes of extra data ignored\n", length);
  }
  int byte() { return std::int8_t(in_.read_byte()); }

 private:
  template <class Number, std::size_t count, class Read>
  std::array<Number, count> read(const char* format, Read read_one) {
    std::array<Number, count> values;
    for (Number& value : values) value = read_one();
    // Spreads the array into separate arguments for the format.
    std::apply([format](auto... value) { output_textf(format, value...); }, values);
    return values;
  }

  ByteReader in_;
};

struct MrcHeader {
  int nx, ny, nz, mode, further;
  double low, high;
};
// Needs at least `kHeaderSize` bytes. Each read moves on from where the last one stopped, so calls
// whose result isn't used must stay, and in this order; together they cover exactly 1024 bytes.
MrcHeader read_header(std::string_view bytes) {
  HeaderReader in(bytes);
  MrcHeader header{};
  const auto [nx, ny, nz] = in.i32<3>("nx = %d, ny = %d, nz = %d\n");
  header.nx = nx, header.ny = ny, header.nz = nz;
  header.mode = in.i32<1>("mode = %d\n")[0];
  in.i32<3>("nxstart = %d, nystart = %d, nzstart = %d\n");
  in.i32<3>("mx = %d, my = %d, mz = %d\n");
  in.f32<3>("xlen = %f, ylen = %f, zlen = %f\n");
  in.f32<3>("alpha = %f, beta = %f, gamma = %f\n");
  in.i32<3>("mapc = %d, mapr = %d, maps = %d\n");
  const auto range = in.f32<3>("amin = %f, amax = %f, amean = %f\n");
  header.low = range[0], header.high = range[1];
  in.i16<2>("ispg = %d, nsymbt = %d\n");
  header.further = in.i32<1>("next = %d\n")[0];
  in.i16<1>("creatid = %d\n");
  in.skip(30);
  in.i16<2>("nint = %d, nreal = %d\n");
  in.skip(28);
  in.i16<6>("idtype = %d, lens = %d\nnd1 = %d, nd2 = %d, vd1 = %d, vd2 = %d\n");
  in.f32<6>("tiltangles: %f %f %f %f %f %f\n");
  in.f32<3>("xorg = %f, yorg = %f, zorg = %f\n");
  output_textf("cmap = `%s'\n", in.text(4).c_str());
  output_textf("stamp, first byte = %d\n", in.byte());
  // The stamp has four bytes; the other three are passed over unprinted.
  for (int i = 0; i < 3; ++i) in.byte();
  in.f32<1>("rms = %f\n");
  in.i32<1>("nlabl = %d\n");
  for (int i = 0; i < kLabels; ++i) output_textf("label [%d] = `%s'\n", i, in.text(kLabelSize).c_str());
  return header;
}

}  // namespace

// The three sizes are set as soon as the header is read, so they may have changed even when the
// result is false.
bool mrc_read(const std::string& name, int& nx, int& ny, int& nz) {
  const std::optional<std::string> bytes = read_whole_file(find_file_or_complain(name));
  if (!bytes) return false;
  const auto too_short = [] { return report_failure("!unexpected end of file before end of data"); };
  if (bytes->size() < kHeaderSize) return too_short();
  const MrcHeader header = read_header(*bytes);
  nx = header.nx, ny = header.ny, nz = header.nz;
  // Mode 0 has signed bytes, mode 2 floats of four bytes.
  if (header.mode != 0 && header.mode != 2) return report_failure(text_printf("!can't handle mode %d", header.mode));
  if (nx < 1 || ny < 1 || nz < 1) return report_failure("!the volume is empty");

  // An extended header may stand before the data.
  const std::size_t start = kHeaderSize + std::size_t(std::max(0, header.further)), width = header.mode == 0 ? 1 : 4;
  // How many whole values follow the headers. The comparison comes first because the subtraction
  // is unsigned and would wrap round.
  const std::size_t values = start < bytes->size() ? (bytes->size() - start) / width : 0;
  // Divides instead of multiplying, since the product of three large sizes could overflow. For 100
  // x 100 x 100 and 999999 values the last quotient is 99, less than 100, so the file is too
  // short.
  if (std::size_t(nx) > values || std::size_t(ny) > values / nx || std::size_t(nz) > values / nx / ny)
    return too_short();
  ByteReader in(std::string_view(*bytes).substr(start));
  // The section is the slice nz / 2, counted from 0: slice 100 of 200, or slice 0 when there is
  // only one.
  const std::size_t slice = std::size_t(nx) * ny, count = slice * nz, section = slice * (nz / 2);
  double low = 1e12, high = -1e12, sum = 0;
  std::string image = text_printf("P5\n%d %d\n255\n", nx, ny);
  for (std::size_t i = 0; i < count; ++i) {
    const bool shown = i >= section && i < section + slice;
    double value;
    if (header.mode == 0) {
      const std::uint8_t byte = in.read_byte();
      value = std::int8_t(byte);
      // Flipping the top bit moves -128..127 to 0..255: -128 becomes 0, 0 becomes 128 and 126
      // becomes 254.
      if (shown) image += char(byte ^ 0x80);  // the lowest value is black
    } else {
      value = std::bit_cast<float>(in.read_int_le());
      // Taken from the header, because the true range is known only after the loop. With 0 and 2
      // there, the value 1 gets the grey 126; values outside the range are held between 0 and 255,
      // and a range that isn't positive makes the picture black.
      const double range = header.high - header.low;
      // fmax also makes a value that is no number black.
      const double grey = range > 0 ? std::fmin(255, std::fmax(0, 252 * (value - header.low) / range)) : 0;
      if (shown) image += char(std::uint8_t(grey));
    }
    low = std::min(low, value), high = std::max(high, value), sum += value;
  }
  write_whole_file("section.pgm", image);
  output_textf("min = %f, max = %f, mean = %f\n", low, high, sum / double(count));
  output_textf("MRC data read from file `%s'\n", name.c_str());
  return true;
}

void register_mrc_commands() {
  register_command("mrcout", save_mrc);
}

}  // namespace vortikal
