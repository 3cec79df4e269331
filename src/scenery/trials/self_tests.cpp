/*
 * Exercises helpers for texts, files, rotations, dates and hashes. Most results are printed to be
 * read by eye and aren't compared with expected values; the last two functions return theirs to
 * the caller. The triad trial goes furthest: it reads rays, builds a scene, and sends it through a
 * file by saving and loading it.
 */
#include "scenery/trials/self_tests.h"

#include <cstdio>
#include <ctime>
#include <limits>

#include "command/command.h"
#include "core/files.h"
#include "core/geometry.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"
#include "core/vector.h"
#include "knotio/objects/scene.h"

namespace vortikal {

void string_test_bed() {
  for (const char* text : {"", "knot", "two  words", " a trefoil\n"}) {
    output_textf("`%s' trimmed `%s' lower `%s' capitalized `%s' hash %08x\n", text, string_trim(text).c_str(),
                 string_to_lower(text).c_str(), string_capitalize(text).c_str(), hash_string(text));
    for (const std::string& piece : string_split(text, " \n")) output_textf("  piece `%s'\n", piece.c_str());
  }
  for (int n : {0, 1, 2}) output_textf("%s, %s\n", count_noun(n, "bead").c_str(), count_noun(n, "vertex").c_str());
  for (double seconds : {0.1, 30.0, 90.0, 1e5, 1e9}) output_textf("%s\n", format_duration(seconds).c_str());
}

void list_directory_test() {
  const std::vector<std::string> names = list_directory(".");
  for (const std::string& name : names) output_textf("%s\n", name.c_str());
  output_textf("%s\n", count_noun(long(names.size()), "file").c_str());
}

void test_rotated_triads(double a, double b, double c) {
  const File rays = open_found_file("rays.dat");
  if (!rays) return;
  // The rightmost matrix acts first, so a ray turns about x, then y, then z, each time by the
  // negative of the angle given.
  const Matrix3 turn = mat3_rotate_z(-c * kDegree) * mat3_rotate_y(-b * kDegree) * mat3_rotate_x(-a * kDegree);
  Knot triads;
  triads.name = "rotated triads";
  // Reading stops at the end of the file or at the first text that isn't a number; the rays before
  // it still count.
  for (Vector3 ray; std::fscanf(rays.get(), "%lf %lf %lf", &ray.x, &ray.y, &ray.z) == 3;) {
    const Vector3 end = turn * ray, t = vec_unit(end);
    // A zero ray has no direction to build a frame on. Any other adds three segments of length 1
    // that start at its turned end.
    if (vec_is_zero(t)) continue;
    Vector3 p, q;
    vec_unit_perp(p, q, t);
    for (const Vector3& axis : {p, q, t}) triads.filaments.push_back(Filament({end, end + axis}));
  }
  if (triads.filaments.empty()) return report_message("!no rays in `rays.dat'");
  if (!knot_to_scene(triads)) return;
  execute_command("save rtriad.k");
  execute_command("load rtriad.k");
}

void print_date(std::string_view text) {
  // strptime needs a terminated string, which a string_view doesn't promise.
  const std::string date(text);
  for (const char* form : {"%Y-%m-%d %H:%M:%S", "%Y-%m-%dT%H:%M:%S", "%Y-%m-%d %H:%M", "%Y-%m-%d",
                           "%a %d %b %Y %H:%M:%S", "%a %b %d %H:%M:%S %Y", "%d %b %Y", "%B %d, %Y"}) {
    // Fields that a form doesn't mention stay 0, so a date alone prints the time 0 0 0.
    // `2026-01-31 12:00` fails the first two forms and is read by the third. The bare date form
    // would leave ` 12:00` behind, which the test below refuses.
    std::tm fields{};
    const char* rest = ::strptime(date.c_str(), form, &fields);
    // Behind the date only the name of a time zone may stand.
    if (!rest || std::string_view(rest).find_first_not_of(" ABCDEFGHIJKLMNOPQRSTUVWXYZ") != std::string_view::npos)
      continue;
    return output_textf("y %d m %d d %d h %d m %d s %d\n", fields.tm_year + 1900, fields.tm_mon + 1, fields.tm_mday,
                        fields.tm_hour, fields.tm_min, fields.tm_sec);
  }
  report_messagef("!can't read the date `%s'", date.c_str());
}

std::pair<std::uint32_t, std::uint32_t> md5_words(std::string_view text) {
  const std::string digits = md5_hex_string(text);
  // The digest has 32 hex digits, so the four parts of 8 digits fill 32 bits each; the first is
  // folded with the third, the second with the fourth.
  auto part = [&](int i) { return std::uint32_t(std::stoul(digits.substr(8 * i, 8), nullptr, 16)); };
  return {part(0) ^ part(2), part(1) ^ part(3)};
}

std::optional<int> ackermann(int m, int n) {
  if (m < 0 || n < 0) return {};
  // The first rows are known in closed form; the others leave the range of int almost at once.
  long value;
  // This must come before the shift below, which a large n would take past the width of long. For
  // m = 3, n = 28 is the last that fits: 2^31 - 3.
  if (m > 5 || (m == 5 && n > 0) || (m == 4 && n > 1) || (m == 3 && n > 28)) return {};
  if (m == 5)
    value = 65533;
  else if (m == 4)
    value = n == 0 ? 13 : 65533;
  else if (m == 3)
    value = (1L << (n + 3)) - 3;
  else if (m == 2)
    value = 2L * n + 3;
  else
    value = long(n) + 1 + m;
  // Still needed for m up to 2, where n near the top of int carries the sum past it.
  if (value > std::numeric_limits<int>::max()) return {};
  return int(value);
}

}  // namespace vortikal
