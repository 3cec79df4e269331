#include "models/celtic/celtic_trace.h"

#include <algorithm>
#include <array>

#include "app/shell/modes.h"
#include "core/kept.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "core/strings.h"
#include "models/celtic/celtic_grid.h"

namespace vortikal {

namespace {

constexpr int kMostPaths = 10222;
constexpr int kNoPaths = 1'000'000;  // the smallest number of points when there is no strand
constexpr double kFirstHue = 33, kHueStep = 30;

/// The ways on from the tertiary point t of a cell. NW and SE cross the middle of side t - 1 and t; N and E stay in the
/// cell; W and S go straight to the neighbour across side t - 1 and t.
enum Move { kNW, kSE, kN, kE, kW, kS, kMoves };
constexpr const char* kMoveNames[kMoves] = {"NW", "SE", "N", "E", "W", "S"};
constexpr unsigned bits(std::initializer_list<Move> moves) {
  unsigned mask = 0;
  for (const Move move : moves) mask |= 1u << move;
  return mask;
}

/// A strand that came from where this move leads can't go on by these.
constexpr unsigned kBackwards[kMoves] = {bits({kNW, kN, kW}), bits({kSE, kE, kS}), bits({kNW, kN}),
                                         bits({kSE, kE}),     bits({kNW, kW}),     bits({kSE, kS})};
/// Moves from a point that a strand no longer can take once one has left it by this move.
constexpr unsigned kStraight = bits({kNW, kSE});
constexpr unsigned kUsedUp[kMoves] = {(1u << kMoves) - 1,         (1u << kMoves) - 1,
                                      kStraight | bits({kN, kS}), kStraight | bits({kE, kW}),
                                      kStraight | bits({kE, kW}), kStraight | bits({kN, kS})};
/// How far a strand turns, by the move and by where it came from. Zeros also stand for pairs that can't be.
constexpr int kTurns[kMoves][kMoves] = {{0, 0, 0, -1, 0, 1}, {0, 0, 1, 0, -1, 0}, {0, -1, 0, -2, 2, 0},
                                        {1, 0, 2, 0, 0, -2}, {0, 1, -2, 0, 0, 2}, {-1, 0, 0, 2, -2, 0}};

struct CrossingPoint {
  int path = -1, point = -1;
};
/// What the strands have left in a cell.
struct Marks {
  std::array<CrossingPoint, 4> crossing;  ///< by side
  std::array<int, 4> visits{};            ///< by tertiary point, like the next
  std::array<unsigned, 4> used{};         ///< a bit for each move
};

struct CelticTraceState {
  std::vector<Marks> marks;
  int generation = -1;  ///< of the grid on which the last path began
  int turn_sum = 0, serial = 0;
  bool bad_path = false, report = true;
  double hue = kFirstHue;
} tracer;
CelticTrace trace;

CelticPlace first_unvisited(std::size_t from) {
  for (std::size_t i = from; i < celtic_grid.cells.size(); ++i)
    if (celtic_grid.cells[i].in_use)
      for (int t = 3; t >= 0; --t)
        if (tracer.marks[i].visits[t] == 0) return {int(i), t};
  return {};
}

void append_point(const CelticPlace& place) {
  trace.paths.back().points.push_back({.place = place, .serial = tracer.serial++});
}

void start_path(const CelticPlace& start) {
  tracer.generation = celtic_grid.generation;
  tracer.turn_sum = 0;
  tracer.bad_path = false;
  const Kept<double> not_for_stereo(hsv_saturation_scale, 1);  // the window shows the grid to both eyes alike
  trace.paths.push_back({.points = {}, .closed = false, .colour = hsv_to_rgb(tracer.hue, 0.8, 1)});
  tracer.hue = fmod_floor(tracer.hue + kHueStep, 360);
  append_point(start);
}

std::array<CelticPlace, kMoves> targets(const CelticPlace& from) {
  const int t = from.tertiary;
  const auto& across = celtic_grid.cells[from.cell].across;
  const CelticNeighbour a = across[celtic_turn(t, -1)], b = across[t];
  return {{{a.cell, celtic_turn(a.side, 1)},
           {b.cell, b.side},
           {from.cell, celtic_turn(t, -1)},
           {from.cell, celtic_turn(t, 1)},
           {a.cell, a.side},
           {b.cell, celtic_turn(b.side, 1)}}};
}

/// The moves that breaklines, the rim and other strands leave.
unsigned free_moves(const CelticPlace& from) {
  const CelticCell& cell = celtic_grid.cells[from.cell];
  unsigned closed = tracer.marks[from.cell].used[from.tertiary];
  const auto look_at = [&](int side, unsigned over, unsigned along) {
    const int other = cell.across[side].cell;
    if (cell.primary[side] || other < 0 || !celtic_grid.cells[other].in_use) closed |= over;
    if (cell.secondary[side]) closed |= along;
  };
  look_at(celtic_turn(from.tertiary, -1), bits({kNW, kW}), bits({kNW, kN}));
  look_at(from.tertiary, bits({kSE, kS}), bits({kSE, kE}));
  return ~closed & ((1u << kMoves) - 1);
}

/// The newest point crosses whatever has passed the middle of this side before.
void celtic_xing(int cell, int side) {
  const CelticNeighbour other = celtic_grid.cells[cell].across[side];
  CrossingPoint& known = tracer.marks[cell].crossing[side];
  const CrossingPoint here{int(trace.paths.size()) - 1, int(trace.paths.back().points.size()) - 1};
  if (known.path < 0) {
    known = tracer.marks[other.cell].crossing[other.side] = here;
    return;
  }
  CelticPathPoint &a = trace.paths[known.path].points[known.point], &b = trace.paths.back().points.back();
  a.partner_path = here.path, a.partner_point = here.point;
  b.partner_path = known.path, b.partner_point = known.point;
}

void report_step(const CelticPlace& from, const CelticPlace& to, Move move, int turn, unsigned allowed) {
  const Vector3 place = celtic_grid.cells[to.cell].tertiary[to.tertiary];
  output_textf("new point (%f, %f) in cell %d/%d, just moved %s from %d/%d (turned %d/%d), possible moves: ", place.x,
               place.y, to.cell, to.tertiary, kMoveNames[move], from.cell, from.tertiary, turn, tracer.turn_sum);
  for (int i = 0; i < kMoves; ++i)
    if (allowed & 1u << i) output_textf("%s ", kMoveNames[i]);
  output_text("\n");
}

void close_path() {
  CelticPath& path = trace.paths.back();
  if (tracer.report) output_text("Path completed!\n");
  path.closed = true;
  // The turns of a closed strand add up to whole rounds.
  const int rest = tracer.turn_sum & 7;
  tracer.turn_sum = rest < 3 ? rest : rest - 8;
  path.points[0].turn = -tracer.turn_sum;
}

/// The newest strand runs on by one point; false when it can't or needn't.
bool celtic_trace_step() {
  if (tracer.generation != celtic_grid.generation) {
    report_message("!no current_cell");
    return false;
  }
  if (trace.paths.empty()) {
    output_text("No current path.\n");
    return false;
  }
  CelticPath& path = trace.paths.back();
  if (path.closed) {
    if (tracer.report) output_text("Current path is complete.\n");
    return false;
  }
  const CelticPlace from = path.points.back().place;
  const auto ways = targets(from);
  unsigned allowed = free_moves(from);
  int came = kMoves;  // the move that would lead back
  if (path.points.size() > 1) {
    came = int(std::ranges::find(ways, path.points.end()[-2].place) - ways.begin());
    if (came == kMoves) {
      report_message("!Impossible situation C.");
      return false;
    }
    allowed &= ~kBackwards[came];
  }
  if (!allowed) {
    output_text("\n\n");
    report_message("!Couldn't find a valid move.  Probably due to bad breakline placement.");
    tracer.bad_path = true;
    path.closed = true;
    return false;
  }
  const Move move = Move(bit_index(allowed & -allowed));
  const CelticPlace& to = ways[move];
  if (move == kNW) celtic_xing(from.cell, celtic_turn(from.tertiary, -1));
  if (move == kSE) celtic_xing(from.cell, from.tertiary);
  const int turn = came == kMoves ? 0 : kTurns[move][came];
  tracer.marks[from.cell].used[from.tertiary] |= kUsedUp[move];
  if (tracer.report) report_step(from, to, move, turn, allowed);
  path.points.back().turn = turn;
  tracer.turn_sum += turn;
  for (const CelticPlace& place : {from, to}) ++tracer.marks[place.cell].visits[place.tertiary];
  if (to == path.points[0].place)
    close_path();
  else
    append_point(to);
  return true;
}

/// Lets over and under alternate along every strand. Each next strand is one that has met a signed one, so that the
/// signs of neighbours agree.
void give_signs() {
  std::vector<char> reached(trace.paths.size());
  std::vector<int> waiting;
  for (std::size_t first = 0; first < trace.paths.size(); ++first) {
    if (reached[first] || !trace.paths[first].closed) continue;
    reached[first] = 1;
    waiting.push_back(int(first));
    while (!waiting.empty()) {
      std::vector<CelticPathPoint>& points = trace.paths[waiting.back()].points;
      waiting.pop_back();
      const auto signed_one = std::find_if(points.begin(), points.end(), [](const auto& p) { return p.sign != 0; });
      const std::size_t n = points.size(), start = signed_one == points.end() ? 0 : signed_one - points.begin();
      int sign = signed_one == points.end() ? 1 : signed_one->sign;
      for (std::size_t i = 0; i < n; ++i) {
        CelticPathPoint& point = points[(start + i) % n];
        if (!point.crosses()) continue;
        if (sign == 1) ++trace.crossings;
        point.sign = sign;
        trace.paths[point.partner_path].points[point.partner_point].sign = -sign;
        sign = -sign;
        if (!reached[point.partner_path] && trace.paths[point.partner_path].closed) {
          reached[point.partner_path] = 1;
          waiting.push_back(point.partner_path);
        }
      }
    }
  }
}

void celtic_trace_idle() {
  if (!celtic_trace_step()) set_idle_function(nullptr);
  redisplay_view();
}

/// A strand that leaves a crossing and comes straight back to it.
void find_nugatory_crossings(int path_index) {
  std::vector<CelticPathPoint>& points = trace.paths[path_index].points;
  std::vector<int> crossings;
  for (std::size_t i = 0; i < points.size(); ++i)
    if (points[i].sign != 0) crossings.push_back(int(i));
  for (std::size_t i = 0; i < crossings.size(); ++i) {
    CelticPathPoint& point = points[crossings[i]];
    const int next = crossings[(i + 1) % crossings.size()];
    point.nugatory = point.partner_path == path_index && point.partner_point == next;
    trace.nugatory += point.nugatory;
  }
}

}  // namespace

Vector3 celtic_position(const CelticPathPoint& point) {
  return celtic_grid.cells[point.place.cell].tertiary[point.place.tertiary];
}
const Vector3& celtic_normal(const CelticPathPoint& point) {
  return celtic_grid.cells[point.place.cell].normal;
}
Vector3 CelticPath::middle(std::size_t i) const {
  return vec_midpoint(celtic_position(points[i]), celtic_position(after(i)));
}

const CelticTrace& celtic_trace() {
  return trace;
}

void celtic_discard_paths() {
  trace = {};
  tracer.marks.assign(celtic_grid.cells.size(), {});
  tracer.serial = 0;
}

std::array<int, 4> celtic_visits(int cell) {
  return tracer.marks[cell].visits;
}

void celtic_new_path() {
  const CelticPlace start = first_unvisited(0);
  if (start.cell < 0) return output_text("Can't find any new paths.\n");
  start_path(start);
  const Vector3 place = celtic_position(trace.paths.back().points[0]);
  output_textf("New path started at (%f, %f).\n", place.x, place.y);
}

void celtic_report_step() {
  tracer.report = true;
  celtic_trace_step();
}

void celtic_trace_slowly() {
  tracer.report = false;
  set_idle_function(celtic_trace_idle);
}

bool celtic_trace_all() {
  if (celtic_grid.cells.empty()) {
    report_message("!No cells.");
    return false;
  }
  const int limit = 5 * int(celtic_grid.cells.size());
  tracer.hue = kFirstHue;
  tracer.report = false;
  celtic_discard_paths();
  std::size_t scanned = 0;  // cells before it are full
  for (;;) {
    const CelticPlace start = first_unvisited(scanned);
    if (start.cell < 0) break;
    scanned = start.cell;
    if (trace.paths.size() == kMostPaths) {
      report_message("!String limit exceeded, aborting!  Probably due to bad breakline pattern.");
      return false;
    }
    start_path(start);
    while (celtic_trace_step())
      if (++trace.segments > limit) {
        output_textf("!Infinite loop detected!!  Aborting!!  (kount = %d, kount_limit = %d", trace.segments, limit);
        return false;
      }
    if (tracer.bad_path) {
      report_message("!Bad path found.");
      return false;
    }
  }
  give_signs();
  trace.smallest = kNoPaths;
  for (std::size_t i = 0; i < trace.paths.size(); ++i) {
    find_nugatory_crossings(int(i));
    trace.smallest = std::min(trace.smallest, trace.paths[i].closed ? int(trace.paths[i].points.size()) : 0);
  }
  if (par.verbose)
    output_textf("%d knot path segments in %s, %s, %s, smallest component %s\n", trace.segments,
                 count_noun(long(trace.paths.size()), "component").c_str(),
                 count_noun(trace.crossings, "crossing").c_str(),
                 count_noun(trace.nugatory, "nugatory crossing").c_str(), count_noun(trace.smallest, "point").c_str());
  return true;
}

void celtic_print_path() {
  if (trace.paths.empty()) return output_text("No current path.\n");
  int i = 0;
  for (const CelticPathPoint& point : trace.paths.back().points) {
    const Vector3 place = celtic_position(point);
    output_textf("%d: (%f, %f), turning angle = %d ", i++, place.x, place.y, point.turn);
    if (point.crosses())
      output_textf("crosses edge %d.\n", trace.paths[point.partner_path].points[point.partner_point].serial);
    else
      output_text("\n");
  }
}

}  // namespace vortikal
