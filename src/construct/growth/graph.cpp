/*
 * Keeps a graph whose vertices are the beads of the link, draws it, and lets forces give it a
 * shape. `penta`, `tree` and graph_load make a link of loose beads through start_graph and enter
 * the edges afterwards; graph_forces_step then moves the beads. All of them share the one `graph`
 * object, where edges are kept by bead number. Its lists must therefore match link.bead_count:
 * fit_to_link sees to that, and the functions given to register_belonging carry the edges along
 * when beads are renumbered or copied.
 */
#include "construct/growth/graph.h"

#include <algorithm>
#include <any>
#include <cmath>
#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

#include "command/command.h"
#include "construct/shaping/construction.h"
#include "construct/shaping/fitting.h"
#include "construct/shaping/transform.h"
#include "core/belongings.h"
#include "core/bytes.h"
#include "core/files.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "dynamics/measures/info.h"
#include "dynamics/relax/forces.h"
#include "dynamics/relax/relax.h"
#include "render/appearance/gl_options.h"
#include "render/appearance/materials.h"
#include "render/draw/beads.h"
#include "render/draw/draw_knot.h"
#include "render/draw/tube_geometry.h"

namespace vortikal {

namespace {

// An entry of the list has 16 bits, the low 12 for the bead and the upper 4 for the type, so bead
// numbers must stay below 4096.
constexpr int kMostListed = 4096, kMostNeighbours = 9;  ///< in the file of an adjacency list
// The matrix takes 2 * n * n bytes, which is 200 million at this limit.
constexpr int kMostInMatrix = 10'000;                   ///< its file holds a number for every two beads
// Marks a bead that has no hue yet; drawing compares with it exactly and replaces it.
constexpr int kNoHue = -1022;
constexpr int kAllFree = kMostBeads;

struct Edge {
  int bead, type;  ///< type 0: an ordinary edge
};
// The number of edge lists may lag behind link.bead_count, so call fit_to_link before indexing
// them by a bead of the link.
struct {
  bool as_list = false;
  std::vector<std::vector<Edge>> edges;  ///< each stands at both its ends
  std::vector<double> hues;              ///< of the beads, while `cgraph` colours the edges
  int last_free = kAllFree;              ///< beads behind this one stay in the plane z = 0
} graph;

/// Beads that were added have no edges.
void fit_to_link() {
  // Only the number of beads is compared, so a renumbering that keeps the count has to come
  // through edges_follow.
  if (std::ssize(graph.edges) == link.bead_count) return;
  graph.edges.resize(link.bead_count);
  // After the link has shrunk, the remaining beads may still name partners that no longer exist;
  // such entries would index past the end of the link.
  for (auto& edges : graph.edges) std::erase_if(edges, [](const Edge& e) { return e.bead >= link.bead_count; });
  graph.hues.clear();
}

void forget_edges() {
  graph.edges.clear();
  graph.hues.clear();
  graph.last_free = kAllFree;
}
// Rebuilds the lists under the new numbers, where a negative number stands for a bead that is
// gone. It sizes them by link.bead_count, so the link must already have its new count.
void edges_follow(int, const NewBeadNumber& number) {
  if (graph.edges.empty()) return;
  std::vector<std::vector<Edge>> edges(link.bead_count);
  int lost_ends = 0, last_free = -1;
  for (int b = 0; b < std::ssize(graph.edges); ++b) {
    const int from = number(b);
    // The last free bead may itself be gone, so the highest new number among the free ones takes
    // over. If none is left, -1 remains and every bead is held in the plane.
    if (b <= graph.last_free) last_free = std::max(last_free, from);
    for (const Edge& e : graph.edges[b])
      if (const int to = number(e.bead); from >= 0 && to >= 0)
        edges[from].push_back({to, e.type});
      else
        ++lost_ends;
  }
  graph.edges = std::move(edges);
  graph.hues.clear();
  if (graph.last_free != kAllFree) graph.last_free = last_free;
  // A lost edge was met once at each of its ends, hence the half.
  if (lost_ends) report_message(count_noun(lost_ends / 2, "edge") + " of the graph dropped with the beads");
}
struct EdgeCopy {
  std::vector<std::vector<Edge>> edges;
  int last_free;
};
// Without edges the copy is an empty std::any, which add_edges must not be given, as its any_cast
// would throw.
std::any copy_edges() {
  return graph.edges.empty() ? std::any() : EdgeCopy{graph.edges, graph.last_free};
}
// The new beads must already be in the link, because fit_to_link makes room only up to its count.
// With first_bead 10, a stored edge 2-3 becomes 12-13; both directions were stored, so both are
// entered.
void add_edges(const std::any& copy, int first_bead) {
  const EdgeCopy& stored = std::any_cast<const EdgeCopy&>(copy);
  fit_to_link();
  for (int b = 0; b < std::ssize(stored.edges); ++b)
    for (const Edge& e : stored.edges[b]) graph.edges[first_bead + b].push_back({first_bead + e.bead, e.type});
  // Only a copy that starts at bead 0 brings its own limit; one placed behind other beads leaves
  // theirs in force.
  if (first_bead == 0) graph.last_free = stored.last_free;
}

// Enters the edge at both ends, as the other functions expect. It does not look whether the two
// are joined already, and the lists must reach to i and j.
void join(int i, int j, int type = 0) {
  graph.edges[i].push_back({j, type});
  graph.edges[j].push_back({i, type});
}

// Visits an edge from its lower bead only, so it is seen once although it is stored twice. Beads
// come in rising order, which the spreading of hues relies on. The callback must not change the
// lists.
template <class Callback>
void for_each_edge(Callback callback) {
  fit_to_link();
  for (int i = 0; i < link.bead_count; ++i)
    for (const Edge& e : graph.edges[i])
      if (e.bead > i) callback(i, e.bead, e.type);
}

/// The link becomes so many beads without edges, which the caller adds.
bool start_graph(const std::vector<Vector3>& places) {
  if (!start_construction(long(places.size()), 1, true)) return false;
  // The hues of `cgraph` and of the edges go by `hincr`, which a new component would set.
  const Kept hincr(par.hincr);
  append_component(places, false);
  fit_to_link();
  // Turns on cylinders and beads only if neither is shown, so an existing choice stays.
  if (!(knot_drawing_mode & (kCylinderLayer | kBeadLayer))) knot_drawing_mode = kCylinderLayer | kBeadLayer;
  return true;
}
std::vector<Vector3> random_places(int n) {
  std::vector<Vector3> places(n);
  const auto coordinate = [] { return random_real_range(-par.pgsize, par.pgsize); };
  for (Vector3& p : places) p.x = coordinate(), p.y = coordinate(), p.z = coordinate();
  return places;
}
bool in_graph_mode() {
  if (!par.HVA) report_message("!Must be in graph mode.");
  return par.HVA;
}

// Computes the forces for the present places without moving anything. With a list only joined
// beads act on each other; with a matrix every pair does, by a spring or by repulsion, so the work
// grows with the square of the bead count.
void apply_graph_forces() {
  const auto pull = [](int i, int j, const Vector3& force) {
    link.force[i] += force;
    link.force[j] -= force;
  };
  // This assigns rather than adds, which clears the forces of the step before, so it has to
  // precede the pulls. A negative zforce counts as zero.
  for (int i = 0; i < link.bead_count; ++i)
    link.force[i] = par.cent_potential * link.position[i] + Vector3{0, 0, std::max(par.zforce, 0.0)};
  if (graph.as_list)
    return for_each_edge(
        [&](int i, int j, int type) { pull(i, j, (type ? par.spstr : 1) * pair_rest_spring_force(i, j)); });
  // joined[j] == i says that j is a neighbour of the current i. Entries left by earlier beads hold
  // a different number, so the array needs no clearing between rounds, and -1 matches no bead.
  std::vector<int> joined(link.bead_count, -1);  // to which bead
  for (int i = 0; i < link.bead_count; ++i) {
    for (const Edge& e : graph.edges[i]) joined[e.bead] = i;
    for (int j = i + 1; j < link.bead_count; ++j)
      pull(i, j, joined[j] == i ? pair_spring_force(i, j) : pair_repulsion_force(i, j));
  }
}

// Drawing

void draw_cylinders_of_graph() {
  use_material(kCylinderMaterial);
  int last_type = -1;
  // Hues spread from bead 0 while the edges are drawn: with hstart 0 and hincr 20 its neighbours
  // get 20, and their still uncoloured higher neighbours 40. The hues stay in `graph` for later
  // drawings.
  for_each_edge([&](int i, int j, int type) {
    if (!graph.as_list && !graph.hues.empty()) {
      use_material(kCylinderMaterial, hsv_to_rgb_hook(graph.hues[i], 1, 1));
      if (graph.hues[j] == kNoHue) graph.hues[j] = graph.hues[i] + par.hincr;
    }
    // The exchange stores the type in any case, so the material is set only where the type
    // changes, and for the first edge, since -1 is no type.
    if (graph.as_list && type != std::exchange(last_type, type))
      use_material(kCylinderMaterial, hsv_to_rgb_hook(par.hstart + type * par.hincr, 1, 1));
    if (type == 0 || par.drwksp) draw_cylinder(link.position[i], link.position[j], par.cradius);
  });
}

// False tells the caller that graph mode is off and that nothing was drawn here.
bool draw_graph() {
  if (!par.HVA) return false;
  if (knot_drawing_mode & kCylinderLayer) draw_cylinders_of_graph();
  if (knot_drawing_mode & kBeadLayer) {
    use_material(kBeadMaterial);
    for (int i = 0; i < link.bead_count; ++i) draw_bead(link.position[i], par.bradius);
  }
  if (knot_drawing_mode & kForceLayer)
    for (int i = 0; i < link.bead_count; ++i) draw_arrow(link.position[i], link.force[i], par.fscale);
  return true;
}

// Leaves out the same edges as draw_cylinders_of_graph does.
std::vector<std::pair<int, int>> drawn_edges() {
  std::vector<std::pair<int, int>> edges;
  for_each_edge([&](int i, int j, int type) {
    if (type == 0 || par.drwksp) edges.emplace_back(i, j);
  });
  return edges;
}

// Commands

void graph_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (match_abbrev(word, "matrix"))
    graph.as_list = false;
  else if (match_abbrev(word, "list"))
    graph.as_list = true;
  else if (!word.empty())
    report_message("Unknown parameter, use one of (matrix, list).");
  output_textf("Graph representation is %s.\n", graph.as_list ? "ADJACENCY_LIST" : "ADJACENCY_MATRIX");
}

// Only bead 0 gets a hue here; the next drawing with a matrix hands it on along the edges. Moving
// the beads by graph_forces_step discards the hues.
void cgraph_command(const CommandWords& line) {
  const double start = line.real(1);
  if (line.count() >= 2) par.hincr = line.real(2);
  if (line.count() >= 1) par.hstart = start;
  fit_to_link();
  graph.hues.assign(link.bead_count, kNoHue);
  if (!graph.hues.empty()) graph.hues[0] = par.hstart;
}

/// Rings of 5, 10, 20 ... beads. Every other bead of a ring is joined to the next smaller ring.
void penta_command(const CommandWords& line) {
  if (!in_graph_mode()) return;
  const int levels = line.count() ? line.integer(1) : 3, most = graph.as_list ? kMostListed : kMostInMatrix;
  const bool constrain = match_abbrev(line.word(2), "constrain"), across = match_abbrev(line.word(2), "join");
  if (levels < 1) return report_message("!needs at least one level");
  // The bound of 20 is tested first and keeps the shift within an int. A matrix allows 10 levels
  // with 5115 beads, a list 9 levels with 2555.
  if (levels > 20 || 5 * ((1 << levels) - 1) > most) return report_messagef("!more than %d beads", most);
  if (across && !graph.as_list) return report_message("!`join' needs an adjacency list");
  // Number of beads in all smaller rings, which is also the first bead of this one: 0, 5, 15, 35
  // for levels 0 to 3.
  const auto first = [](int level) { return 5 * ((1 << level) - 1); };
  const int count = first(levels);
  if (!start_graph(random_places(count))) return;
  // Holds the outermost ring in the plane: with 3 levels beads 0 to 14 stay free and 15 to 34 do
  // not. Their z becomes 0 in the first step of the forces.
  if (constrain) graph.last_free = first(levels - 1) - 1;
  for (int level = 0; level < levels; ++level) {
    const int start = first(level), size = 5 << level;
    for (int p = 0; p < size; ++p) {
      const int opposite = (p + size / 2) % size;
      // Of the two beads that face each other only the lower one makes the edge. It has type 1, so
      // `spstr` scales its spring and `drwksp` decides whether it is drawn.
      if (across && level == levels - 1 && p < opposite) {
        output_textf("Making adjacent: (%d, %d).\n", start + p, start + opposite);
        join(start + p, start + opposite, 1);
      }
      join(start + p, start + (p + 1) % size);
      // Rings after the first start at an odd number, so the even beads are those with odd p, and
      // p / 2 runs through the smaller ring once. At level 1, p = 1, 3, 5, 7, 9 are beads 6 to 14
      // joined to 0 to 4.
      if (level && (start + p) % 2 == 0) join(first(level - 1) + p / 2, start + p);
    }
  }
  output_textf("Number of beads is %d.\n", count);
  centre_link();
}

/// Grows chains that end or fork by chance.
struct TreeGrowth {
  double go_on, fork;  ///< below the first number a chain goes on, else below the second it forks
  int most;
  int branches = 0;
  // parents[i] is the bead that i hangs on, always a lower number; bead 0 is the root and has
  // none.
  std::vector<int> parents{-1};

  // Adds at least one bead unless the limit is reached. Each nested call needs a new bead to go
  // deeper, so `most` also bounds the recursion, even when the chances would let the tree grow for
  // ever.
  void grow(int from) {
    double chance;
    do {
      if (std::ssize(parents) >= most) return;
      parents.push_back(from);
      from = int(parents.size()) - 1;
      chance = random_uniform();
    } while (chance < go_on);
    // With go_on 0.5 and fork 0.7, a draw of 0.6 forks here and one of 0.8 ends the chain.
    if (chance >= fork) return;
    ++branches;
    grow(from);
    grow(from);
  }
};

void tree_command(const CommandWords& line) {
  if (!in_graph_mode()) return;
  if (graph.as_list) return report_message("This command only works for MATRIX repr.");
  const double go_on = line.real(1), fork = line.real(2);
  int limit = line.count() < 4 ? 102 : line.integer(4);
  if (limit == 0) limit = link.bead_capacity - 1;
  limit = std::clamp(limit, 3, kMostInMatrix);
  output_textf("Constructing a random tree with P (con, bra) =  (%.3g, %.3g).\n", go_on, fork);
  output_textf("Number of branches at root is %d.  Bead limit set to %d.\n", line.integer(3), limit);
  // The chances are added because TreeGrowth compares one random number with both bounds. The
  // limit is lowered by one, so the default 102 allows 101 beads.
  TreeGrowth tree{go_on, go_on + fork, limit - 1};
  for (int i = 0; i < line.integer(3) && std::ssize(tree.parents) < tree.most; ++i) tree.grow(0);
  const int count = int(tree.parents.size());
  // The tree grows as mere numbers first, since start_graph needs the final count.
  if (!start_graph(random_places(count))) return;
  for (int i = 1; i < count; ++i) join(tree.parents[i], i);
  output_textf("Number of binary branches is %d.\nNumber of beads is %d.\nBranch to bead ratio is %.3g\n",
               tree.branches, count, double(tree.branches) / count);
}

// Files

void write_half(ByteWriter& out, unsigned value) {
  out.write_byte(std::uint8_t(value));
  out.write_byte(std::uint8_t(value >> 8));
}
unsigned read_half(ByteReader& in) {
  const unsigned low = in.read_byte();
  return low | unsigned(in.read_byte()) << 8;
}

/// The place of the pair i < j among all pairs of n beads.
std::size_t pair_index(long i, long j, long n) {
  return std::size_t(i * n - i * (i + 1) / 2 + j - i - 1);
}

/// `coords` in graph mode: shows the graph, and writes the places of the beads to a file.
void graph_write(const CommandWords& line) {
  fit_to_link();
  std::string places;
  for (int i = 0; i < link.bead_count; ++i) {
    const Vector3& p = link.position[i];
    output_textf("%4d: %4g %4g %4g : ", i, p.x, p.y, p.z);
    if (graph.as_list)
      for (const Edge& e : graph.edges[i]) output_textf("%d ", e.bead);
    output_text("\n");
    places += text_printf("%4g %4g %4g\n", p.x, p.y, p.z);
  }
  if (line.count() && !nothing_to_write(link.bead_count) && write_whole_file(line.word(1), places))
    output_textf("Data written to file `%s'.\n", line.word(1).c_str());
}

}  // namespace

void graph_forces_step(int steps) {
  // A call with no steps leaves the colours of `cgraph` alone.
  if (steps > 0) graph.hues.clear();
  fit_to_link();
  for (; steps > 0 && program.running; --steps) {
    if (par.zforce > 0) output_text("z ");
    derive_force_constants();
    apply_graph_forces();
    for (int i = 0; i < link.bead_count; ++i) {
      Vector3 move = force_constants.time_step * link.force[i];
      // Shortens a long move but keeps its direction: a length of 0.5 with max_dr 0.1 is
      // multiplied by 0.2.
      if (const double length = vec_length(move); length > par.max_dr) move *= par.max_dr / length;
      link.position[i] += move;
      // Done after the move, because springs and zforce may just have pushed the bead out of the
      // plane.
      if (i > graph.last_free) link.position[i].z = 0;
    }
    // The first test also keeps the remainder from dividing by zero.
    if (par.dstep < 1 || par.iteration % par.dstep == 0) redisplay_view();
    count_iteration();
  }
}

std::string graph_file_content() {
  fit_to_link();
  const int n = link.bead_count, most = graph.as_list ? kMostListed : kMostInMatrix;
  // This format holds the places alone, without count or edges, so graph_load cannot read it.
  if (par.sformat == 3) {
    std::string text;
    for (int i = 0; i < n; ++i)
      text += text_printf("%f %f %f\n", link.position[i].x, link.position[i].y, link.position[i].z);
    return text;
  }
  const bool crowded = graph.as_list && std::any_of(graph.edges.begin(), graph.edges.end(), [](const auto& edges) {
                         return std::ssize(edges) > kMostNeighbours;
                       });
  if (n > most || crowded) {
    report_message("!the graph is too large for this representation");
    return "";
  }
  output_text(graph.as_list ? "saving as adjacency list...\n" : "saving as adjacency maxtrix...\n");
  ByteWriter out;
  out.write_int_le(std::uint32_t(n));
  if (graph.as_list) {
    for (const auto& edges : graph.edges) {
      write_half(out, unsigned(edges.size()));
      // Bead 35 with type 1 becomes 35 + 4096 = 4131.
      for (const Edge& e : edges) write_half(out, unsigned(e.bead | e.type << 12));
    }
  } else {
    // The file has room for n * n numbers of two bytes, though pair_index fills only the first n *
    // (n - 1) / 2; the rest stays zero. Setting the low byte makes the number 1.
    std::string matrix(std::size_t(n) * n * 2, '\0');
    for_each_edge([&](int i, int j, int) { matrix[2 * pair_index(i, j, n)] = 1; });
    out.text(matrix);
  }
  for (int i = 0; i < n; ++i)
    for (double x : {link.position[i].x, link.position[i].y, link.position[i].z}) out.write_double_le(x);
  return out.release();
}

// Reads everything into local variables and touches link and graph only once the whole file has
// been accepted. The file does not say which kind it is, so the present setting of `graph`
// decides.
bool graph_load(const std::string& path) {
  const std::optional<std::string> content = read_whole_file(path);
  if (!content) return false;
  const auto refuse = [&] {
    const auto [kind, other] = graph.as_list ? std::pair("list", "matrix") : std::pair("matrix", "list");
    return report_failure(
        text_printf("!`%s' holds no adjacency %s; `graph %s' chooses the other kind", path.c_str(), kind, other));
  };
  ByteReader in(*content);
  const std::uint32_t n = in.read_int_le();
  // A listed bead needs at least 2 bytes for its count and 24 for its place. The matrix has a
  // fixed size, so its take below stays within the content.
  const std::size_t least = graph.as_list ? 26 * std::size_t(n) : 2 * std::size_t(n) * n + 24 * std::size_t(n);
  if (n == 0 || n > std::uint32_t(graph.as_list ? kMostListed : kMostInMatrix) || least > in.left()) return refuse();
  std::vector<std::vector<Edge>> edges(n);
  if (graph.as_list) {
    for (auto& list : edges) {
      const unsigned count = read_half(in);
      if (count > kMostNeighbours) return refuse();
      for (unsigned k = 0; k < count; ++k) {
        const unsigned entry = read_half(in);
        if ((entry & 0xfff) >= n) return refuse();
        list.push_back({int(entry & 0xfff), int(entry >> 12)});
      }
    }
  } else {
    const std::string_view matrix = in.take(2 * std::size_t(n) * n);
    for (int i = 0; i < int(n); ++i)
      for (int j = i + 1; j < int(n); ++j) {
        const std::size_t at = 2 * pair_index(i, j, n);
        if (!matrix[at] && !matrix[at + 1]) continue;
        edges[i].push_back({j, 0});
        edges[j].push_back({i, 0});
      }
  }
  std::vector<Vector3> places(n);
  for (Vector3& p : places) p.x = in.read_double_le(), p.y = in.read_double_le(), p.z = in.read_double_le();
  const auto finite = [](const Vector3& p) { return std::isfinite(vec_length2(p)); };
  // Bytes left over are refused as well, which helps to tell the two kinds apart. The squared
  // length is finite only if all three coordinates are.
  if (!in.ok() || in.left() > 0 || !std::all_of(places.begin(), places.end(), finite)) return refuse();
  if (!start_graph(places)) return false;
  // Comes after start_graph, which sets up empty lists for the new beads; these replace them.
  graph.edges = std::move(edges);
  output_textf("Graph loaded from `%s'.\n", path.c_str());
  if (par.afflag) fit_link_to_size(par.afsize);
  if (par.afcentre) centre_link();
  return true;
}

void register_graph_commands() {
  register_command("graph", graph_command);
  register_command("cgraph", cgraph_command);
  register_command("penta", penta_command);
  register_command("tree", tree_command);
  register_belonging({forget_edges, edges_follow, copy_edges, add_edges});
  graph_forces_step_hook = graph_forces_step;
  draw_graph_edges = draw_graph;
  graph_edges = drawn_edges;
  list_graph = graph_write;
}

}  // namespace vortikal
