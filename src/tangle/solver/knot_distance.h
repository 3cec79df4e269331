#pragma once

#include <array>
#include <string>
#include <vector>

#include "core/vector.h"

namespace vortikal {

// Reaction paths: chains of two-bridge knots in which each step changes one crossing. The graph of such steps is drawn
// as a link, one component for each step.

/// What the last request answers: command lines, also after a failure.
extern std::vector<std::string> knot_distance_script;
extern std::string knot_distance_error_text;

namespace KnotDistance {

enum Flag {
  kTellDistances = 2,
  kFindPaths = 8,
  kNeighbours = 16,   ///< a1: the middle slot, a2: how many slots more are looked at
  kShortest = 32,     ///< from a1/a2 to a3/a4
  kSlotNumbers = 64,  ///< a1 and a2 are slots
  kFlat = 128,        ///< the graph lies in rows and isn't relaxed
  kKnotFiles = 256,   ///< the pictures of the knots come from files
  kBiology = 512      ///< the sense of the fractions, for the program outside
};

/// Reads the table of steps at first need. The numbers are a1, a2, flags, a3, a4 and the number of the side files; the
/// text files with the knots' pictures and names go to the folder. Without kShortest or kNeighbours the graph of the
/// first a1 knots is made, with a2 beads for each step.
bool Main(const std::vector<int>& numbers, const std::string& table_path, const std::string& folder);
/// The slots that are one step from a slot.
std::vector<int> neighbours_of_slot(int slot);
/// Works out the whole table, which takes a while, and gives the content of its file.
std::string compute_table();

struct Edge {
  int a, b;
  int colour;  ///< 0 to 7
};
struct Graph {
  std::vector<Edge> edges;
  int root = 0;
  int beads = 5;  ///< of each edge
  bool relax = true;
  int flags = 0;
  std::string word;              ///< "neigh", "spath" or "rpath"
  std::array<int, 4> numbers{};  ///< as they were asked for; in a search for paths the two fractions
  int distance = 0, nodes = 0;
  std::vector<Vector3> places;  ///< of the slots, when the graph isn't relaxed
  int file_number = 0;
  std::string folder;
};
/// False after an error.
bool write_graph_script(const Graph& graph);

/// Appends lines to the script.
void say(const std::string& lines);
/// Forgets the table, so that the next request reads it again. Always false.
bool errorAbort(const std::string& message);

}  // namespace KnotDistance

}  // namespace vortikal
