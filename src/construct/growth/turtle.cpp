/*
 * Turns a string of letters into curves: turtle_run feeds them to a TurtleWalk, which keeps
 * position and heading in the caller's Turtle, gathers filaments and closes or discards them in
 * finish. The letters mix two languages, headings with turns and brackets, and fixed lattice
 * steps, which stop working once the walk has turned into space. news_command gets a walk from a
 * file through parse_lattice_walk and hands the drawing to load_turtle_drawing, where a failed run
 * arrives as one without edges.
 */
#include "construct/growth/turtle.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>
#include <vector>

#include "command/command.h"
#include "construct/shaping/construction.h"
#include "construct/shaping/transform.h"
#include "core/files.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "knotio/objects/scene.h"
#include "render/draw/draw_knot.h"

namespace vortikal {

Slot<bool(const std::string&)> walk_by_constructor;

namespace {

bool auto_centring = true;

/// One run of a turtle.
class TurtleWalk {
 public:
  // now_ refers to the caller's state, so a run overwrites what an earlier one left there, and the
  // Turtle must outlive the walk. The turn matrices are made once, since no letter changes delta.
  TurtleWalk(Turtle& turtle, double alpha, double delta) : turtle_(turtle), now_(turtle.state) {
    const double turn = delta * kDegree;
    left_ = mat3_rotate_z(turn), right_ = mat3_rotate_z(-turn);
    down_ = mat3_rotate_y(turn), up_ = mat3_rotate_y(-turn);
    roll_left_ = mat3_rotate_x(turn), roll_right_ = mat3_rotate_x(-turn);
    about_ = mat3_rotate_z(kPi);
    now_ = {delta, alpha, {}, {}, {}};
    renew_heading();
  }

  void obey(char letter);
  Knot finish();

 private:
  // In the plane the heading comes from the angle, which includes alpha. In space it is taken from
  // the orientation alone, and alpha no longer counts.
  void renew_heading() {
    const Matrix3& m = now_.orientation;
    const double angle = now_.angle * kDegree;
    now_.heading = in_space_ ? Vector3{m.m[0], m.m[3], m.m[6]} : Vector3{std::cos(angle), std::sin(angle), 0};
  }
  // Multiplying on the right turns about the turtle's own axes. Once in_space_ is set it stays,
  // even past a ']', because it isn't part of the saved state.
  void turn(const Matrix3& rotation, bool in_space = true) {
    in_space_ |= in_space;
    now_.orientation = now_.orientation * rotation;
    renew_heading();
  }
  // Updates the orientation too, so that a later turn into space builds on the planar turns. With
  // alpha 90 and delta 60 a '+' leaves an angle of 30.
  void turn_flat(double degrees, const Matrix3& rotation) {
    now_.angle += degrees;
    turn(rotation, false);
  }
  // A filament begins with the first drawn step after a move, so moves and brackets alone leave no
  // empty ones: FfF gives two filaments of two points. lifted_ starts true, which makes back()
  // valid.
  void draw(const Vector3& step) {
    if (lifted_) knot_.filaments.emplace_back().addPoint(now_.position);
    lifted_ = false;
    now_.position += step;
    knot_.filaments.back().addPoint(now_.position);
  }
  void move(const Vector3& step) {
    now_.position += step;
    lifted_ = true;
  }
  void obey_lattice_letter(char letter);
  void print_rotations() const;

  Turtle& turtle_;
  TurtleState& now_;
  Matrix3 left_, right_, down_, up_, roll_left_, roll_right_, about_;
  std::vector<TurtleState> stack_;
  Knot knot_;
  bool in_space_ = false, lifted_ = true;
  std::string failure_;
};

void TurtleWalk::print_rotations() const {
  const std::pair<const char*, const Matrix3*> rows[] = {
      {"tl", &left_}, {"pd", &down_}, {"rl", &roll_left_}, {"ta", &about_}, {"mat", &now_.orientation}};
  for (const auto& [name, matrix] : rows) {
    output_textf("%s\n", name);
    mat3_print(*matrix);
  }
}

void TurtleWalk::obey_lattice_letter(char letter) {
  constexpr std::pair<char, Vector3> kSteps[] = {{'N', {0, 1, 0}},  {'E', {1, 0, 0}}, {'S', {0, -1, 0}},
                                                 {'W', {-1, 0, 0}}, {'U', {0, 0, 1}}, {'D', {0, 0, -1}}};
  constexpr Vector3 kDiagonals[] = {{1, 1, 0}, {-1, 1, 0}, {-1, -1, 0}, {1, -1, 0}};
  for (const auto& [name, step] : kSteps) {
    if (letter == name) return draw(step);
    if (letter == name + ('a' - 'A')) return move(step);
  }
  if (letter >= '1' && letter <= '4') return draw(kDiagonals[letter - '1']);
  // An arch above the diagonal in three edges: '5' leads from the origin to (1/3, 1/3, 1), (2/3,
  // 2/3, 1) and (1, 1, 0).
  if (letter >= '5' && letter <= '8')
    for (int z : {1, 0, -1}) draw(kDiagonals[letter - '5'] / 3 + Vector3{0, 0, double(z)});
}

void TurtleWalk::obey(char letter) {
  switch (letter) {
    case 'F':
    case 'G':
      return draw(now_.heading);
    case 'f':
    case 'g':
      return move(now_.heading);
    case '+':
      return turn_flat(-now_.delta, right_);
    case '-':
      return turn_flat(now_.delta, left_);
    case '&':
      return turn(down_);
    case '^':
      return turn(up_);
    case '\\':
    case '<':
      return turn(roll_left_);
    case '/':
    case '>':
      return turn(roll_right_);
    case '|':
      return turn(about_);
    case '\'':
      // The heading stays as it is until the next turn, but lattice letters do nothing from here
      // on.
      in_space_ = true;
      return;
    case '[':
      stack_.push_back(now_);
      lifted_ = true;
      return;
    case ']':
      lifted_ = true;
      if (stack_.empty()) {
        // The walk still goes on to the end of the string; finish then throws the drawing away.
        failure_ = "stack underflow";
        return;
      }
      now_ = stack_.back();
      stack_.pop_back();
      return;
    case ':':
      return print_rotations();
    default:
      if (!in_space_) obey_lattice_letter(letter);
  }
}

Knot TurtleWalk::finish() {
  if (knot_.filaments.size() > std::size_t(turtle_.most_filaments))
    failure_ = text_printf("too many filaments (%d)", knot_.numFilaments());
  if (knot_.numEdges() > turtle_.most_edges) failure_ = text_printf("too many edges (%d)", knot_.numEdges());
  if (!failure_.empty()) {
    knot_.filaments.clear();
    knot_.name = failure_;
  }
  for (Filament& filament : knot_.filaments) filament.closeCoincidentEnds();
  return std::move(knot_);
}

void turtle_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (!match_abbrev(word, "centre") && !match_abbrev(word, "center")) return;
  if (line.count() >= 2) auto_centring = match_abbrev(line.word(2), "toggle") ? !auto_centring : line.integer(2) != 0;
  output_textf("turtle auto-centring is %s\n", auto_centring ? "on" : "off");
}

void news_command(const CommandWords& line) {
  const std::string path = find_file_or_complain(line.word(1));
  if (path.empty()) return;
  ensure_default_draw_style();
  if (walk_by_constructor(path)) return;
  const std::optional<std::string> content = read_whole_file(path);
  if (!content) return;
  const LatticeWalk walk = parse_lattice_walk(*content);
  if (!walk.headline.empty()) output_textf("found `%s'\n", walk.headline.c_str());
  if (walk.start) output_textf("starting location set to %d %d %d\n", walk.start->x, walk.start->y, walk.start->z);
  if (walk.goes_on) output_text("only the first line of letters is read\n");
  Turtle turtle;
  const Knot knot = turtle_run(turtle, walk.letters, 0, 0);
  if (knot.numEdges() && par.verbose >= 2) output_textf("knot configuration is `%s'", knot.describeFilaments().c_str());
  if (!load_turtle_drawing(knot)) return;
  // Has to follow the loading, which may centre the link and so move it away from its start.
  if (walk.start)
    execute_commandf("translate to %d %d %d", walk.start->x, walk.start->y, walk.start->z);
  else if (auto_centring)
    translate_to_lattice();
}

}  // namespace

Knot turtle_run(Turtle& turtle, std::string_view letters, double alpha, double delta) {
  TurtleWalk walk(turtle, alpha, delta);
  for (char letter : letters) walk.obey(letter);
  return walk.finish();
}

LatticeWalk parse_lattice_walk(std::string_view content) {
  const auto next_line = [&] {
    const std::string line(content.substr(0, content.find('\n')));
    content.remove_prefix(std::min(content.size(), line.size() + 1));
    return string_trim(line);
  };
  LatticeWalk walk;
  walk.letters = next_line();
  // A space within the first line makes it the headline; the exchange moves it there while the
  // second line becomes the letters.
  if (walk.letters.find(' ') != std::string::npos) walk.headline = std::exchange(walk.letters, next_line());
  walk.goes_on = !string_trim(content).empty();
  if (walk.headline.empty()) return walk;
  const std::vector<std::string> words = string_split(walk.headline, " ");
  const auto number = [&](int i) { return int(std::strtol(words[i].c_str(), nullptr, 10)); };
  // `walk 3 4 5` starts at (3, 4, 5). A headline with another number of words sets no start, and a
  // word that is no number counts as 0.
  if (words.size() == 4) walk.start = {number(1), number(2), number(3)};
  return walk;
}

bool load_turtle_drawing(const Knot& drawing) {
  // Failed runs are reported here too, by the reason that finish left in the name. The link is
  // still untouched.
  if (drawing.numEdges() == 0) return report_failure("!" + (drawing.name.empty() ? "nothing was drawn" : drawing.name));
  if (!knot_to_scene(drawing)) return false;
  spread_component_hues();
  if (auto_centring) centre_link();
  return true;
}

void register_turtle_commands() {
  register_command("turtle", turtle_command);
  register_command("news,newsud", news_command);
}

}  // namespace vortikal
