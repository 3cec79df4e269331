/*
 * Cuts a file held in memory into knots, one for each call. The constructor recognises the format
 * from the beginning of the text, and `next` calls that format's reader through a member pointer.
 * The readers share the position in `in_`, so each call goes on where the last one stopped. A
 * reader that has no knot to give returns through `end`, `end_silently` or `damaged`; once these
 * have set `ended_`, later calls give nothing. Some errors leave it unset, and the next call then
 * tries what follows the bad part.
 */
#include "knotio/collections/sequence_file.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <iterator>
#include <utility>

#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"
#include "knotio/files/cube_record.h"
#include "knotio/files/object_file.h"
#include "knotio/files/read_sections.h"
#include "lattice/engine/directions.h"

namespace vortikal {

// Counts numbers, not vertices, on one line of the text lattice format: 60000 of them are 20000
// vertices.
int sequence_value_limit = 60000;

namespace {

constexpr int kMostBeadsOfPath = 55;
// The first ends the steps of one knot. The second ends the whole file, and is looked for only
// where the first coordinate of a knot would stand.
constexpr int kWexaKnotEnd = -111, kWexaEnd = -999;

/// The steps of the Wexa codes 1 to 6.
constexpr Direction kWexaSteps[] = {kEast, kWest, kNorth, kSouth, kUp, kDown};

template <class Number>
bool parse(std::string_view word, Number& number) {
  // `from_chars` takes no plus sign, so it is removed first. The whole word has to be a number:
  // `+5` gives 5, but `5x` fails, and so does a number too large for the type.
  if (word.starts_with('+')) word.remove_prefix(1);
  const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), number);
  return error == std::errc() && end == word.data() + word.size();
}
/// However few the points are.
Knot closed_component(std::vector<Vector3> points) {
  Knot knot;
  knot.filaments.emplace_back(std::move(points)).closed = true;
  return knot;
}

}  // namespace

struct SequenceFile::Format {
  std::string_view name;
  bool on_lattice;
  std::optional<Knot> (SequenceFile::*read)();
};
// `find_format` picks these by index, so the order here must match it.
const SequenceFile::Format SequenceFile::kFormats[] = {
    {"binary cubic lattice sequence", true, &SequenceFile::sequence_read_cube},
    {"Vortikal native file sequence", false, &SequenceFile::sequence_read_native},
    {"Wexa", true, &SequenceFile::sequence_read_wexa},
    {"3D sequence", false, &SequenceFile::sequence_read_3d},
    {"short path sequence", false, &SequenceFile::sequence_read_short_path},
    {"text cubic lattice sequence", true, &SequenceFile::sequence_read_lattice_text},
};

const SequenceFile::Format* SequenceFile::find_format() const {
  const std::string_view text = content_;
  if (text.starts_with("CUBE")) return &kFormats[0];
  if (text.starts_with(kKnotFileMagic)) return &kFormats[1];
  if (text.starts_with("Wexa")) return &kFormats[2];
  // A short first line may hold no more than a count.
  const std::string_view beginning = text.substr(0, text.find('\n', std::min<std::size_t>(text.size(), 12)));
  if (beginning.find('.') != text.npos) return &kFormats[3];
  return beginning.find(':') != text.npos ? &kFormats[4] : &kFormats[5];
}

// Members are initialised in the order of their declaration: `content_` has to be declared before
// `in_` and `format_`, which both read it.
SequenceFile::SequenceFile(std::string content) : content_(std::move(content)), in_(content_), format_(find_format()) {
  // The line with the format's name holds no numbers and would be taken for bad input.
  if (format_->read == &SequenceFile::sequence_read_wexa) line();
}
std::string_view SequenceFile::format() const {
  return format_->name;
}
bool SequenceFile::on_lattice() const {
  return format_->on_lattice;
}
bool SequenceFile::holds_short_paths() const {
  return format_->read == &SequenceFile::sequence_read_short_path;
}
std::optional<Knot> SequenceFile::next() {
  return ended_ ? std::nullopt : (this->*format_->read)();
}

std::optional<Knot> SequenceFile::next_pair() {
  const std::optional<Knot> first = next();
  // When the second knot is missing, the first is dropped too, though it has been read. Otherwise
  // the filaments of the second stand in front and those of the first behind them.
  std::optional<Knot> both = first ? next() : std::nullopt;
  if (both) both->appendCopiesOf(*first);
  return both;
}

// Returning `nullopt_t` lets readers of knots, numbers and file pieces all write `return end()`,
// whatever their optional holds.
std::nullopt_t SequenceFile::end_silently() {
  ended_ = true;
  return std::nullopt;
}
std::nullopt_t SequenceFile::end() {
  output_text("end of sequence reached\n");
  return end_silently();
}
std::nullopt_t SequenceFile::damaged(const std::string& message, bool ends) {
  // An end once reached is not taken back by a later error that would allow reading on.
  ended_ = ended_ || ends;
  report_message(message);
  return std::nullopt;
}

std::string_view SequenceFile::line() {
  const std::string_view rest = std::string_view(content_).substr(in_.position());
  const std::string_view text = in_.take(std::min(rest.find('\n'), rest.size()));
  // The line end is consumed but not returned. A last line without one is whole as well; a
  // carriage return stays in the text for the caller to remove.
  if (in_.left()) in_.take(1);
  return text;
}
std::string_view SequenceFile::word() {
  constexpr std::string_view kBlanks = " \t\r\n\f\v";
  const std::string_view rest = std::string_view(content_).substr(in_.position());
  // At the end of the file both searches find nothing and are cut to what is left, so the word
  // comes out empty, which callers take as the end.
  const std::size_t start = std::min(rest.find_first_not_of(kBlanks), rest.size());
  const std::size_t size = std::min(rest.substr(start).find_first_of(kBlanks), rest.size() - start);
  in_.take(start + size);
  return rest.substr(start, size);
}
std::optional<int> SequenceFile::whole_number() {
  const std::string_view text = word();
  int number;
  if (parse(text, number)) return number;
  return text.empty() ? end() : damaged("!bad input seen!");
}

std::optional<Knot> SequenceFile::sequence_read_cube() {
  // Up to three bytes left over count as the end, not as damage.
  if (in_.left() < 4) return end();
  if (std::string tag(in_.take(4)); tag != "CUBE") {
    std::ranges::replace_if(
        tag, [](char c) { return c < ' '; }, '?');
    return damaged("!bad tag >" + tag + "<");
  }
  // The number behind the tag is passed over unused, to bring the reader to the polygon.
  in_.read_unsigned_be();
  std::optional<std::vector<Vector3>> polygon = cube_read(in_);
  if (!polygon) return end_silently();
  // Neighbours on the lattice are 1 apart: ends at (0,0,0) and (0,1,0) make a closed knot, ends at
  // (0,0,0) and (2,0,0) an open arc. This has to be worked out before the points are moved away.
  const bool closed = polygon->empty() || vec_dist(polygon->front(), polygon->back()) <= 1;
  Knot knot = closed_component(std::move(*polygon));
  knot.filaments[0].closed = closed;  // `clk write' writes open arcs too
  return knot;
}

bool SequenceFile::holds_knot_files() const {
  return format_->read == &SequenceFile::sequence_read_native;
}
std::optional<std::string_view> SequenceFile::next_knot_file() {
  if (ended_) return {};
  // Whatever stands between two files is skipped up to the first letter of the file mark; from
  // there the whole mark must match.
  const std::size_t start = content_.find(kKnotFileMagic[0], in_.position());
  if (start == content_.npos) return end();
  if (content_.compare(start, kKnotFileMagic.size(), kKnotFileMagic) != 0) return bad_knot_file();
  in_.take(start - in_.position());
  // Reads the sections into a target that is not used, only to learn where the file ends.
  if (SectionTarget none; !read_sections(in_, none)) return bad_knot_file();
  // A view into `content_`, good only as long as this object lives.
  return std::string_view(content_).substr(start, in_.position() - start);
}
std::nullopt_t SequenceFile::bad_knot_file() {
  return damaged("!some bad data seen!");
}

std::optional<Knot> SequenceFile::sequence_read_native() {
  const std::optional<std::string_view> file = next_knot_file();
  if (!file) return {};
  ByteReader in(*file);
  Knot knot;
  if (!knot_read_binary(in, knot)) return bad_knot_file();
  return knot;
}

std::optional<Knot> SequenceFile::sequence_read_3d() {
  const std::string_view first = word();
  if (first.empty()) return end();
  int n;
  if (!parse(first, n)) return damaged("!can't find next knot");
  // Every coordinate takes a digit and a blank.
  if (n < 3 || std::size_t(n) > in_.left() / 6 + 1)
    return damaged(text_printf("!Unacceptable value of %d for number of vertices", n));
  std::vector<Vector3> points(std::size_t(n), kOrigin);
  for (Vector3& p : points)
    for (int axis = 0; axis < 3; ++axis)
      if (!parse(word(), p[axis]) || !std::isfinite(p[axis])) return damaged("!error reading coordinates", false);
  return closed_component(std::move(points));
}

std::optional<Knot> SequenceFile::sequence_read_wexa() {
  std::vector<Vector3> points(1);
  for (int axis = 0; axis < 3; ++axis) {
    const std::optional<int> number = whole_number();
    if (!number) return {};
    if (axis == 0 && *number == kWexaEnd) return end();
    points[0][axis] = *number;
  }
  for (;;) {
    const std::optional<int> code = whole_number();
    if (!code) return {};
    if (*code == kWexaKnotEnd) break;
    // Only codes above 6 are refused. Those of 0 and below, other than the end mark, add no step.
    if (*code > std::ssize(kWexaSteps))
      return damaged(text_printf("!absurd value of %d found for increment", *code), false);
    // One point more than the limit may come together here, because the last one is dropped below.
    if (std::ssize(points) > kMostBeads) return damaged("!too many vertices", false);
    if (*code > 0) points.push_back(points.back() + vec_from_ivec(kUnit[kWexaSteps[*code - 1]]));
  }
  // The codes 1 3 2 4 go east, north, west and south: five points, the fifth on the first again,
  // so four remain.
  if (points.size() > 1) points.pop_back();  // the last step leads back to the start
  return closed_component(std::move(points));
}

std::optional<Knot> SequenceFile::sequence_read_short_path() {
  if (!in_.left()) return end_silently();
  const std::vector<std::string> arms = string_split(string_trim(line(), "\r"), ":", false);
  if (arms.size() != 4) return damaged(text_printf("!a path has 4 arms, not %d", int(arms.size())));
  Knot knot;
  for (int k = 0; k < 4; ++k) {
    // Arms 0 and 1 make the first strand, from (0,0,0), and arms 2 and 3 the second, from (1,0,0).
    // An even arm begins a new filament with the starting point; the odd one goes on in it.
    if (k % 2 == 0) knot.filaments.emplace_back(std::vector<Vector3>{{k / 2., 0, 0}});
    // Taken anew for each arm, after the filament was added, since adding one may move the others.
    std::vector<Vector3>& points = knot.filaments.back().points;
    Vector3 place{k / 2 * 1., 0, 0};
    for (const char letter : arms[k]) {
      // The place of a letter in the list of letters is also the index of its unit vector.
      const std::size_t step = kDirectionLetters.find(letter);
      if (step == kDirectionLetters.npos) return damaged(text_printf("!impossible direction `%d' found", letter));
      points.push_back(place += vec_from_ivec(kUnit[step]));
    }
    // The even arm was walked outwards from the start. Turned round it ends there, so the odd arm
    // continues from its last point: arms of 2 and 1 letters give 4 beads in a row.
    if (k % 2 == 0) std::reverse(points.begin(), points.end());
  }
  if (knot.numVertices() > kMostBeadsOfPath)
    return damaged(text_printf("!YIKES! A path of %d beads is too long", knot.numVertices()));
  return knot;
}

std::optional<Knot> SequenceFile::sequence_read_lattice_text() {
  std::vector<std::string> words;
  // Empty lines between knots are passed over. The line is consumed before it is checked, so after
  // an error the next call begins with the following line.
  while (words.empty()) {
    if (!in_.left()) return end();
    words = string_split(line(), " \t\r");
  }
  const int count = int(words.size()), n = count / 3;
  if (count > sequence_value_limit) return damaged("!Too many vertices on input line!", false);
  std::vector<double> values;
  for (const std::string& word : words) {
    int value;
    if (!parse(std::string_view(word), value)) return damaged("!bad input seen!", false);
    values.push_back(value);
  }
  if (count % 3 == 2) return damaged(text_printf("!ridiculous number (%d) of values on input line!", count), false);
  // A line may begin with its number of vertices. Of 13 values the first must be 4 and the points
  // start behind it; 12 values are 4 points without a count. A remainder of 2 fits neither.
  if (count % 3 == 1 && values[0] != n) return damaged(text_printf("!unexpected number (%d) of vertices!", n), false);
  if (n < 2) return damaged(text_printf("!worrisome value (%d) for number of vertices!", n), false);
  if (n > kMostBeads) return damaged(text_printf("!excessive number (%d) of vertices!", n), false);
  std::vector<Vector3> points;
  for (int i = count % 3; i < count; i += 3) points.push_back({values[i], values[i + 1], values[i + 2]});
  return closed_component(std::move(points));
}

}  // namespace vortikal
