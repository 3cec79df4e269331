/*
 * Keeps a list of B-spline curves, draws them and turns them into components of the link.
 * bspline_create() checks a curve before it stores it, and bspline_eval() relies on those checks
 * instead of making its own. Drawing, length and conversion sample a curve through
 * for_each_point(), which leaves out the end of the range. The `spline` command works on the same
 * list and on `settings`, whose centring shifts picture and beads alike.
 */
#include "scenery/shows/bsplines.h"

#include <algorithm>
#include <array>
#include <numeric>

#include <GL/gl.h>

#include "command/command.h"
#include "command/options.h"
#include "construct/shaping/construction.h"
#include "core/link.h"
#include "core/output.h"
#include "render/appearance/colour.h"
#include "render/specials/special_items.h"
#include "scenery/shows/bspline_reader.h"

namespace vortikal {

std::vector<BSpline> splines;

namespace {

struct SplineSettings {
  // Goes back to 1 only with `init`, so a number freed by `delete` isn't given again before that.
  int next_number = 1;  ///< of curves without a name
  bool centring = true;
  Colour polygon{1, 0, 0}, curve{0, 1, 0};
};
SplineSettings settings;

/// Reports the first fault of a curve; its points, knots and range must fit together.
bool spline_is_sound(const BSpline& s) {
  const std::vector<double>& x = s.knots;
  const int n = s.degree, K = int(s.points.size()) - 1, q = int(x.size()) - 1;
  if (n < 1 || n > kMostSplineDegree) return report_failure(text_printf("can't handle degree %d curves", n));
  // The tests below index the knots by n, K and q, so the sizes must be settled first.
  if (K != q - n - 1) return report_failure(text_printf("!bad data: K (%d) != q (%d) - n (%d) - 1", K, q, n));
  if (K < n) return report_failure(text_printf("!too few control points (%d)", K + 1));
  // The negated comparison also refuses a value that is not a number, as does the one for the
  // knots.
  if (!(s.t_min < s.t_max)) return report_failure(text_printf("!tMin (%f) not less than tMax (%f)", s.t_min, s.t_max));
  for (int i = 0; i < q; ++i)
    if (!(x[i] <= x[i + 1])) return report_failure(text_printf("!x [%d] (%f) > x [%d] (%f)", i, x[i], i + 1, x[i + 1]));
  const auto rises = [&](int i, int j) {
    return x[i] < x[j] || report_failure(text_printf("!x [%d] (%f) >= x [%d] (%f)", i, x[i], j, x[j]));
  };
  // At either end n + 1 equal knots may stand but not n + 2, and between the ends at most n. For a
  // cubic 0 0 0 0 1 1 1 1 passes, while a fifth 0 at the start fails at rises(0, 4).
  if (!rises(0, n + 1) || !rises(K, q)) return false;
  for (int i = 1; i < K; ++i)
    if (!rises(i, i + n)) return false;
  // From x[n] up to x[K + 1] each t has its full n + 1 control points; before x[n] bspline_eval()
  // would give the origin.
  if (x[n] > s.t_min) return report_failure(text_printf("!x [%d] (%f) > tMin (%f)", n, x[n], s.t_min));
  if (s.t_max > x[K + 1]) return report_failure(text_printf("!tMax (%f) > x [%d] (%f)", s.t_max, K + 1, x[K + 1]));
  return true;
}

/// Clamped curves, whose first and last n + 1 knots are equal, are open.
bool knots_make_closed(const BSpline& s) {
  const std::vector<double>& x = s.knots;
  const int q = int(x.size()) - 1;
  bool closed = false;
  // The knots alone decide, not whether the ends meet: for a cubic 0 1 2 3 4 5 6 7 counts as
  // closed and 0 0 0 0 1 1 1 1 as open. The loop goes on after a difference so that the verbose
  // listing is complete.
  for (int i = 0; i < s.degree; ++i) {
    const bool start = x[i] != x[i + 1], end = x[q - 1 - i] != x[q - i];
    closed = closed || start || end;
    if (par.verbose >= 2)
      output_textf("%c %d %d ... %d %d %c\n", start ? '*' : ' ', i, i + 1, q - i - 1, q - i, end ? '*' : ' ');
  }
  return closed;
}

int fine_steps(const BSpline& s) {
  return s.closed ? 10000 : 9999;
}
/// Calls back with the points at n equal steps of t, without the end of the range.
template <class Callback>
void for_each_point(const BSpline& s, int n, Callback callback) {
  // With t from 0 to 1 and n = 4 the steps are 0, 0.25, 0.5 and 0.75. The end stays out because
  // bspline_eval() gives the origin at x[K + 1], where t_max may lie.
  const double step = (s.t_max - s.t_min) / n;
  for (int i = 0; i < n; ++i) callback(bspline_eval(s, s.t_min + i * step));
}

std::vector<Vector3> equal_parameter_steps(const BSpline& s, int n) {
  std::vector<Vector3> points;
  for_each_point(s, n, [&](const Vector3& p) { points.push_back(p); });
  return points;
}

void draw_strip(const Colour& colour, const std::vector<Vector3>& points) {
  const Colour seen = colour_for_both_eyes(colour);
  glColor3d(seen.red, seen.green, seen.blue);
  glBegin(GL_LINE_STRIP);
  for (const Vector3& p : points) glVertex3d(p.x, p.y, p.z);
  glEnd();
}

// Samples the curves anew at each drawing, 400 evaluations apiece, so a changed list needs no
// further update. The matrix is saved for each curve because each has its own centre.
void spline_draw_all() {
  for (const BSpline& s : splines) {
    glPushMatrix();
    if (settings.centring) glTranslated(-s.centre.x, -s.centre.y, -s.centre.z);
    draw_strip(settings.polygon, s.points);
    draw_strip(settings.curve, equal_parameter_steps(s, 400));
    glPopMatrix();
  }
}

// Curves become components.

/// Each bead is the first fine step that lies farther from the one before than the n-th part of the length.
std::vector<Vector3> equal_distances(const BSpline& s, int n) {
  // The gap is the straight distance to the last bead and exceeds length / n each time, so at most
  // n beads come out.
  const double distance = spline_length(s) / n;
  std::vector<Vector3> beads;
  for_each_point(s, fine_steps(s), [&](const Vector3& p) {
    if (beads.empty() || vec_dist(p, beads.back()) > distance) beads.push_back(p);
  });
  return beads;
}

// `sample` decides how the beads are spread: by equal steps of t for `eval`, by nearly equal
// distances for `eqeval`. Neither gives more beads than it is asked for, so n for each curve, as
// told to start_construction(), is an upper bound.
void splines_to_link(const CommandWords& line, std::vector<Vector3> (*sample)(const BSpline& s, int n)) {
  const int n = line.count() >= 2 ? line.integer(2) : 200;
  if (n < 4) return report_message("!too few beads");
  if (splines.empty()) return report_message("!there are no splines");
  if (!start_construction(long(n) * long(splines.size()), long(splines.size()), true)) return;
  const ManyChanges changes;
  for (const BSpline& s : splines) {
    std::vector<Vector3> beads = sample(s, s.closed ? n : n - 1);
    if (settings.centring)
      for (Vector3& bead : beads) bead -= s.centre;
    if (!append_component(beads, s.closed)) return;
  }
  if (settings.centring && splines.size() > 1)  // a link of several curves is another one then
    print_verbose("each curve has its centre at the origin; `spline centre off' leaves them where they lie\n");
}

// The command.

using Line = const CommandWords&;

void print_header(const BSpline& s) {
  output_textf("%s: deg %d, tMin %f, tMax %f, #cps %zu, #knots %zu, %s\n", s.name.c_str(), s.degree, s.t_min, s.t_max,
               s.points.size(), s.knots.size(), s.closed ? "closed" : "open");
}

void spline_info(const BSpline& s) {
  print_header(s);
  for (std::size_t i = 0; i < s.points.size(); ++i)
    output_textf("v [%zu] = %f, %f, %f\n", i, s.points[i].x, s.points[i].y, s.points[i].z);
  for (std::size_t i = 0; i < s.knots.size(); ++i) output_textf("p [%zu] = %f\n", i, s.knots[i]);
  output_textf("length = %f\n", spline_length(s));
}

// Names need not be unique; the first match in the order of making is taken. After the message the
// result is splines.end(), which the caller must test for before using it.
std::vector<BSpline>::iterator find_spline(const std::string& name) {
  const auto found = std::ranges::find(splines, name, &BSpline::name);
  if (found == splines.end()) report_messagef("!no spline with name `%s' found", name.c_str());
  return found;
}

void init_splines(Line) {
  splines.clear();
  settings.next_number = 1;
}

void delete_spline(Line line) {
  if (line.count() < 2) return report_message("!specify name of spline to delete");
  const auto spline = find_spline(line.word(2));
  if (spline == splines.end()) return;
  splines.erase(spline);
  // The name is taken from the command because erase() has made the iterator invalid.
  report_messagef("spline `%s' deleted", line.word(2).c_str());
}

void print_info(Line line) {
  if (line.count() < 2) return report_message("!specify name of spline or -all for complete info");
  if (line.word(2) == "-all") return void(std::ranges::for_each(splines, spline_info));
  if (const auto spline = find_spline(line.word(2)); spline != splines.end()) spline_info(*spline);
}

void set_centring(Line line) {
  bool& on = settings.centring;
  if (line.count() >= 2) on = line.integer(2) != 0;
  output_textf("spline centering is turned %s\n", on ? "on" : "off");
  if (line.count() < 2) output_textf("use `spline centre %s' to turn it %s\n", on ? "off" : "on", on ? "off" : "on");
}

void set_colour(Line line, Colour& colour, const char* word) {
  if (line.count() != 2) return output_textf("usage: spline %s COLOUR-NAME\n", word);
  if (const auto spec = parse_colour_spec(line.word(2))) colour = spec->colour;
}

void print_control_points(Line) {
  for (const BSpline& s : splines) {
    output_textf("\nspline `%s', %zu control points\n", s.name.c_str(), s.points.size());
    for (std::size_t i = 0; i < s.points.size(); ++i)
      output_textf("%zu: %f %f %f\n", i, s.points[i].x, s.points[i].y, s.points[i].z);
  }
}

void print_knots(Line) {
  for (const BSpline& s : splines) {
    output_textf("\nbspline `%s', %zu knots, tMin = %f, tMax = %f\n", s.name.c_str(), s.knots.size(), s.t_min, s.t_max);
    for (std::size_t i = 0; i < s.knots.size(); ++i) output_textf("%zu: %f\n", i, s.knots[i]);
  }
}

void print_lengths(Line) {
  for (const BSpline& s : splines) output_textf("%s: %f\n", s.name.c_str(), spline_length(s));
}

const OptionWord<> kOptions[] = {{"init", init_splines},
                                 {"delete", delete_spline},
                                 {"info", print_info},
                                 {"list", [](Line) { std::ranges::for_each(splines, print_header); }},
                                 {"eval", [](Line line) { splines_to_link(line, equal_parameter_steps); }},
                                 {"eqeval", [](Line line) { splines_to_link(line, equal_distances); }},
                                 {"centre", set_centring},
                                 {"center", set_centring},
                                 {"maxsize", set_spline_maximum},
                                 {"-cp", print_control_points},
                                 {"_p", spline_obj_add_parm},
                                 {"_c", spline_obj_add_curv},
                                 {"-k", print_knots},
                                 {"-v", spline_list_obj_vertices},
                                 {"-c", spline_list_obj_indices},
                                 {"-p", spline_list_obj_parms},
                                 {"load", spline_read_obj},
                                 {"length", print_lengths}};

void spline_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  // These two go by their beginnings, so both "cpcolor" and "cpcolour" will do. The table wants
  // whole words and is asked afterwards.
  if (word.starts_with("cpcol")) return set_colour(line, settings.polygon, "cpcolour");
  if (word.starts_with("scol")) return set_colour(line, settings.curve, "scolour");
  if (!run_option(kOptions, line, match_whole)) report_messagef("!unknown option `%s'", word.c_str());
}

}  // namespace

Vector3 bspline_eval(const BSpline& s, double t) {
  // De Boor's scheme on the n + 1 control points of the span that holds t.
  const std::vector<double>& x = s.knots;
  const int n = s.degree, K = int(s.points.size()) - 1;
  // The last knot not beyond t, also among equal ones. With the cubic knots 0 0 0 0 1 1 1 1, t =
  // 0.5 gives span 3; t = 1 gives 7, which is more than K = 3, so the origin comes back.
  const int span = int(std::upper_bound(x.begin(), x.end(), t) - x.begin()) - 1;
  if (span < n || span > K) return kOrigin;
  std::array<Vector3, kMostSplineDegree + 1> d;
  std::copy_n(s.points.begin() + (span - n), n + 1, d.begin());
  // j runs downwards because d[j] needs the d[j - 1] of the round before, which an upward loop
  // would already have overwritten.
  for (int r = 1; r <= n; ++r)
    for (int j = n; j >= r; --j) {
      // left is at most x[span] and right at least x[span + 1], which is greater, so the division
      // is never by zero. In the example each round takes midpoints and ends at (P0 + 3 P1 + 3 P2
      // + P3) / 8.
      const double left = x[span - n + j], right = x[span + 1 + j - r];
      d[j] = vec_lerp(d[j - 1], d[j], (t - left) / (right - left));
    }
  return d[n];
}

double spline_length(const BSpline& s) {
  double length = 0;
  Vector3 last = bspline_eval(s, s.t_min);
  // Adds the chords between neighbouring fine steps; the first is zero, since the walk also starts
  // at t_min.
  for_each_point(s, fine_steps(s), [&](const Vector3& p) {
    length += vec_dist(last, p);
    last = p;
  });
  return length;
}

bool bspline_create(BSpline s) {
  // Comes first because the centre needs at least one point to divide by and knots_make_closed()
  // enough knots to compare. A refused curve also uses up no number.
  if (!spline_is_sound(s)) return false;
  if (s.name.empty()) s.name = "spline " + std::to_string(settings.next_number++);
  s.centre = std::accumulate(s.points.begin(), s.points.end(), kOrigin) / double(s.points.size());
  s.closed = knots_make_closed(s);
  output_textf("%s degree %d bspline `%s' with %zu control points added\n", s.closed ? "closed" : "open", s.degree,
               s.name.c_str(), s.points.size());
  splines.push_back(std::move(s));
  return true;
}

void register_spline_commands() {
  register_command("spline", spline_command);
  register_special_item(kSpecialSplines, ItemLight::Flat, spline_draw_all);
}

}  // namespace vortikal
