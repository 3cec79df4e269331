/*
 * Stores DNA loops in knot files and reads them back, writes the text report of a solution and
 * steps through numbered solutions. dnal_section_read fills the shared state `dna` from a section,
 * and the hook set up in register_dna_files then matches the exit points to the beads of the
 * loaded link. Writing a solution brings back the stored pairs one after the other, measures and
 * saves each, and leaves the direct loops on show for the report. Loading reads the inverse pair
 * first and keeps a solution only if the direct pair follows.
 */
#include "models/dna/dna_files.h"

#include <algorithm>
#include <cmath>

#include "core/files.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "dynamics/measures/crossing_measures.h"
#include "dynamics/measures/shape_measures.h"
#include "dynamics/relax/integrators.h"
#include "dynamics/relax/relax.h"
#include "knotio/files/read_knot.h"
#include "knotio/files/write_knot.h"
#include "knotio/objects/knot.h"
#include "knotio/objects/scene.h"
#include "knotio/objects/sections.h"
#include "knotio/objects/snapshots.h"
#include "models/dna/dna_loops.h"
#include "models/dna/dna_panel.h"
#include "models/dna/dna_search.h"
#include "models/dna/dna_view.h"

namespace vortikal {

int dna_save_level = 0;
DnaBrowser dna_browser;

namespace {

// The section: up to five numbers of one pair, the type, exit points, directions and wanted lengths.

constexpr int kOrderShift = 5;  ///< behind the bits of DnaLoopType
// Four exit points with two vectors of three 4-byte floats make 96 bytes, and two lengths bring
// them to 104. The type adds 4 for 108, and five measured numbers add 20 for 128. The reader tells
// the layouts apart by size alone.
constexpr std::size_t kOldSection = 104, kSection = 108, kSectionWithResults = 128;

// Goes by index with kExitPoints.
constexpr const char* kNames[] = {"t", "u", "v", "w"};

// The order of the fields has to match dnal_section_read: measurements if asked for, type, the
// four places, the four directions, the lengths.
void dnal_section_write(ByteWriter& out) {
  if (!dna.solution) return;
  ByteWriter payload;
  if (dna_save_level == 1 || dna_save_level == 2) {
    dna_measure_unless_known();
    const DnaLoopResults& results = dna.results_of(dna.type);
    for (const double x :
         {results.chosen.acn, results.chosen.space_writhe, results.length[0], results.length[1], utility_sphere.radius})
      payload.write_float_be(float(x));
  }
  // Type and order share one integer. Type 2 with order 5 is stored as 2 + 5 * 32 = 162; the
  // reader gets 162 & 31 = 2 and 162 >> 5 = 5. Without a known order 0 is written.
  payload.write_int_be(dna.type | dna_loop_order().value_or(0) << kOrderShift);
  for (const auto vector : {&ExitPoint::at, &ExitPoint::direction})
    for (const ExitPoint* point : kExitPoints)
      for (int axis = 0; axis < 3; ++axis) payload.write_float_be(float((point->*vector)[axis]));
  for (const double length : dna.length) payload.write_float_be(float(length));
  write_section(out, "DNAL", payload.bytes());
}

void tell_points() {
  for (int i = 0; i < 4; ++i) {
    output_textf("\n%s0: ", kNames[i]);
    vec_print_with_length(kExitPoints[i]->at);
    output_textf(", dir_%s: ", kNames[i]);
    vec_print_with_length(kExitPoints[i]->direction);
  }
  const char* type = dna.type == 2 ? "inverse.\n" : dna.type == 1 ? "direct.\n" : dna.type == 0 ? "unknown.\n" : "\n";
  output_textf("\nLength of arcs is %f and %f (target lengths), loop type is %s", dna.length[0], dna.length[1], type);
}

int order_read = 0;  ///< as `dna_loop_order` tells it

/// A section that makes no sense is left out; the rest of the file loads.
bool dnal_section_read(ByteReader& in) {
  if (link_is_set_aside) return true;
  // Cleared before anything is checked, so that a section that is refused leaves the link without
  // a type.
  dna.type = 0;
  dna_forget_zoom();
  const std::size_t size = in.left();
  if (size != kOldSection && size != kSection && size != kSectionWithResults) {
    output_textf("Don't know how to handle DNAL section of length %d.\n", int(size));
    return true;
  }
  // Infinite numbers and NaN count as damage, like a section that ends too early.
  const auto read = [&in] {
    const double value = in.read_float_be();
    if (!std::isfinite(value)) in.fail();
    return value;
  };
  DnaLoopResults found;
  double radius = 0;
  if (size == kSectionWithResults) {
    // Elements in braces are evaluated from left to right, so these calls take the numbers in the
    // order of the file.
    found.chosen = {read(), read()};
    found.length = {read(), read()};
    // Read without the check for finite numbers: a bad radius is passed over below and doesn't
    // spoil the section.
    radius = in.read_float_be();
  }
  const int stored = size == kOldSection ? 0 : in.read_int_be(), type = stored & ((1 << kOrderShift) - 1);
  // Everything goes into locals first and reaches `dna` only after in.ok(), so a damaged section
  // can't leave half of its points behind.
  ExitPoint points[4];
  for (const auto vector : {&ExitPoint::at, &ExitPoint::direction})
    for (ExitPoint& point : points) {
      for (int axis = 0; axis < 3; ++axis) (point.*vector)[axis] = read();
      if (vec_is_zero(point.*vector)) in.fail();
    }
  const std::array length{read(), read()};
  if (!in.ok()) {
    report_message("!the DNA loops of the file are damaged and left out");
    return true;
  }

  if (size == kSectionWithResults && par.verbose)
    output_textf("ACN = %f, swrithe = %f, len0 = %f, len1 = %f\n", found.chosen.acn, found.chosen.space_writhe,
                 found.length[0], found.length[1]);
  if (std::isfinite(radius) && radius > 0 && radius != utility_sphere.radius) {
    utility_sphere.radius = radius;
    if (par.verbose) output_textf("Changing radius of utility sphere to %f.\n", radius);
  }
  // A section of 108 bytes sets the results to zero here. A length of 0 means not measured, which
  // makes dna_measure_unless_known do the work later.
  if (size != kOldSection) {
    DnaLoopResults& results = dna.results_of(type);
    results.chosen = found.chosen, results.length = found.length;
  }
  dna.type = type;
  // Kept for the hook that runs after loading, which looks up the beads. Three bits give the
  // orders 0 to 7.
  order_read = stored >> kOrderShift & 7;
  for (int i = 0; i < 4; ++i) *kExitPoints[i] = points[i];
  dna.length = length;
  if (par.verbose) tell_points();
  return true;
}

// The report.

template <class Visit>
void for_each_pair(Visit visit) {
  // Visits each pair once, six in all: t-u, t-v, t-w, u-v, u-w and v-w.
  for (int i = 0; i < 4; ++i)
    for (int j = i + 1; j < 4; ++j) visit(i, j);
}

// The direct pair is known by its address, so callers have to pass dna.direct itself; a copy would
// lose the lines about `post`.
void report_knot(OutputFile& file, const DnaLoopResults& results) {
  file.printf("ACN = %f (interdomainal)\nspace writhe = %f (interdomainal)\n", results.between.acn,
              results.between.space_writhe);
  file.printf("ACN = %f (total)\nspace writhe = %f (total)\n", results.total.acn, results.total.space_writhe);
  if (&results == &dna.direct)
    file.printf("ACN = %f (post, interdomainal)\nspace writhe = %f (post, interdomainal)\n", results.post.acn,
                results.post.space_writhe);
  for (int i = 0; i < 2; ++i)
    file.printf("length component %d = %f R, %f\n", i, results.length[i] / utility_sphere.radius, results.length[i]);
}

// Takes edge counts from the link and the radius from utility_sphere, so both loops must be on
// show when it is called.
void write_report(OutputFile& file, const std::string& inverse_name, const std::string& direct_name) {
  file.write("Point locations (on unit sphere)\n");
  for (int i = 0; i < 4; ++i) {
    const Vector3& p = kExitPoints[i]->at;
    file.printf("%s0 = %f %f %f\n", kNames[i], p.x, p.y, p.z);
  }
  file.write("\nLinear and angular distances (on unit sphere)\n");
  for_each_pair([&](int i, int j) {
    const Vector3 &a = kExitPoints[i]->at, &b = kExitPoints[j]->at;
    file.printf("%s0 to %s0 = %f   %f\n", kNames[i], kNames[j], vec_dist(a, b), angle_degrees(a, b));
  });
  file.write("\nLoop end vectors\n");
  for (int i = 0; i < 4; ++i) {
    const Vector3& d = kExitPoints[i]->direction;
    file.printf("dir_%s = %f %f %f\n", kNames[i], d.x, d.y, d.z);
  }
  file.write("\nDirection cosines and angles\n");
  for_each_pair([&](int i, int j) {
    const Vector3 &a = kExitPoints[i]->direction, &b = kExitPoints[j]->direction;
    file.printf("dir_%s to dir_%s  %f  %f\n", kNames[i], kNames[j], vec_dot(a, b), angle_degrees(a, b));
  });

  const DnaSearchSettings& s = dna_search;
  file.write("\nUser set parameters\n");
  file.printf("Arc angle t0/u0 and v0/w0 range = %f to %f\n", s.arc.low, s.arc.high);
  file.printf("Cone angle range = %f\nFan angle range = %f\n", s.cone, s.fan);
  file.printf("Angle between dir_t and dir_w = %f\n", angle_degrees(dna.t.direction, dna.w.direction));
  file.printf("Angle between dir_u and dir_v = %f\n", angle_degrees(dna.u.direction, dna.v.direction));
  // The arc cosine falls as its argument grows, so the higher cosine gives the lower angle:
  // cosines from 0.5 to 1 are printed as 0 to 60 degrees.
  file.printf("Angle between w0-v0 and t0-u0 (interior angle) range = %f to %f\n", arccos_degrees(s.cosine.high),
              arccos_degrees(s.cosine.low));
  file.printf("Closest arc distance allowed between t0/v0, t0/w0, u0/v0, u0/w0 = %f\n", s.closest);
  file.printf("Radius of utility sphere, R = %f\n", utility_sphere.radius);
  for (int i = 0; i < 2; ++i) file.printf("Target lengths of component %d: %f R\n", i, dna.length[i]);
  // An open loop has one edge fewer than beads.
  file.printf("Number of edges = %d and %d\n", link.component[0].beads() - 1, link.component[1].beads() - 1);

  const DnaAngles angles = dna_angles();
  file.write("\nRandomly chosen parameters\n");
  file.printf("Arc angle t0/u0 and v0/w0 = %f\n", angles.arc);
  file.printf("Cone angle at t0 = %f\nCone angle at v0 = %f\n", angles.cone_at_t, angles.cone_at_v);
  file.printf("Fan angle at u0 = %f\nFan angle at w0 = %f\n", angles.fan_at_u, angles.fan_at_w);
  file.printf("Angle between w0-v0 and t0-u0 (interior angle) = %f\n", angles.inside);

  file.printf("\nI knot (inverse) %s\n", inverse_name.c_str());
  report_knot(file, dna.inverse);
  file.printf("\nD knot (direct) %s\n", direct_name.c_str());
  report_knot(file, dna.direct);
}

/// Brings one pair back, measures it and saves it; false after a message.
bool save_pair(int type, const std::string& file) {
  const bool inverse = type == kInverseLoops;
  clear_link();
  if (!dna_restore_loops(type) || link.component_count != 2) {
    report_message(inverse ? "`inv' knot (inverse) not found" : "`dir' knot (direct) not found");
    return false;
  }
  // The caller keeps the user's sphere and puts it back; here the measures and the saved file need
  // the one that the loops stand on.
  utility_sphere = dna_protein();
  DnaLoopResults& results = dna.results_of(type);
  // Measured before the file is saved, since its DNAL section may hold these numbers.
  results.between = acn_writhe_between_components();
  results.chosen = dna_measure_acn();
  for (int i = 0; i < 2; ++i) results.length[i] = component_edge_stats(i).total;
  return save_knot_file(file);
}

/// The link shows loops that aren't, or not any more, those that the solution keeps.
bool loops_have_changed() {
  // Figures carry further bits in their type and so never count as changed loops, and neither does
  // a pair without a stored snapshot. The tolerance below goes with the size: for a radius of 10
  // it is 0.001.
  if (dna.type != kInverseLoops && dna.type != kDirectLoops) return false;
  const std::shared_ptr<const Knot> kept = snapshot_knot(dna.type == kInverseLoops ? "inv" : "dir");
  const Knot shown = knot_from_scene();
  return kept && (kept->describeFilaments() != shown.describeFilaments() ||
                  shown.distanceTo(*kept) > 1e-4 * utility_sphere.radius);
}

/// The loops that a file has brought begin and end at the exit points. It may have these as they were found, though the
/// loops have been turned since.
void find_exit_points(int order) {
  if (link.component_count != 2 || (dna.type != kInverseLoops && dna.type != kDirectLoops)) return;
  // Gives each exit point its bead. If the beads then lie where the points say, nothing has been
  // turned and the work is done.
  dna_take_ends(dna.type, order);
  if (dna_protein_holds()) return;
  const DnaLoops as_read = dna;
  // Axes from three points: the first along a to b, the last normal to their plane, the middle one
  // across both. The same three points as found and as they lie now give the rotation between the
  // two.
  const auto frame = [](const Vector3& a, const Vector3& b, const Vector3& c) {
    const Vector3 u = vec_unit(b - a), w = vec_unit(vec_cross(u, c - a));
    return Frame{u, vec_cross(w, u), w};
  };
  const auto place = [](const ExitPoint& point) { return link.position[point.bead.number()]; };
  const Frame found = frame(dna.t.at, dna.u.at, dna.v.at), now = frame(place(dna.t), place(dna.u), place(dna.v));
  for (ExitPoint* const point : kExitPoints)
    for (Vector3* const v : {&point->at, &point->direction})
      *v = frame_to_world(frame_to_local(*v, found.u, found.v, found.w), now.u, now.v, now.w);
  // If the turned points don't fit the beads either, the loops were changed in another way and the
  // points stay as they were read.
  if (!dna_protein_holds()) static_cast<DnaLoops&>(dna) = as_read;
}
/// For files that tell nothing of them.
void take_points_from_loops() {
  // Needs the beads that find_exit_points has set. A direction runs from the end bead to its
  // neighbour, which is the next bead at the start of a loop and the one before at its end.
  for (ExitPoint* const point : kExitPoints) {
    const int bead = point->bead.number();
    const ComponentRecord& c = link.component[component_of_bead(bead)];
    if (c.beads() < 2) return;
    const Vector3 &p = link.position[bead], &next = link.position[bead == c.first ? bead + 1 : bead - 1];
    point->at = vec_unit(p - utility_sphere.centre), point->direction = vec_unit(next - p);
  }
}

/// A file without a type gets the one that its name tells.
bool load_pair(int type, const std::string& file, bool closely) {
  if (!load_knot_file(file)) return false;
  // The reader clears the type and sets it only from a good section, so 0 here means that the file
  // told none.
  if (dna.type == 0) {
    dna.type = type;
    output_textf("Setting loop type to %s.\n", type == kInverseLoops ? "INVERSE" : "DIRECT");
    ldna_update_title();
    find_exit_points(0);
    if (link.component_count == 2 && !dna_protein_holds()) take_points_from_loops();
  }
  dna_measure_unless_known();
  dna_store_loops(type == kInverseLoops ? "inv" : "dir", closely);
  return true;
}

// Set while dna_load_solutions runs, so that the hook after loading doesn't zoom for each of the
// two files; the zoom is done once at the end.
bool reads_solution = false;

/// The wheel of the page can be turned below 1.
int solution_count() {
  return std::max(dna_browser.count, 1);
}
std::string solution_name(int number) {
  // With 3 digits, number 7 becomes 007.
  return text_printf("%0*d", std::clamp(dna_browser.digits, 1, 9), number);
}

}  // namespace

void dna_write_solution(const std::string& name) {
  if (!dna.solution) return report_message("!No DNA loop solution found");
  const std::string report = add_extension(".txt", name), inverse = add_extension("I.k", name),
                    direct = add_extension("D.k", name);
  // Both have to be asked before save_pair clears the link that they are about.
  const bool changed = loops_have_changed(), closely = dna_seen_closely();
  const Kept<UtilitySphere> users_sphere(utility_sphere);
  const KeptLink before;
  // save_pair replaces the link even when it fails, so the user's link is put back on the way out.
  // After success the direct loops stay on show instead.
  if (!save_pair(kInverseLoops, inverse) || !save_pair(kDirectLoops, direct)) return before.put_back();
  dna_complete_solution();  // one that was loaded hasn't been measured yet
  relax_stop();
  dna_restore_loops(kDirectLoops);
  dna_zoom_to_loops(closely);
  OutputFile file(report);
  if (!file) return;
  write_report(file, inverse, direct);
  if (!file.commit()) return;
  output_textf("Data written to files `%s', `%s', and `%s'.\n", report.c_str(), inverse.c_str(), direct.c_str());
  if (changed)
    output_text("They hold the loops as they were found. `undo' brings the changed ones back, for `save'.\n");
}

void dna_load_solutions(const std::string& name) {
  std::string first = add_extension("I.k", name), second = add_extension("D.k", name);
  if (find_file_path(first).empty()) first = add_extension("A.k", name), second = add_extension("B.k", name);
  const Kept reading(reads_solution, true);
  // dna_begin_solution drops the present solution, so this copy brings the state back when the
  // first file can't be loaded.
  const DnaLoopState before = dna;
  const bool there = !find_file_path(first).empty(), closely = dna_seen_closely();
  if (there) {
    relax_stop();  // they are wanted as they were found
    dna_begin_solution();
  }
  if (!there || !load_pair(kInverseLoops, first, closely)) {
    dna = before;
    return report_messagef("!Can't load either `%sI.k' or '%sA.k'.", name.c_str(), name.c_str());
  }
  if (load_pair(kDirectLoops, second, closely)) dna_keep_solution();  // else `dir' is still of another one
  if (link.bead_count == 0) return;
  dna_zoom_to_loops(closely);
  const UtilitySphere protein = dna_protein();
  if (dna_protein_holds() && vec_dist(protein.centre, utility_sphere.centre) > 1e-4 * protein.radius)
    utility_sphere.centre = protein.centre;  // the search had another one
  // Bead 0 starts a loop and so should lie on the sphere; its distance from the centre is the
  // radius. Differences up to a ratio of 1.0001 are taken for rounding and change nothing.
  const double r = vec_dist(link.position[0], utility_sphere.centre);
  if (r == 0 || (r <= utility_sphere.radius * 1.0001 && r >= utility_sphere.radius / 1.0001)) return;
  utility_sphere.radius = r;
  output_textf("Setting radius of utility sphere to %f.\n", r);
}

void dna_browse_current() {
  int& number = dna_browser.number;
  // A number outside the range only wraps round, without loading: with 1000 solutions -1 becomes
  // 999 and 1000 becomes 0.
  if (number < 0 || number >= solution_count()) {
    number = number < 0 ? solution_count() - 1 : 0;
    return;
  }
  dna_load_solutions(solution_name(number));
}
void dna_browse_step(int step) {
  // The floored remainder keeps steps backwards in range: from 0 a step of -1 leads to 999 of
  // 1000, which is then loaded.
  dna_browser.number = int(fmod_floor(double(dna_browser.number) + step, solution_count()));
  dna_browse_current();
}
void dna_browse_show_range() {
  output_textf("Browsing solutions %s to %s.\n", solution_name(0).c_str(), solution_name(solution_count() - 1).c_str());
}

void register_dna_files() {
  register_knot_section({.tag = "DNAL", .read = dnal_section_read, .write = dnal_section_write});
  after_load_hooks.add(0, [] {
    // Taken and cleared at once, so that a later file without a section doesn't inherit this
    // order.
    const int order = std::exchange(order_read, 0);
    if (dna.t.bead.given() < 0) find_exit_points(order);
    if (dna.type && !load_state.joins && !load_state.zoom && !reads_solution) dna_zoom_to_loops();
  });
}

}  // namespace vortikal
