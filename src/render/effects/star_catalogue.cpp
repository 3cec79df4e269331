/*
 * Keeps one star catalogue in memory and prints from it. The first `star` command reads the file
 * in the program's home directory, has star_catalogue_read decode it and prints a summary; later
 * ones use the stars already held. An empty list stands for "not loaded", so after a failed load
 * the next `star` tries again.
 */
#include "render/effects/star_catalogue.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdlib>
#include <filesystem>

#include "command/command.h"
#include "core/bytes.h"
#include "core/files.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"

namespace vortikal {

namespace {

// The header is seven integers of 4 bytes. A star takes 4 + 8 + 8 + 2 + 2 + 4 + 4 = 32 bytes.
constexpr int kHeaderSize = 28, kStarSize = 32;

StarCatalogue catalogue;

void print_summary() {
  const auto& stars = catalogue.stars;
  output_textf("Read %zu stars (%s coordinates)\n", stars.size(), catalogue.j2000 ? "J2000" : "B1950");
  output_textf("\n%6s %10s %10s %6s  %-2s\n", "HR", "RA(deg)", "Dec(deg)", "Vmag", "Sp");
  for (std::size_t i = 0; i < std::min<std::size_t>(stars.size(), 10); ++i) {
    const Star& s = stars[i];
    output_textf("%6d %10.5f %+10.5f %6.2f  %-2s %c\n", s.number, s.ra / kDegree, s.dec / kDegree, s.magnitude,
                 s.type.c_str(), s.type.empty() ? ' ' : s.type[0]);
  }
  // Brighter stars have smaller magnitudes. There is at least one star here, as
  // star_catalogue_read refuses a count of 0.
  const auto brightest = std::ranges::min_element(stars, {}, &Star::magnitude);
  output_textf("\nBrightest: HR %d  V=%.2f\n", brightest->number, brightest->magnitude);
}

bool load_catalogue() {
  const std::string path = program.home + "/BSC5.bin";
  if (!std::filesystem::exists(path)) {
    report_messagef("BSC5 catalogue not found at `%s'", path.c_str());
    report_message("stars are not available!");
    return false;
  }
  const auto bytes = read_whole_file(path);
  if (!bytes) report_messagef("!BSC5: cannot open %s", path.c_str());
  if (!bytes || !star_catalogue_read(*bytes, catalogue)) return false;
  print_summary();
  return true;
}

void star_command(const CommandWords& line) {
  if (catalogue.stars.empty() && !load_catalogue()) return;
  if (line.count() == 0) return output_text("usage:\n");
  if (line.count() > 1) return;
  // The limit itself is left out: `star 2` lists 1.99 but not 2.00. Places are printed in radians
  // here, in degrees in the summary.
  for (const Star& s : catalogue.stars)
    if (s.magnitude < line.real(1) && !s.type.empty() && s.type[0] >= 'A' && s.type[0] <= 'Z')
      output_textf("%d %f %f %.2f %-2s\n", s.number, s.ra, s.dec, s.magnitude, s.type.c_str());
}

}  // namespace

bool star_catalogue_read(std::string_view bytes, StarCatalogue& result) {
  result = {};
  const auto fail = [](const char* message) {
    report_messagef("!BSC5: %s", message);
    return false;
  };
  ByteReader reader(bytes);
  if (bytes.size() < kHeaderSize) return fail("data too short for header");
  std::array<int, 7> header;
  for (int& field : header) field = int(reader.read_int_le());
  if (header[3] != 1 || header[4] != 1 || header[5] != 1 || header[6] != kStarSize)
    return fail("unexpected header (not the standard 32-byte entry format; wrong file or wrong byte order?)");
  // The sign of the count tells the coordinates: -500 means 500 stars in J2000, 500 as many in
  // B1950.
  const long count = std::labs(long(header[2]));
  if (count == 0 || count > 100000) return fail("implausible star count in header");
  // Checked before the list is resized, so that a failure leaves it empty and the loop below can't
  // run out of bytes.
  if (long(reader.left()) < kStarSize * count) return fail("data truncated");

  const auto read_float_le = [&] { return std::bit_cast<float>(reader.read_int_le()); };
  result.j2000 = header[2] < 0;
  result.stars.resize(std::size_t(count));
  for (Star& star : result.stars) {
    star.number = round_to_int(read_float_le());
    star.ra = reader.read_double_le();
    star.dec = reader.read_double_le();
    star.type = reader.take(2);
    // A shorter type is filled up with zero bytes, which are cut off here.
    star.type.resize(std::min(star.type.find('\0'), star.type.size()));
    const int low = reader.read_byte(), high = reader.read_byte();
    // Hundredths, low byte first. The 16-bit type brings back the sign: 0x72 and 0xFF make 0xFF72,
    // which is -142, so -1.42.
    star.magnitude = std::int16_t(low | high << 8) / 100.0;
    star.motion_ra = read_float_le();
    star.motion_dec = read_float_le();
  }
  return true;
}

void register_star_catalogue() {
  register_command("star", star_command);
  register_command("seren,Seren",
                   [](const CommandWords&) { output_text("something interesing to do with stars...\n"); });
}

}  // namespace vortikal
