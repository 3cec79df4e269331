/*
 * Answers requests about chains of two-bridge knots by searching a bit table that tells which
 * slots of the knot list are one step apart. Main clears the last answer, loads the table if it is
 * empty and fills a Graph; makeGraph lets one of three builders add the edges, checks them and
 * passes the graph to write_graph_script. The script, the error text and the table are globals, so
 * an answer has to be used before Main is called again.
 */
#include "tangle/solver/knot_distance.h"

#include <algorithm>
#include <map>
#include <optional>

#include "core/files.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"
#include "knotio/objects/lzw.h"
#include "tangle/solver/knot_list.h"
#include "tangle/solver/solver.h"

namespace vortikal {

std::vector<std::string> knot_distance_script;
std::string knot_distance_error_text;

namespace KnotDistance {

namespace {

constexpr std::size_t kTableBytes = kKnotSlots * kKnotSlots / 8;
constexpr int kMostRelaxedKnots = 127;

std::string DistanceTable;  ///< one bit for each pair of slots, row by row, the lowest bit first

int bit_of(int i, int j) {
  return i * kKnotSlots + j;
}
// Bit 13 is bit 5 of byte 1. The shift comes before the &, which also removes the sign bits of a
// negative char.
bool one_step(int i, int j) {
  const int bit = bit_of(i, j);
  return DistanceTable[bit / 8] >> (bit % 8) & 1;
}
bool valid(int slot) {
  return RationalKnotList()[slot].valid();
}

bool readDistanceFile(const std::string& path) {
  const bool packed = has_extension(".lzwe", path);
  const std::optional<std::string> data = packed ? lzwe_read(path, false) : read_whole_file(path);
  if (!data || data->size() != kTableBytes)
    return errorAbort(text_printf("oh no! %d != %d!!\n", data ? int(data->size()) : 0, int(kTableBytes)));
  DistanceTable = *data;
  if (packed) say(text_printf("echo data unpacked (bindex = %zu)", DistanceTable.size()));
  return true;
}

/// Steps from a slot to every other one; -1 where there is no way.
std::vector<int> distances_from(int start) {
  // A breadth-first search. The vector is the queue and grows during the loop, hence an index and
  // not an iterator.
  std::vector<int> distance(kKnotSlots, -1), queue{start};
  distance[start] = 0;
  for (std::size_t at = 0; at < queue.size(); ++at)
    for (int k = 0; k < kKnotSlots; ++k)
      if (distance[k] < 0 && valid(k) && one_step(k, queue[at])) {
        // Slots are queued in order of distance, so the first value a slot gets is its shortest,
        // and it marks the slot as visited.
        distance[k] = distance[queue[at]] + 1;
        queue.push_back(k);
      }
  return distance;
}

bool graph_of_neighbours(Graph& graph) {
  const int centre = graph.numbers[0], extent = graph.numbers[1];
  if (centre < 0 || centre >= kKnotSlots) return errorAbort(text_printf("bad value of %d for knot index", centre));
  if (extent < 1) return errorAbort(text_printf("bad value of %d for distance", extent));
  // Counts from slot 0, not from the centre: centre 10 and extent 5 give slots 0 to 14.
  const int end = int(std::min(long(centre) + extent, long(kKnotSlots)));
  // The smaller level becomes the colour: 0 for an edge at the centre, 1 between two of its
  // neighbours.
  const auto level = [&](int k) { return k == centre ? 0 : one_step(k, centre) ? 1 : -1; };
  for (int i = 0; i < end; ++i)
    for (int j = i + 1; j < end; ++j)
      if (level(i) >= 0 && level(j) >= 0 && one_step(i, j)) graph.edges.push_back({i, j, std::min(level(i), level(j))});
  graph.root = centre;
  graph.word = "neigh";
  return true;
}

bool graph_of_first_knots(Graph& graph) {
  // With 0 the default of Graph stays. The two refusals below go to the script only: the error
  // text stays empty and the table loaded.
  const int nbeads = graph.numbers[1];
  if (nbeads != 0 && nbeads < 4) {
    say("echo;echo Usage: ravelix 3drpath nknots nbeads\necho nknots is the number of knots examined\n"
        "echo nbeads is number of beads per component (defaults to 5 if omitted)");
    return false;
  }
  if (graph.numbers[0] >= kMostRelaxedKnots) {
    say("echo\necho\necho *** nknots should be less than 127\necho");
    return false;
  }
  const int count = std::clamp(graph.numbers[0], 3, kKnotSlots);
  if (nbeads) graph.beads = nbeads;
  for (int i = 0; i < count; ++i)
    for (int j = i + 1; j < count; ++j)
      if (one_step(i, j)) graph.edges.push_back({i, j, std::min(i, 7)});
  graph.numbers[0] = count;
  graph.word = "rpath";
  return true;
}

/// Rows from top to bottom, by the distance from the first knot. The longest row decides how small the graph is shown,
/// so with its length the rows are staggered over more and higher lines, which keeps the names apart.
void lay_out(Graph& graph, const std::vector<int>& from_a, const std::vector<int>& members) {
  constexpr int kNamesInLine = 8;
  std::vector<int> sizes(graph.distance + 1), used = sizes;
  for (int k : members) ++sizes[from_a[k]];
  // For a longest row of 20 knots: 19 / 8 + 1 = 3 lines of height 2, and rows max(9, 4 * 2) = 9
  // apart.
  const int longest = std::ranges::max(sizes), most_lines = (longest - 1) / kNamesInLine + 1;
  const double line_height = std::max(2.0, 0.09 * longest), row_height = std::max(9.0, (most_lines + 1) * line_height);
  graph.places.resize(kKnotSlots);
  for (int k : members) {
    const int level = from_a[k], position = used[level]++, lines = std::min(most_lines, sizes[level]);
    // Three lines of height 2 shift successive knots by 2, 0 and -2. A row with fewer knots than
    // lines uses one line for each knot, which keeps it centred.
    const double stagger = line_height * ((lines - 1) / 2.0 - position % lines);
    graph.places[k] = {4.0 * position - 2.0 * (sizes[level] - 1), row_height * (graph.distance / 2.0 - level) + stagger,
                       0};
  }
}

bool graph_of_shortest_paths(Graph& graph) {
  const auto& list = RationalKnotList();
  auto& [p1, q1, p2, q2] = graph.numbers;
  if (graph.flags & kSlotNumbers) {
    if (std::min(p1, q1) < 0 || std::max(p1, q1) >= kKnotSlots)
      return errorAbort(text_printf("bad value of %d for knot index", p1 < 0 || p1 >= kKnotSlots ? p1 : q1));
    // Numbers drawn by chance may name an empty slot, which stands for the next knot; the last slot has one.
    for (int* slot : {&p1, &q1}) {
      while (list[*slot].p == 0) ++*slot;
      // In the list q = -3 marks a knot that isn't two-bridge, with its determinant as p.
      if (const KnotSlot& knot = list[*slot]; knot.q == -3)
        return errorAbort(text_printf("Knot %d/%d with index %d is non-rational!", knot.p, knot.q, *slot));
    }
    // Copied first, since p1 and q1 refer to graph.numbers and still hold the slots that the next
    // line overwrites.
    const KnotSlot a = list[p1], b = list[q1];
    graph.numbers = {a.p, a.q, b.p, b.q};
  }
  if (p1 == 0 || q1 == 0 || p2 == 0 || q2 == 0) return errorAbort("Illegal value of 0 for one or more parameters");
  // Finds equal ratios such as 3/1 and 6/2. 5/2 and 5/3 pass, but share a slot, and their distance
  // of 0 ends the search below.
  if (long(p1) * q2 == long(p2) * q1)
    return errorAbort(text_printf("Knot %d/%d is the same as knot %d/%d\n", p1, q1, p2, q2));
  std::array<int, 2> slots;
  for (int k = 0; k < 2; ++k) {
    int &p = graph.numbers[2 * k], &q = graph.numbers[2 * k + 1];
    slots[k] = check_for_rational(p, q);
    if (slots[k] < 0) return errorAbort(text_printf("rational knot %d/%d not found in database", p, q));
    const KnotSlot& slot = list[slots[k]];
    // knot_name matches only the list's own fraction, and its result is dereferenced below, so the
    // given fraction has to be replaced here.
    p = slot.p, q = slot.q;
  }
  const auto [a, b] = slots;
  say(text_printf("echo\necho \"Finding paths between %s and %s (knots #%d and #%d in table)\"\n",
                  knot_name(p1, q1, true)->c_str(), knot_name(p2, q2, true)->c_str(), a, b));
  const std::vector<int> from_a = distances_from(a), from_b = distances_from(b);
  const int d = graph.distance = from_a[b];
  // -1 means that no chain joins the two, 0 that they share a slot.
  if (d < 1) return errorAbort("non rat r found");
  if (graph.flags & kTellDistances)
    say(text_printf("echo \"distances are %d/%d: 0 %d %d   %d/%d: %d 0 %d\"\n", p1, q1, d, d, p2, q2, d, d));

  // A slot lies on a shortest path exactly when its distances from both ends add up to the whole.
  std::vector<int> members;
  for (int k = 0; k < kKnotSlots; ++k)
    if (from_a[k] >= 0 && from_b[k] >= 0 && from_a[k] + from_b[k] == d) members.push_back(k);
  for (int i : members)
    for (int j : members)
      if (i < j && one_step(i, j) && from_a[i] != from_a[j]) {
        const bool forward = from_a[i] < from_a[j];
        graph.edges.push_back({forward ? i : j, forward ? j : i, 3});
      }
  graph.nodes = int(members.size());
  // The limits on size concern only relaxed graphs; a flat one gets fixed places instead.
  graph.relax = !(graph.flags & kFlat);
  if (!graph.relax) {
    graph.beads = 2;
    lay_out(graph, from_a, members);
  } else if (graph.nodes >= kMostRelaxedKnots) {
    return errorAbort(text_printf("Graph is excessively large with %d knots!", graph.nodes));
  }
  graph.word = "spath";
  return true;
}

bool makeGraph(Graph& graph) {
  // kNeighbours wins if kShortest is set too; with neither, the first knots are taken.
  const bool made = graph.flags & kNeighbours ? graph_of_neighbours(graph)
                    : graph.flags & kShortest ? graph_of_shortest_paths(graph)
                                              : graph_of_first_knots(graph);
  if (!made) return false;
  if (graph.edges.empty()) return errorAbort("Graph has no edges!");
  std::map<int, int> edges_at;
  for (const Edge& edge : graph.edges) ++edges_at[edge.a], ++edges_at[edge.b];
  // A knot where edges meet is a cluster of glued beads.
  if (graph.relax && std::ranges::count_if(edges_at, [](auto& knot) { return knot.second > 1; }) > kMostClusters)
    return errorAbort(text_printf("Graph is excessively large with %zu knots!", edges_at.size()));
  return write_graph_script(graph);
}

}  // namespace

void say(const std::string& lines) {
  for (const std::string& line : string_split(lines, "\n")) knot_distance_script.push_back(line);
}
bool errorAbort(const std::string& message) {
  knot_distance_error_text = message;
  DistanceTable.clear();
  return false;
}

bool Main(const std::vector<int>& numbers, const std::string& table_path, const std::string& folder) {
  knot_distance_script.clear();
  knot_distance_error_text.clear();
  if (numbers.size() < 2) return errorAbort("needs at least two arguments");
  const auto number = [&](std::size_t k) { return k < numbers.size() ? numbers[k] : 0; };
  if (DistanceTable.empty() && !readDistanceFile(table_path)) return false;
  Graph graph;
  graph.flags = number(2);
  // Without kFindPaths the request only makes sure that the table is loaded, which
  // neighbours_of_slot depends on.
  if (!(graph.flags & kFindPaths)) return true;
  graph.numbers = {number(0), number(1), number(3), number(4)};
  graph.file_number = std::clamp(number(5), 0, 99);
  graph.folder = folder;
  return makeGraph(graph);
}

// Doesn't load the table: without one the result is empty. The slot has to be from 0 to kKnotSlots
// - 1.
std::vector<int> neighbours_of_slot(int slot) {
  std::vector<int> found;
  for (int k = 0; k < kKnotSlots && !DistanceTable.empty(); ++k)
    if (k != slot && one_step(k, slot)) found.push_back(k);
  return found;
}

// The result is the unpacked form, which readDistanceFile takes from a file without the ending
// .lzwe. DistanceTable isn't changed.
std::string compute_table() {
  std::string bits(kTableBytes, '\0');
  const auto set = [&](int i, int j) {
    const int bit = bit_of(i, j);
    bits[bit / 8] = char(bits[bit / 8] | 1 << bit % 8);
  };
  const auto& list = RationalKnotList();
  for (int i = 0; i < kKnotSlots; ++i)
    for (int j = i + 1; j < kKnotSlots; ++j) {
      const KnotSlot &a = list[i], &b = list[j];
      // Both directions are set because the searches read a pair in either order; a slot's bit
      // with itself stays 0.
      if (a.valid() && b.valid() && Ravelix::one_crossing_change_apart(a.p, a.q, b.p, b.q)) set(i, j), set(j, i);
    }
  return bits;
}

}  // namespace KnotDistance

}  // namespace vortikal
