/*
 * Builds the link as one string, either in a layout chosen by number or as the direction letters
 * of a lattice knot. A table leads from the number to a function that reads the global link and
 * prints its beads, partly with the coordinate format the user has set and partly with a fixed
 * one. printed_coordinate repeats that printing for a single value, so that callers can learn what
 * rounding does. The letters come from steps rounded to whole numbers, and steps_keep_places has
 * to approve the link before they are built.
 */
#include "knotio/files/text_formats.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "core/link.h"
#include "core/output.h"
#include "core/parallel.h"
#include "core/strings.h"
#include "lattice/engine/directions.h"
#include "render/appearance/component_colours.h"

namespace vortikal {

namespace {

// printed_coordinate compares with this text to decide that nothing is lost, so a format that
// prints alike but is spelled otherwise goes the long way through printing and reading.
constexpr char kUsualFormat[] = "%.15g";
std::string coordinate_output_format = kUsualFormat;

/// The format of a bead's line: the pattern has a %s for each coordinate.
std::string bead_format(const std::string& pattern) {
  // "%s %s %s" becomes "%.15g %.15g %.15g". The result is a printf format for three doubles, which
  // holds because set_coordinate_format accepts only one floating-point conversion.
  return string_replace_all(pattern, "%s", coordinate_output_format);
}
/// Printing numbers takes longer than writing them to the disk, so all cores share it.
void write_beads(std::string& out, const std::string& format, const ComponentRecord& c) {
  constexpr int kPiece = 4096;
  // Rounded up: 4096 beads make one piece and 4097 make two.
  std::vector<std::string> pieces(std::size_t((c.beads() + kPiece - 1) / kPiece));
  // Each piece is written to a string of its own, so the threads need no lock, and joining them
  // afterwards keeps the order of the beads whichever thread ends first.
  parallel_for(int(pieces.size()), [&](int piece) {
    const int first = c.first + piece * kPiece;
    for (int b = first; b <= std::min(first + kPiece - 1, c.last); ++b) {
      const Vector3& p = link.position[b];
      pieces[piece] += text_printf(format.c_str(), p.x, p.y, p.z);
    }
  });
  for (const std::string& piece : pieces) out += piece;
}
/// Every component, with this text between them.
std::string all_beads(const std::string& format, std::string_view between = "") {
  std::string out;
  for (int k = 0; k < link.component_count; ++k) {
    if (k) out += between;
    write_beads(out, format, link.component[k]);
  }
  return out;
}

std::string with_headers() {
  std::string out;
  const std::string format = bead_format("%s %s %s\n");
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    out += text_printf("Component %d of %d %s\n", k, link.component_count, c.closed ? "closed" : "open");
    write_beads(out, format, c);
  }
  return out;
}

// A minus before the bead count marks a closed component: -5 is a ring of 5 beads, and
// read_vect_file takes it that way. Each component has exactly one colour, so the total of colours
// is n and the second row is all ones.
std::string vect() {
  const int n = link.component_count;
  std::string sizes, colour_counts, colours;
  for (int k = 0; k < n; ++k) {
    const ComponentRecord& c = link.component[k];
    const char* blank = k ? " " : "";
    sizes += text_printf("%s%s%d", blank, c.closed ? "-" : "", c.beads());
    colour_counts += std::string(blank) + "1";
    const Colour colour = component_colour(k);
    colours += text_printf("%f %f %f 1\n", colour.red, colour.green, colour.blue);
  }
  return text_printf("VECT\n%d %d %d\n", n, link.bead_count, n) + sizes + "\n" + colour_counts + "\n" +
         all_beads(bead_format("%s %s %s\n")) + colours;
}

// Beads are counted from 0 through the whole link, so the index in position serves as their
// number. The name stands in a comment line, which a line end within it would break.
std::string entity_object() {
  std::string out = "# " + (link.name.empty() ? "a knot" : newlines_to_blanks(link.name)) + "\n" +
                    std::to_string(link.bead_count) + "\n" + all_beads(bead_format("%s %s %s\n"));
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    out += c.closed ? "l" : "s";
    for (int b = c.first; b <= c.last; ++b) out += " " + std::to_string(b);
    out += "\n";
  }
  return out;
}

/// 0 moves a pen to a point, 1 draws to it.
std::string write_trace_text() {
  std::string out;
  int points = link.bead_count;
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    // A closed component is drawn back to its first bead and takes one more line: a ring of 4
    // beads has 5. The flag counts as 0 or 1 here and in the bound of the loop below, and both
    // must agree or the count on the first line is wrong.
    points += c.closed;
    for (int b = c.first; b <= c.last + c.closed; ++b) {
      const Vector3& p = link.position[b > c.last ? c.first : b];
      out += text_printf("%d %f %f %f\n", b > c.first, p.x, p.y, p.z);
    }
  }
  return std::to_string(points) + "\n" + out;
}

// The number of the component is put into the format itself, which works because its digits can't
// form a conversion.
std::string write_basepair_text() {
  std::string out;
  for (int k = 0; k < link.component_count; ++k)
    write_beads(out, "a " + std::to_string(k) + " %f %f %f\n", link.component[k]);
  return out;
}

// Nothing in this layout shows where a component ends, nor in the next one, so the table allows
// both for a single component only.
std::string ming() {
  return "{" + std::to_string(link.bead_count) + "}\n" + all_beads(bead_format("%s,\t %s,\t %s\n"));
}
std::string one_line() {
  return std::to_string(link.bead_count) + "  " + all_beads(bead_format("%s %s %s  ")) + "\n";
}
std::string plain() {
  return all_beads(bead_format("%s %s %s\n"), "\n");
}
std::string whole_numbers() {
  return all_beads("%.0f %.0f %.0f\n", "\n");
}
std::string table_rows() {
  return all_beads("%.0f & %.0f & %.0f\\\\\n", "\n");
}
std::string web_page() {
  return "<html><head></head><body><pre>\n" + all_beads("%f %f %f\n", "\n") + "</pre></body></html>\n";
}
std::string hull_points() {
  return "3\n" + std::to_string(link.bead_count) + "\n" + all_beads(bead_format("%s %s %s\n"));
}

// The conversion has to be the one that the content function prints with, because
// printed_coordinate rounds by it. Where it is null, the function must go through bead_format.
constexpr struct TextFormat {
  int number;
  std::string (*content)();
  bool one_component = false;
  bool separated = false;            ///< only empty lines tell its components apart
  const char* conversion = nullptr;  ///< of its numbers, where that isn't the user's
} kFormats[] = {{3, plain, false, true},
                {5, ming, true},
                {6, whole_numbers, false, true, "%.0f"},
                {10, write_trace_text, false, false, "%f"},
                {12, web_page, false, false, "%f"},
                {13, table_rows, false, false, "%.0f"},
                {15, whole_numbers, false, true, "%.0f"},
                {16, with_headers},
                {17, one_line, true},
                {19, vect},
                {20, entity_object},
                {22, write_basepair_text, false, false, "%f"},
                {100, hull_points}};

const TextFormat* find_format(int number) {
  for (const TextFormat& format : kFormats)
    if (format.number == number) return &format;
  return nullptr;
}

IntVector3 lattice_step(const Vector3& from, const Vector3& to) {
  return ivec_from_vec(to - from);
}
/// Seen from the first bead of the link.
IntVector3 lattice_place(int bead) {
  // Measuring from a bead instead of from the origin lets a lattice link pass that is shifted by a
  // fraction.
  return lattice_step(link.position[0], link.position[bead]);
}
constexpr char kUnsuitable[] = "!knot not suitable for this output format\nconsider doing a `translate to lattice'";
// A jump takes one letter for each unit, so this bounds the length of the text as well.
constexpr int kLongestJump = 1'000'000;

/// The length of the steps. A single knot may have another one than the lattice, while several would come to lie
/// wrongly.
double usual_step() {
  // Averages each step's projection on its rounded self. For a step of 1.02 along x that rounds to
  // one unit, this is 1.02 * 1. Steps that round to zero have no direction and are left out; if no
  // others exist, the length is 1.
  if (link.component_count != 1) return 1;
  double sum = 0, count = 0;
  for_each_cylinder([&](int bead, int) {
    const Vector3 &from = link.position[bead], &to = link.position[link.next[bead]];
    const Vector3 step = vec_from_ivec(lattice_step(from, to));
    if (step == kOrigin) return;
    sum += vec_dot(to - from, step);
    ++count;
  });
  return count > 0 ? sum / count : 1;
}

/// A way along the axes, in small letters.
std::string jump_letters(const IntVector3& way) {
  const auto along = [](int n, char forth, char back) {
    return std::string(std::size_t(std::abs(n)), n > 0 ? forth : back);
  };
  // The way (2, -1, 0) gives "ees".
  return along(way.x, 'e', 'w') + along(way.y, 'n', 's') + along(way.z, 'u', 'd');
}

}  // namespace

bool is_text_format(int format) {
  return find_format(format);
}
double printed_coordinate(int format, double x) {
  // The number must be one that is_text_format accepts, since the result of the search is used
  // unchecked; the same holds for write_text_formats.
  const char* own = find_format(format)->conversion;
  if (!own && coordinate_output_format == kUsualFormat) return x;
  // Printing and reading back gives just what a reader gets: with "%.2f" 0.3333 turns into 0.33.
  // If the text doesn't begin with a number, x is returned unchanged.
  const std::string text = text_printf(own ? own : coordinate_output_format.c_str(), x);
  char* end;
  const double printed = std::strtod(text.c_str(), &end);
  return end == text.c_str() ? x : printed;
}
std::optional<std::string> write_text_formats(int format, bool continues) {
  const TextFormat* found = find_format(format);
  if (found->one_component && link.component_count != 1) {
    report_message("!must be a one component knot");
    return {};
  }
  // Components in such a layout are told apart by an empty line, so one more is needed between the
  // old end of the file and the first new component.
  return (continues && found->separated ? "\n" : "") + found->content();
}

// Adds up the rounded steps of each component and compares every bead with the place they lead to,
// so small errors that pile up are found. In a link of two components with steps of 1.4, the first
// bead behind the start is off by 0.4, but the next by 2.8 - 2 = 0.8, which fails.
bool steps_keep_places() {
  constexpr double kAside = 0.501;   // whole components may lie between the sites
  constexpr double kFarthest = 1e9;  // twice as much is still a whole number
  for (int b = 0; b < link.bead_count; ++b)
    if (vec_dist(link.position[b], link.position[0]) > kFarthest) return false;
  // Comes after the test of distances, because it already turns differences between beads into
  // whole numbers.
  const double length = usual_step();
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    const Vector3 start = link.position[0] + vec_from_ivec(lattice_place(c.first));
    IntVector3 way;
    for (int b = c.first; b <= c.last; ++b) {
      const Vector3 aside = vec_abs(link.position[b] - start - length * vec_from_ivec(way));
      if (std::max({aside.x, aside.y, aside.z}) > kAside) return false;
      // An open component has no step behind its last bead, while the last step of a closed one
      // leads back to the first.
      if (b <= last_cylinder(c)) way += lattice_step(link.position[b], link.position[link.next[b]]);
    }
    // The steps of a ring must cancel out, or the letters would describe a curve that doesn't
    // close.
    if (c.closed && way != IntVector3{}) return false;
  }
  return true;
}

// Capital letters are the steps within a component, small ones the jump to the next component. A
// failure anywhere drops the text that has been built so far.
std::optional<std::string> build_newsud_string() {
  if (!steps_keep_places()) {
    report_message(kUnsuitable);
    return std::nullopt;
  }
  std::string out;
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    if (k) {
      const ComponentRecord& before = link.component[k - 1];
      // The letters of a closed component end where they began, so the jump starts at its first
      // bead; behind an open one it starts at the last.
      const IntVector3 way = lattice_place(c.first) - lattice_place(before.closed ? before.first : before.last);
      for (int n : {way.x, way.y, way.z})
        if (n < -kLongestJump || n > kLongestJump) {
          report_message(kUnsuitable);
          return std::nullopt;
        }
      out += jump_letters(way);
    }
    // The jump to this bead has already been added, so the components behind it still come to lie
    // rightly.
    if (last_cylinder(c) < c.first) report_messagef("component #%d is a single bead and has no letters", k);
    for (int b = c.first; b <= last_cylinder(c); ++b) {
      const IntVector3 step = lattice_step(link.position[b], link.position[link.next[b]]);
      // Two neighbours that round to the same place have no direction between them.
      if (step == IntVector3{}) {
        report_message("!found an increment of zero");
        return std::nullopt;
      }
      const Direction direction = direction_of(step);
      if (direction == kNoDirection) {
        report_message(kUnsuitable);
        return std::nullopt;
      }
      out += kDirectionLetters[direction];
    }
  }
  return out;
}

bool set_coordinate_format(const std::string& format) {
  // A format that fails isn't stored, so the one in use stays. The test matters because the text
  // becomes part of the printf formats for beads.
  if (!format_has_one_conversion(format, "feEgG"))
    return report_failure(
        text_printf("!bad coordinate format `%s', it needs one conversion like %%.6f", format.c_str()));
  coordinate_output_format = format;
  return true;
}
const std::string& coordinate_format() {
  return coordinate_output_format;
}

}  // namespace vortikal
