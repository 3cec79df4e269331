/*
 * Turns the curves of an OBJ file into entries of `splines`. A load empties the shared `reader`,
 * then goes through the file: vertex, type, degree, knot and control lines fill `reader`, and an
 * "end" line checks what was gathered and hands it to bspline_create(). The data stays in `reader`
 * afterwards, where the listing options print it and the two adding options put more in. The first
 * fault stops the file, but curves already made stay.
 */
#include "scenery/shows/bspline_reader.h"

#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <optional>
#include <string>
#include <vector>

#include "core/files.h"
#include "core/output.h"
#include "core/strings.h"
#include "scenery/shows/bsplines.h"

namespace vortikal {

namespace {

int maximum = 300;

/// What has been read of the present curve. Vertices are numbered from 1 through the whole file; 0 is the origin.
struct SplineObjReader {
  std::vector<Vector3> vertices{kOrigin};
  std::vector<double> range;  ///< t from and to, the first two numbers of a curve
  std::vector<int> indices;
  std::vector<double> knots;
  int degree = 0;
  // Each flag is set by its own kind of line and asked for at "end". new_vertex is cleared with
  // the others, so each curve must bring at least one vertex of its own.
  bool new_vertex = false, type = false, parm = false, curv = false;
  bool finished = false;  ///< the next line of data begins a new curve

  // Clearing waits for the first data of the next curve, so that the finished one can still be
  // listed. The vertices are kept because later curves go on counting from the beginning of the
  // file.
  void begin_curve() {
    if (!finished) return;
    std::vector<Vector3> kept = std::move(vertices);
    *this = {};
    vertices = std::move(kept);
  }
  bool add_knot(double value);
  bool add_control(double value);
};
SplineObjReader reader;

bool SplineObjReader::add_knot(double value) {
  if (int(knots.size()) > maximum)
    return report_failure(text_printf("!maximum number of bspline knots (%d) exceeded", maximum));
  knots.push_back(value);
  return true;
}

// The first two numbers are the range of t and the others vertex numbers: "curv 0 1 1 2 3 4" gives
// t from 0 to 1 and the vertices 1 to 4. The split depends on what is already held, so the numbers
// may come in several lines.
bool SplineObjReader::add_control(double value) {
  if (range.size() < 2) {
    range.push_back(value);
    return true;
  }
  if (int(indices.size()) > maximum)
    return report_failure(text_printf("!maximum number of control points (%d) exceeded", maximum));
  // A number too big for an int becomes -1, which finish_curve() refuses as out of range;
  // converting it would be undefined. Fractions are cut off, so 3.7 means vertex 3.
  indices.push_back(std::abs(value) < 1e9 ? int(value) : -1);
  return true;
}

/// The numbers of a line; nothing when one of its words isn't a number.
std::optional<std::vector<double>> numbers_of(const std::string& text) {
  std::vector<double> numbers;
  for (const std::string& word : string_split(text, " \t\r")) {
    char* end = nullptr;
    numbers.push_back(std::strtod(word.c_str(), &end));
    // A word must be a number up to its end, so "2x" fails; "inf", "nan" and an overflow such as
    // "1e999" are refused as well.
    if (*end != '\0' || !std::isfinite(numbers.back())) return {};
  }
  return numbers;
}

/// Reads one file line by line. Each reading function is false when the rest of the file is not to be read.
class ObjFile {
 public:
  ObjFile(std::string name, std::string curve_name, const std::string& text)
      : name_(std::move(name)), curve_name_(std::move(curve_name)), lines_(string_split(text, "\n", false)) {}
  void read();

 private:
  bool read_line();
  bool read_vertex(const std::string& line);
  bool read_degree(const std::string& line);
  bool read_numbers(std::string line, bool (SplineObjReader::*add)(double));
  bool finish_curve();
  bool tell_missing() const { return report_failure(text_printf("something missing from file `%s'", name_.c_str())); }

  std::string name_, curve_name_;
  std::vector<std::string> lines_;
  std::size_t at_ = 0;  ///< the present line
};

bool ObjFile::read_vertex(const std::string& line) {
  // The origin at index 0 counts in the size, so a maximum of 300 lets in 300 vertices.
  if (int(reader.vertices.size()) > maximum)
    return report_failure(text_printf("!maximum number of vertices (%d) exceeded", maximum));
  Vector3 v;
  // One infinite or undefined coordinate spoils the sum, so a single test does for all three. A
  // fourth number on the line is not read.
  if (std::sscanf(line.c_str(), "v %lf %lf %lf", &v.x, &v.y, &v.z) != 3 || !std::isfinite(v.x + v.y + v.z))
    return report_failure(text_printf("bad vertex data on line %zu", at_ + 1));
  reader.vertices.push_back(v);
  return reader.new_vertex = true;
}

bool ObjFile::read_degree(const std::string& line) {
  int degree = 0;
  if (std::sscanf(line.c_str(), "deg %d", &degree) != 1)
    return report_failure(text_printf("bad data on line %zu", at_ + 1));
  if (degree < 1 || degree > kMostSplineDegree)
    return report_failure(text_printf("can't handle degree %d curves", degree));
  reader.degree = degree;
  return true;
}

/// A backslash at the end of a line continues it on the next one.
bool ObjFile::read_numbers(std::string line, bool (SplineObjReader::*add)(double)) {
  for (;;) {
    const std::size_t backslash = line.find('\\');
    const auto numbers = numbers_of(line.substr(0, backslash));
    if (!numbers) return report_failure(text_printf("bad data on line %zu", at_ + 1));
    for (const double number : *numbers)
      if (!(reader.*add)(number)) return false;
    if (backslash == std::string::npos || at_ + 1 == lines_.size()) return true;
    // at_ moves along with the continuation, so that read() goes on behind it and a message names
    // the line that holds the fault.
    line = lines_[++at_];
  }
}

bool ObjFile::finish_curve() {
  reader.begin_curve();
  const SplineObjReader& r = reader;
  if (!r.new_vertex || !r.type || !r.degree || !r.parm || !r.curv) return tell_missing();
  // K and q are last indices, not counts: a cubic with 4 control points and 8 knots has K = 3 and
  // q = 7, and 7 - 3 - 1 = 3.
  const int K = int(r.indices.size()) - 1, q = int(r.knots.size()) - 1;
  if (K != q - r.degree - 1) return report_failure("!K != q - n - 1");
  if (K < 3) return report_failure(text_printf("!too few control points (%d)", K + 1));
  BSpline spline;
  spline.name = curve_name_;
  spline.degree = r.degree;
  spline.knots = r.knots;
  spline.t_min = r.range[0];
  spline.t_max = r.range[1];
  for (const int index : r.indices) {
    if (index < 0 || index >= int(r.vertices.size()))
      return report_failure(text_printf("vertex index (%d) out of range", index));
    spline.points.push_back(r.vertices[index]);
  }
  if (!bspline_create(std::move(spline))) return false;
  output_textf("bspline read from `%s' (n = %d, K = %d, q = %d)\n", name_.c_str(), r.degree, K, q);
  return reader.finished = true;
}

bool ObjFile::read_line() {
  const std::string line = lines_[at_];
  if (line.starts_with("end")) return finish_curve();
  const bool data = line.starts_with("v ") || line.starts_with("cstype ") || line.starts_with("deg ") ||
                    line.starts_with("parm u ") || line.starts_with("curv ");
  if (!data) return true;
  reader.begin_curve();
  if (line[0] == 'v') return read_vertex(line);
  if (line[0] == 'd') return read_degree(line);
  if (line[0] == 'p') return reader.parm = read_numbers(line.substr(7), &SplineObjReader::add_knot);
  if (line[1] == 'u') return reader.curv = read_numbers(line.substr(5), &SplineObjReader::add_control);
  // A rational curve, "cstype rat bspline", begins with another word and so ends the reading here.
  reader.type = string_trim(line.substr(7)).starts_with("bspline");
  if (!reader.type) report_message("unknown curve type, must be bspline");
  return reader.type;
}

void ObjFile::read() {
  const std::size_t first = splines.size();
  while (at_ < lines_.size() && read_line()) ++at_;
  const bool unfinished = splines.size() == first || reader.curv || reader.parm;
  // A fault leaves at_ before the end and has had its message. At the end, vertices alone after
  // the last curve are no fault, but knots or control points without their "end" are, and so is a
  // file that gave no curve.
  if (at_ == lines_.size() && !reader.finished && unfinished) tell_missing();
  if (curve_name_.empty() || splines.size() < first + 2) return;
  for (std::size_t i = first; i < splines.size(); ++i)
    splines[i].name = curve_name_ + "-" + std::to_string(i - first + 1);
}

}  // namespace

void spline_read_obj(const CommandWords& line) {
  if (line.count() < 2)
    return output_text(
        "usage: spline load BSPLINE-OBJ-FILE\n"
        "       spline load BSPLINE-OBJ-FILE NAME\n");
  const std::string file = add_extension(".obj", line.word(2));
  const auto text = read_whole_file(find_file_or_complain(file));
  if (!text) return;
  std::string name;
  if (line.count() == 2) name = file.substr(0, file.size() - 4);
  if (line.count() == 3) name = line.word(3);
  // Emptied only now, so that a file which can't be read leaves the earlier data to be listed.
  reader = {};
  ObjFile(file, name, *text).read();
}

void set_spline_maximum(const CommandWords& line) {
  if (line.count() >= 2) {
    const int n = line.integer(2);
    if (n < 10 || n > 100000) return report_messagef("!absurd value of %d for maximum size", n);
    maximum = n;
  }
  output_textf("maximum size of vertices, control points or knots set to %d\n", maximum);
}

void spline_obj_add_parm(const CommandWords& line) {
  reader.begin_curve();
  for (int i = 2; i <= line.count(); ++i)
    if (!line.word(i).starts_with('\\') && !reader.add_knot(line.real(i))) return;
}

void spline_obj_add_curv(const CommandWords& line) {
  reader.begin_curve();
  for (int i = 2; i <= line.count(); ++i)
    if (!line.word(i).starts_with('\\') && !reader.add_control(line.real(i))) return;
}

// Number 0 is the origin that stands there from the start, so the numbers printed are those which
// "curv" lines use.
void spline_list_obj_vertices(const CommandWords&) {
  for (std::size_t i = 0; i < reader.vertices.size(); ++i) {
    const Vector3& v = reader.vertices[i];
    output_textf("v [%zu] = (%f, %f, %f)\n", i, v.x, v.y, v.z);
  }
}

void spline_list_obj_indices(const CommandWords&) {
  for (std::size_t i = 0; i < reader.indices.size(); ++i) output_textf("curv [%zu] = %d\n", i, reader.indices[i]);
}

void spline_list_obj_parms(const CommandWords&) {
  for (std::size_t i = 0; i < reader.knots.size(); ++i) output_textf("parm [%zu] = %f\n", i, reader.knots[i]);
}

}  // namespace vortikal
