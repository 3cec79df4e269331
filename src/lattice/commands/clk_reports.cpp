/*
 * Answers questions about the knot in the engine: its possible moves, straight runs, size,
 * consistency, average length and distances along it. The option table leads a command word to its
 * function, which as a rule ends early when no knot is loaded and otherwise prints its result. A
 * ring of recent lengths is shared by the `length' command, which sizes and reads it, and by
 * record_length and forget_lengths, which fill and empty it from outside. The measures at the end
 * return plain numbers and can be called without an engine.
 */
#include "lattice/commands/clk_reports.h"

#include <algorithm>
#include <numeric>

#include "core/output.h"
#include "core/strings.h"
#include "dynamics/measures/data_recording.h"
#include "lattice/commands/clk_options.h"
#include "lattice/commands/settings.h"
#include "lattice/commands/shown_knot.h"
#include "lattice/engine/checks.h"
#include "lattice/engine/sites.h"

namespace vortikal {

namespace {

/// A ring of the last lengths of the knot in the engine.
struct LengthWindow {
  // The room the user asked for. The vector of lengths grows up to it, so the number held can be
  // smaller.
  std::size_t size = 0;  ///< 0: none
  std::vector<int> lengths;
  // The place that is written next once the ring is full, which then holds the oldest length.
  std::size_t next = 0;
} window;

// Serves both `moves' and `entropy'. The first letter of the command word decides: with `m' the
// three kinds and the total are printed, otherwise the total alone. The same values are recorded
// in both cases.
void clk_moves(const CommandWords& line) {
  Measurement measurement("TB");
  if (nuthin_loaded()) return;
  refill_after_edits();
  measurement.answered();
  const PossibleMoves moves = bfacf_number_moves(*main_engine);
  line.word(0)[0] == 'm' ? output_textf("%d %d %d %d\n", moves.minus2, moves.corner, moves.plus2, moves.total())
                         : output_textf("%d\n", moves.total());
  data_record_int('T', moves.total());
  // The last argument is the change in length that this kind of move makes: -2, 0 or 2 edges.
  data_record_int_at('B', moves.minus2, -2);
  data_record_int_at('B', moves.corner, 0);
  data_record_int_at('B', moves.plus2, 2);
}

void clk_nsticks(const CommandWords&) {
  if (!nuthin_loaded()) output_textf("%d\n", bfacf_number_sticks(*main_engine));
}
void clk_stos(const CommandWords&) {
  if (!nuthin_loaded()) output_textf("%f\n", bfacf_stos());
}
void clk_vtos(const CommandWords&) {
  if (!nuthin_loaded()) output_textf("%f\n", bfacf_vtos());
}

void clk_statistics(const CommandWords&) {
  if (nuthin_loaded()) return;
  const std::array<int, 4> counts = clk_get_statistics(*main_engine);
  // Starting from 0.0 makes the sum a double, so the shares aren't cut to whole numbers. Counts of
  // 1, 1, 2 and 4 give 12.5, 12.5, 25 and 50 per cent.
  const double sum = std::accumulate(counts.begin(), counts.end(), 0.0);
  for (int i = 0; i < 4; ++i)
    output_textf("case %d: %d (%.1f%%)%s", i + 1, counts[i], 100 * counts[i] / sum, i < 3 ? ", " : "\n");
}

void bfacf_info(const CommandWords&) {
  if (nuthin_loaded()) return;
  refill_after_edits();
  const CubicLatticeKnot& engine = *main_engine;
  output_textf("number of filled lattice sites is %ld, lattice offset is (%d, %d, %d), %s iterations (%ld)\n",
               bfacf_info_filled(engine), engine.offset.x, engine.offset.y, engine.offset.z,
               format_size(double(engine.iterations)).c_str(), long(engine.iterations));
  for (std::size_t k = 0; k < engine.components.size(); ++k) {
    const LatticeComponent& c = engine.components[k];
    output_textf("comp #%zu: %d edges, min %d max %d\n", k, c.nedges, c.limits.lower, c.limits.upper);
  }
}

void set_window(int size) {
  constexpr int kLargest = 50'000'000;
  // The old window goes before the check, so a refused size leaves no window and drops the lengths
  // held. Memory isn't taken here; it grows as lengths come in.
  window = {};
  if (size < 1 || size > kLargest) return report_messagef("!Inappropriate length of %d for window size", size);
  window.size = std::size_t(size);
  output_textf("Length window of size %d allocated\n", size);
}
// `average' prints the mean, `saverage' just hands it to the measurement. Without a window or
// without lengths it returns before there is an answer.
void average(bool print) {
  Measurement measurement("M");
  if (window.size == 0) return report_message("!length window not allocated");
  if (window.lengths.empty()) return report_message("!no lengths of this knot yet");
  // Divided by the number of lengths held, not by the size of the window: 10, 12 and 14 in a
  // window of 100 give 12.
  const double mean =
      std::accumulate(window.lengths.begin(), window.lengths.end(), 0.0) / double(window.lengths.size());
  if (print) output_textf("%f\n", mean);
  measurement.answer(mean);
}
void bfacf_length(const CommandWords& line) {
  constexpr std::size_t kMostShown = 30;
  const std::string& word = line.word(1);
  if (match_abbrev(word, "window")) return set_window(line.integer(2));
  if (match_abbrev(word, "average")) return average(true);
  if (match_abbrev(word, "saverage")) return average(false);
  if (!match_abbrev(word, "show")) return;
  // Shown in the order of storage. Once the ring has wrapped, newer lengths stand before older
  // ones.
  for (std::size_t i = 0; i < std::min(window.lengths.size(), kMostShown); ++i) output_textf("%d ", window.lengths[i]);
  output_text("\n");
}

void clk_check(const CommandWords&) {
  if (nuthin_loaded()) return;
  refill_after_edits();
  output_text(clk_check_lattice(*main_engine) ? "lattice checks out\n" : "oh oh\n");
}

// Prints the edges as they are stored. There is no refill beforehand, and the coordinates are the
// engine's own, with the offset still in them.
void clk_test(const CommandWords&) {
  if (!main_engine) return report_message("!nuthin' to test!");
  for (std::size_t k = 0; k < main_engine->components.size(); ++k) {
    const LatticeComponent& c = main_engine->components[k];
    output_text(k ? "\n\n\n\n\n\n\n" : "\n\n\n\n");
    // The number of edges ends the walk, so following a closed component stops after one round.
    for (int i = 0, e = c.first; i < c.nedges; ++i, e = main_engine->next(e)) {
      const LatticeEdge& edge = main_engine->edges[e];
      output_textf("%d:%d: %d %d %d\n", edge.locpool, e, edge.start.x, edge.start.y, edge.start.z);
    }
  }
}

void clk_vxinfo(const CommandWords& line) {
  if (nuthin_loaded()) return;
  if (!line.count()) return report_message("!needs a filename");
  refill_after_edits();
  const std::string& name = line.word(1);
  clk_verbose_knot_path_info(*main_engine, name)
      ? output_textf("detailed knot path information written to file `%s'\n", name.c_str())
      : report_messagef("!couldn't write to file `%s'", name.c_str());
}

void clk_distance(const CommandWords& line) {
  if (nuthin_loaded() || places_mean_nothing()) return;
  if (line.count() != 6) return report_message("!requires six coordinate values");
  int edges[2];
  for (int i = 0; i < 2; ++i) {
    // The six values are two points: words 1 to 3 for i = 0 and words 4 to 6 for i = 1.
    const Vector3 place = line.vector(3 * i + 1);
    // An edge is looked up by its starting site; a negative number means that none starts there.
    edges[i] = clk_get_edge(*main_engine, site_at(place));
    const IntVector3 shown = ivec_from_vec(place);
    if (edges[i] < 0) return report_messagef("!no edge starting at (%d, %d, %d)", shown.x, shown.y, shown.z);
  }
  const int steps = clk_arc_distance(*main_engine, edges[0], edges[1]);
  // This value marks edges on different components and is no length, so it must not be printed as
  // a number.
  steps == kOtherComponent ? output_text("inf\n") : output_textf("%d\n", steps);
}

// Doesn't look at the engine. The sizes are powers of two, so size less one has all its low bits
// set and serves as a mask: 4 gives 16 and 15.
void clk_hash(const CommandWords& line) {
  if (!match_abbrev(line.word(1), "info")) return;
  for (int n = 4; n <= 22; ++n) output_textf("hashsize(%d)=%d, hashmask(%d)=%d\n", n, 1 << n, n, (1 << n) - 1);
}

constexpr OptionWord<> kOptions[] = {
    {"moves", clk_moves}, {"entropy", clk_moves},   {"nsticks", clk_nsticks},
    {"stos", clk_stos},   {"vtos", clk_vtos},       {"statistics", clk_statistics},
    {"info", bfacf_info}, {"length", bfacf_length}, {"check", clk_check},
    {"test", clk_test},   {"vxinfo", clk_vxinfo},   {"distance", clk_distance},
    {"hash", clk_hash},
};

}  // namespace

ClkOptions clk_report_options() {
  return kOptions;
}

int bfacf_entropy() {
  return main_engine ? bfacf_number_moves(*main_engine).total() : 0;
}
double bfacf_stos() {
  // At least one stick is assumed, which keeps the division from failing. A rectangle of 1 by 2
  // has 6 edges in 4 straight runs and gives 1.5.
  return main_engine ? double(main_engine->edges_in_use) / std::max(bfacf_number_sticks(*main_engine), 1) : 0;
}
double bfacf_vtos() {
  if (!main_engine) return 0;
  const Vector3 d = vec_from_ivec(clk_get_extent(*main_engine).extent());
  // The number of lattice edges in a box of x by y by z steps, which is x(y+1)(z+1) and its two
  // counterparts multiplied out. A unit square has steps 1, 1 and 0, so the box holds 2 + 2 = 4
  // edges; the square uses all four and gives 100.
  return 100 * main_engine->edges_in_use /
         (d.x + d.y + d.z + 2 * (d.x * d.y + d.y * d.z + d.z * d.x) + 3 * d.x * d.y * d.z);
}

// Appends until the window is full, then overwrites the oldest. With a size of 3, the lengths 10,
// 12, 14 and 16 leave 16, 12, 14 and the next place is 1.
void record_length(int edges) {
  if (window.size == 0) return;
  if (window.lengths.size() < window.size)
    window.lengths.push_back(edges);
  else
    window.lengths[window.next] = edges;
  window.next = (window.next + 1) % window.size;
}
// The size stays, so the window goes on working for the next knot. The next place must return to 0
// with the lengths, or it would no longer point to the oldest once the ring is full again.
void forget_lengths() {
  window.lengths.clear();
  window.next = 0;
}

}  // namespace vortikal
