/*
 * Looks for four exit points on the unit sphere from which both an inverse and a direct pair of
 * loops can be made within the limits. dna_run_search repeats trials: each draws the points into
 * `dna`, then makes and stores the two pairs in turn. A success is measured further, and written
 * as a row if dna_csv_open has opened a table. A failure gives the user's link back and may
 * schedule another run, which dna_search_again starts only if that link is still there.
 */
#include "models/dna/dna_search.h"

#include <algorithm>
#include <cmath>
#include <filesystem>

#include "app/shell/timers.h"
#include "command/command.h"
#include "core/files.h"
#include "core/fingerprint.h"
#include "core/geometry.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "core/time.h"
#include "dynamics/measures/crossing_measures.h"
#include "knotio/objects/snapshots.h"
#include "models/dna/dna_figures.h"
#include "models/dna/dna_panel.h"
#include "models/dna/dna_view.h"

namespace vortikal {

DnaSearchSettings dna_search;

namespace {

constexpr double kAgainAfter = 0.2;  ///< seconds

struct {
  std::string name;         ///< empty: no table is open
  GrowingFile file;         ///< begins with the first record, so that an old one isn't replaced by nothing
  int first = 0, next = 0;  ///< records
  Stopwatch open;
} table;

void begin_table() {
  // The columns have to match the format in dna_csv_record: 28 of them, with the record number at
  // both ends.
  table.file = GrowingFile(table.name);
  table.file.write(
      "record, acni,swi,acni tot,swi tot,len0i,len1i,  acnd,swd,acnd tot,swd tot,acnd post,swd post,len0d,len1d,  "
      "angt,angu,angv,angw,  intang,arc,  t0-u0,t0-v0,t0-w0,u0-v0,u0-w0,v0-w0,  record\n");
  table.file.flush();
}

// Between the arrows from v to w and from u to t. With the default exit points both are (-1, 0,
// 1), so the cosine is 1 and the angle 0.
double inside_cosine() {
  return vec_dot(vec_unit(dna.w.at - dna.v.at), vec_unit(dna.t.at - dna.u.at));
}
double nearest(const Vector3& point) {
  return std::max(vec_dot(dna.t.at, point), vec_dot(dna.u.at, point));
}

/// Points anywhere on the protein, with the angles between them that the user allows.
bool draw_points() {
  dna.t.at = kAxisZ;
  const double arc = random_real_range(dna_search.arc.low, dna_search.arc.high) * kDegree;
  const double sine = std::sin(arc), cosine = std::cos(arc);
  dna.u.at = {sine, 0, cosine};
  // At most 21 placements are tested and the next draw gives up, so that limits which can hardly
  // be met don't hold up the search.
  int draws = 22;
  double inside = 0;
  do {
    dna.v.at = vec_random_unit();
    Vector3 e1, e2;
    vec_unit_perp(e1, e2, dna.v.at);
    const double phi = random_real_range(0, 2 * kPi);
    // w lies on the circle around v at the same arc as u has from t, and phi chooses the place on
    // it.
    dna.w.at = cosine * dna.v.at + sine * (std::cos(phi) * e1 + std::sin(phi) * e2);
    inside = inside_cosine();
    if (--draws == 0) return false;
  } while (inside < dna_search.cosine.low || inside > dna_search.cosine.high);
  // Too close means a cosine above the bound: with 0.985, about 10 degrees, a point 5 degrees from
  // t has 0.996 and ends the trial.
  if (std::max(nearest(dna.v.at), nearest(dna.w.at)) > dna_search.closest_cosine) return false;

  // The order matters: w's direction is fanned about that of t, and u's about that of v, so t and
  // v need theirs first.
  dna.t.direction = dna_cone_direction(dna.t.at);
  dna.w.direction = dna_fan_direction(dna.t.direction, dna.w.at);
  dna.v.direction = dna_cone_direction(dna.v.at);
  dna.u.direction = dna_fan_direction(dna.v.direction, dna.u.at);
  return true;
}

void draw_planar_points() {
  const std::pair<ExitPoint&, double> points[] = {{dna.t, 90}, {dna.u, 0}, {dna.v, 270}, {dna.w, 180}};
  for (const auto& [point, angle] : points) {
    // Each point strays by up to the whole `fan` to either side, while dna_fan_direction uses half
    // of it. The limits on arc, inside angle and closeness aren't looked at here.
    const double a = (angle + random_real_range(-dna_search.fan, dna_search.fan)) * kDegree;
    point.at = {std::cos(a), 0, std::sin(a)};
  }
  for (const auto& [point, angle] : points) point.direction = dna_cone_direction(point.at);
}

/// Afterwards the snapshots hold both pairs, and the link the direct one.
bool dna_try_once() {
  if (dna_search.method == 2)
    draw_planar_points();
  else if (!draw_points())
    return false;
  if (!make_loop(kInverseLoops, true)) return false;
  // Has to be stored before the next make_loop replaces the link. If the direct pair then fails,
  // `inv` has already been overwritten.
  dna_store_loops("inv");
  if (!make_loop(kDirectLoops, true)) return false;
  dna_store_loops("dir");
  return true;
}

void dna_csv_record() {
  if (table.name.empty()) return;
  // The table is created with its first record; if that fails, the record is dropped and its
  // number isn't used up.
  if (!table.file) begin_table();
  if (!table.file) return;
  const DnaLoopResults &i = dna.inverse, &d = dna.direct;
  const auto& [t, u, v, w] = std::tie(dna.t, dna.u, dna.v, dna.w);
  table.file.write(
      text_printf("%d, %f,%f,%f,%f,%f,%f, %f,%f,%f,%f,%f,%f,%f,%f,  %f,%f,%f,%f, %f,%f, %f,%f,%f,%f,%f,%f,  %d\n",
                  table.next, i.chosen.acn, i.chosen.space_writhe, i.total.acn, i.total.space_writhe, i.length[0],
                  i.length[1], d.chosen.acn, d.chosen.space_writhe, d.total.acn, d.total.space_writhe, d.post.acn,
                  d.post.space_writhe, d.length[0], d.length[1], angle_degrees(t.direction, t.at),
                  angle_degrees(u.direction, u.at), angle_degrees(v.direction, v.at), angle_degrees(w.direction, w.at),
                  dna_angles().inside, dna_angles().arc, vec_dist(t.at, u.at), vec_dist(t.at, v.at),
                  vec_dist(t.at, w.at), vec_dist(u.at, v.at), vec_dist(u.at, w.at), vec_dist(v.at, w.at), table.next));
  table.file.flush();
  ++table.next;
}

std::uint64_t link_to_replace = 0;  ///< the fingerprint of the one that a failed search has left to the user

std::string loops_text(const DnaLoopResults& results) {
  std::string text;
  for (int i = 0; i < 2; ++i)
    text += text_printf("comp #%d, len %f R, sep %f R, len/sep %f; ", i, results.length[i], results.separation[i],
                        results.length[i] / results.separation[i]);
  return text;
}

}  // namespace

// The link must hold the direct pair at the start. The recombined figure replaces it, then the
// inverse pair does and stays in the link, so the caller has to bring the direct pair back.
void dna_complete_solution() {
  dna.direct.total = acn_writhe_exact();
  dna_make_pre_post(kPostRecombination);
  dna.direct.post = acn_writhe_between_components();
  dna_restore_loops(kInverseLoops);
  dna.inverse.total = acn_writhe_exact();
}

// Rounding can give two equal unit vectors a product just above 1, for which acos would return
// NaN.
double arccos_degrees(double cosine) {
  return std::acos(std::clamp(cosine, -1.0, 1.0)) / kDegree;
}
double angle_degrees(const Vector3& a, const Vector3& b) {
  return arccos_degrees(vec_dot(a, b));
}
Vector3 dna_cone_direction(const Vector3& point) {
  Vector3 e1, e2;
  vec_unit_perp(e1, e2, point);
  return frame_to_world(vec_random_cone(dna_search.cone * kDegree), e1, e2, point);
}
Vector3 dna_fan_direction(const Vector3& other, const Vector3& point) {
  const double angle = random_real_range(-dna_search.fan, dna_search.fan) * 0.5;
  return vec_perp_at_angle(other, point, angle * kDegree);
}
DnaAngles dna_angles() {
  // Undoes dna_fan_direction: with the directions at 0 and 90 degrees as axes, atan2 gives back
  // the signed angle, so one drawn at -20 reads -20.
  const auto fan = [](const ExitPoint& point, const Vector3& other) {
    const Vector3 middle = vec_perp_at_angle(other, point.at, 0), side = vec_perp_at_angle(other, point.at, kPi / 2);
    return std::atan2(vec_dot(point.direction, side), vec_dot(point.direction, middle)) / kDegree;
  };
  return {angle_degrees(dna.t.at, dna.u.at),
          arccos_degrees(inside_cosine()),
          angle_degrees(dna.t.direction, dna.t.at),
          angle_degrees(dna.v.direction, dna.v.at),
          fan(dna.u, dna.v.direction),
          fan(dna.w, dna.t.direction)};
}

void dna_search_again(const std::string& limit) {
  if (link_fingerprint() == link_to_replace) return dna_run_search(limit, true);
  report_message("the search for DNA loops has ended, since there is another link");
}
void dna_run_search(const std::string& limit, bool again) {
  constexpr int kNoTrialLimit = 1123456789;
  constexpr double kNoTimeLimit = 3225098419.2;
  // An integer limits the trials, another number the seconds: "500" is 500 trials, "2.5" is 2.5
  // seconds, and "0" falls back on the seconds of the settings.
  const Value value = parse_value(limit);
  const bool whole = value.kind == kInteger;
  int most_trials = whole ? value.integer : kNoTrialLimit;
  double seconds = whole ? kNoTimeLimit : value.real;
  if (!(seconds > 0) || most_trials < 1) {
    most_trials = kNoTrialLimit;
    seconds = dna_search.seconds;
  }
  print_verbose(text_printf("trial limit = %d, time limit = %.2fs (%s)\n", most_trials, seconds,
                            format_duration(seconds).c_str()));
  // The lower end of the angle comes from cosine.high, as the cosine falls when the angle grows.
  print_verbose(
      text_printf("looking for %.3f < acnI < %.3f, int angle %.2f-%.2f deg, %.3f < acnD < %.3f, Nedges = %d, "
                  "lengths = %.3f,%.3f R.\n",
                  dna.inverse_acn.low, dna.inverse_acn.high, arccos_degrees(dna_search.cosine.high),
                  arccos_degrees(dna_search.cosine.low), dna.direct_acn.low, dna.direct_acn.high, dna.edges,
                  dna.length[0], dna.length[1]));

  if (!dna_can_search()) return;
  const Stopwatch watch;
  int trials = 0;
  // Has to come before dna_begin_solution, after which `dna` has no solution to keep.
  const KeptLink users_link;  // with its solution, if it shows loops
  dna_begin_solution();
  bool found = false;
  // Time and interrupts are looked at between trials, so the last trial may run past the limit.
  while (!found && trials < most_trials && watch.seconds() < seconds && !user_interrupt_requested()) {
    if (!run_guarded(
            "ldna", [&] { found = dna_try_once(); }, Tells::Failures))
      break;
    ++trials;
  }
  const double elapsed = watch.seconds();
  if (found) {
    dna_keep_solution();  // so that figures can be made of it
    // If measuring fails, the loops still count as found, but no row is written.
    const bool measured = run_guarded("ldna", [] { dna_complete_solution(); });
    dna_restore_loops(kDirectLoops);
    dna_keep_solution();  // with its measurements
    if (measured) dna_csv_record();
    dna_zoom_to_loops();
    par.svdate = 1;
    print_verbose(text_printf("Success after %d trials, acnA = %f, acnB = %f.  Interior angle = %.2f degrees\n", trials,
                              dna.inverse.chosen.acn, dna.direct.chosen.acn, dna_angles().inside));
    print_verbose("I: " + loops_text(dna.inverse) + "\nD: " + loops_text(dna.direct) + "\n");
  } else {
    users_link.put_back();
    // Taken after put_back, so that dna_search_again compares with the user's link and not with a
    // failed trial.
    link_to_replace = link_fingerprint();
    print_verbose(text_printf("Search failed after %d trials.", trials));
    if (again && !user_interrupt_requested()) {
      print_verbose(text_printf(" Trying again in %.2f seconds...\n", kAgainAfter));
      // Passes the limit on as it was written, so each run gets it in full; one that isn't a
      // number becomes 0, which means the seconds of the settings.
      tfunction_schedule("ldna try " + (value.kind & kNumeric ? limit : "0") + " again", kAgainAfter);
    } else {
      print_verbose("\n");
    }
  }
  ldna_update_title();
  if (elapsed > 0)
    print_verbose(text_printf("Search took %.1f seconds (%.1f trials per second)\n", elapsed, trials / elapsed));
}

void dna_csv_open(const std::string& name, int first_record) {
  dna_csv_close();
  // Only shows whether the name can be written to; the table itself waits for its first record.
  const OutputFile allowed(name + ".csv");
  if (!allowed) return;
  table.name = name + ".csv";
  table.first = table.next = first_record;
  output_textf("Recording data on file `%s' (starting at record #%d).\n", table.name.c_str(), first_record);
  table.open.restart();
}
void dna_csv_close() {
  if (table.name.empty()) return;
  std::error_code error;
  // Without records, a table with just the heading is made only where there was none; an old one
  // stays as it is.
  if (!table.file && !std::filesystem::exists(path_for_writing(table.name), error)) begin_table();
  const auto closed = std::exchange(table, {});
  if (!closed.file.whole()) return report_messagef("!some records have not reached the file `%s'", closed.name.c_str());
  // `next` is one past the last record: from 1 to 4 means #1 to #3, 3 in all.
  const int records = closed.next - closed.first;
  if (records == 0) return output_text("No records written.\n");
  output_textf("Data written (records #%d to #%d) to file `%s', (%d records total).\n", closed.first, closed.next - 1,
               closed.name.c_str(), records);
  const double seconds = closed.open.seconds();
  if (seconds > 0)
    output_textf("Elapsed time between file open and close is %s (%.1f records per second)\n",
                 format_duration(seconds).c_str(), records / seconds);
}

}  // namespace vortikal
