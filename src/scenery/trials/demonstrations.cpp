/*
 * Holds small demonstrations that print their results: splitting of strings, clocks, large sums,
 * angles, number formats, directory listings and the volume between planets. Most stand alone and
 * keep nothing between calls. The money counter is the exception: its state lasts, and each call
 * without an option spends once more, replaces the texts on the screen and estimates the time to a
 * billion from the pace since the last call.
 */
#include "scenery/trials/demonstrations.h"

#include <cerrno>
#include <cmath>
#include <cstdint>
#include <cstdio>
#include <cstring>
#include <optional>

#include <GL/freeglut.h>
#include <dirent.h>

#include "command/options.h"
#include "core/files.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"
#include "core/time.h"
#include "core/vector.h"
#include "panel/text/txt_objects.h"
#include "scenery/trials/test_command.h"

namespace vortikal {

namespace {

void print_split(const std::string& delimiters, const std::string& text) {
  output_textf("%s :", text.c_str());
  // The marks around each piece make empty pieces and blanks visible.
  for (const std::string& piece : string_split(text, delimiters, false)) output_textf(" >%s<", piece.c_str());
  output_text("\n");
}

struct WasteCounter {
  // Number of spendings since the restart. The first two show blank lines, and the amounts appear
  // from the third on.
  int stage = 0;
  double total = 0;      ///< dollars
  double last_time = 0;  ///< seconds since the program started
  int bills = 100, value = 100;
} waste;
constexpr char kWasteTexts[] = "776";  ///< their group: each call replaces the texts of the last one

void show_line(const char* height, const std::string& text) {
  run_command({"txt", "c", height, text});
}
void spend() {
  const double spent = double(waste.value) * waste.bills, now = elapsed_seconds();
  waste.total += spent;
  // The old texts must go before the new ones join the same group, or both would be seen.
  txt_delete_group(kWasteTexts);
  execute_commandf("txt push;txt group %s;txt centre", kWasteTexts);
  if (waste.stage >= 5) read_own_script("waste-clear.vxc");
  if (waste.total > 0 && waste.stage >= 2) {
    show_line("-60", "Congratulations!  You've wasted $" + group_thousands(waste.total) + " of the public's funds!");
    show_line("-90", "Spending at this rate, you will successfully waste");
    // Remaining money times the seconds each dollar took since the last call. With a total of
    // 30,000, of which 10,000 were spent in 2 seconds, 199,994 seconds are left. The estimate is 0
    // when nothing was spent or the billion is passed.
    const double left = spent > 0 ? std::max(0.0, (1e9 - waste.total) * (now - waste.last_time) / spent) : 0;
    show_line("-120", "ONE BILLION DOLLARS in about " + format_duration(left) + "!");
  } else {
    for (const char* height : {"-60", "-90", "-120"}) show_line(height, " ");
  }
  execute_command("txt pop");
  ++waste.stage;
  waste.last_time = now;
}

void restart_waste(const CommandWords&) {
  // The stage and the total are cleared before spending, so the restart itself counts as the first
  // spending.
  waste.stage = 0;
  waste.total = 0;
  spend();
}

/// Nothing when the file ends too early.
std::optional<Vector3> read_planet(std::FILE* file) {
  double h, m, s, d, arc_m, arc_s, r;
  if (std::fscanf(file, "%lf %lf %lf %lf %lf %lf %lf", &h, &m, &s, &d, &arc_m, &arc_s, &r) != 7) return {};
  const double ascension = dms_to_decimal(h, m, s), declination = dms_to_decimal(d, arc_m, arc_s);
  std::printf("RA: %.0fh%.0fm%.1fs (%f)   DEC: %.0fd%.0fm%.1fs (%f)   DIST: %.8f\n", h, m, s, ascension, d, arc_m,
              arc_s, declination, r);
  // Theta is measured from the pole and phi in radians, with 12 hours for half a turn: a
  // declination of -30 gives 120 degrees, and 6 hours give a quarter turn.
  const double theta = (90 - declination) * kDegree, phi = ascension * kPi / 12;
  std::printf("phi = %f, theta = %f\n\n", phi, theta);
  return vec_from_spherical(r, theta, phi);
}

}  // namespace

void explode_test(const CommandWords& line) {
  if (line.count() == 2) return print_split(line.word(1), line.word(2));
  for (const char* text : {"|", "a1+b1+|b2+a2+", "a1+b1+|", "b1-a2-b3-a4-b5+a6+|b2-a3-b7+a5+b6+a8+|a1-b8+a7+b4-"})
    print_split("|", text);
}

void time_test() {
  if (!trial_has_graphics()) return;
  const double program_time = 1000 * elapsed_seconds();
  const int glut_time = glutGet(GLUT_ELAPSED_TIME);
  const double second_time = 1000 * elapsed_seconds();
  // The difference uses a fresh pair of readings in milliseconds, so the delay between the first
  // two doesn't count in it.
  output_textf("global %.0f, glut %d, diff %.0f\n", program_time, glut_time, second_time - glutGet(GLUT_ELAPSED_TIME));
}

void trillium_sum() {
  // In parts that are summed by Gauss's formula. The sum needs more than 64 bits.
  constexpr std::uint64_t kEnd = 1'000'000'000'000, kPart = 20'000'000'000, kCarry = 10'000'000'000'000'000'000u;
  std::uint64_t high = 0, low = 0;
  for (std::uint64_t i = kPart; i <= kEnd; i += kPart) {
    output_textf("%llu\n", (unsigned long long)i);
    // The part holds the numbers i - kPart + 1 to i; kPart is even.
    for (std::uint64_t half : {i - kPart + 1, i}) {
      // First and last number of the part are each multiplied by half its length. A product
      // reaches 10^22, too much for 64 bits, hence the wider type.
      const unsigned __int128 sum = (unsigned __int128)half * (kPart / 2) + low;
      high += std::uint64_t(sum / kCarry);
      low = std::uint64_t(sum % kCarry);
    }
  }
  // The low half is padded to 19 digits, or its leading zeros would be lost: 50000 and
  // 500000000000 print as 500000000000500000000000.
  output_textf("sum is %llu%019llu\n", (unsigned long long)high, (unsigned long long)low);
}

void angle_table() {
  for (int a = 0; a <= 180; a += 10) {
    const double c = std::cos(a * kDegree);
    // The second column should give back the angle; the third is the angle whose cosine lies
    // halfway between c and 1, such as 60 for 90.
    std::printf("%d  %f %f\n", a, std::acos(c) / kDegree, std::acos((1 + c) / 2) / kDegree);
  }
  std::fflush(stdout);
}

std::string group_thousands(double number) {
  std::string text = text_printf("%.0f", number);
  // Works from the end, so that inserted commas don't shift the places still to come: 1234567 gets
  // them at 4 and then at 1. Stopping at 0 keeps a comma off the front.
  for (int i = int(text.size()) - 3; i > 0; i -= 3) text.insert(i, ",");
  return text;
}

void format_test() {
  for (double v = 1.08; v < 1.4e9; v *= 1.4) std::printf("%f  %s\n", v, group_thousands(v).c_str());
  std::fflush(stdout);
}

void mdspan_test() {
  for (int i = 0; i < 2; ++i) {
    std::printf("slice @ i = %d\n", i);
    // Slice 1 ends with 1004 and 1005.
    for (int j = 0; j < 3; ++j) std::printf("%d %d \n", 1000 * i + 2 * j, 1000 * i + 2 * j + 1);
  }
  std::fflush(stdout);
}

void waste_test(const CommandWords& line) {
  static constexpr OptionWord<> kOptions[] = {
      {"reset", restart_waste},
      {"clear", [](const CommandWords&) { waste.total = 0; }},
      {"nbills", [](const CommandWords& words) { waste.bills = words.integer(2); }},
      {"value", [](const CommandWords& words) { waste.value = words.integer(2); }}};
  // An option does its own work and ends the call; only a call without a known one spends here.
  if (run_option(kOptions, line)) return;
  // The coming spending is the first to show amounts, so the texts are switched on just before it.
  if (waste.stage == 2) execute_command("txt on");
  spend();
}

double dms_to_decimal(double whole, double minutes, double seconds) {
  // The sign belongs to the whole angle, so minutes and seconds are added to the magnitude: -16,
  // 30, 0 gives -16.5. Even -0 keeps its sign, and -0, 30, 0 gives -0.5.
  return std::copysign(std::abs(whole) + minutes / 60 + seconds / 3600, whole);
}

void tetra_test() {
  const File file = open_found_file("loc");
  if (!file) return;
  Vector3 planet[3];
  const char* names[] = {"Mercury:", "Venus:", "Mars:"};
  for (int i = 0; i < 3; ++i) {
    std::printf("%s\n", names[i]);
    const auto place = read_planet(file.get());
    if (!place) {
      std::fflush(stdout);
      return report_message("!the file `loc' needs 21 numbers");
    }
    planet[i] = *place;
  }
  // A sixth of the triple product is the volume of the tetrahedron with the three planets and the
  // origin as corners.
  std::printf("%f cubic AU\n", std::abs(vec_dot(planet[0], vec_cross(planet[1], planet[2]))) / 6);
  std::fflush(stdout);
}

void print_directory(const std::string& folder) {
  DIR* const entries = ::opendir(folder.c_str());
  if (!entries) {
    std::fprintf(stderr, "no directory `%s'\nopendir: %s\n", folder.c_str(), std::strerror(errno));
    return;
  }
  std::printf("Directory stream is now open\n");
  int count = 0;
  // The count includes the entries `.` and `..` where the system lists them, and subfolders as
  // well.
  for (; const dirent* entry = ::readdir(entries); ++count) std::printf(" %s", entry->d_name);
  std::printf("\n\nreaddir() found a total of %i files\n", count);
  if (::closedir(entries) == 0)
    std::printf("\nDirectory stream is now closed\n");
  else
    std::printf("closedir: %s\n", std::strerror(errno));
  std::fflush(stdout);
}

}  // namespace vortikal
