#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "tangle/solver/tangle_zoo.h"

namespace vortikal {

class CommandWords;

// Knots that one crossing change turns into another: their lists, trees and graphs.

/// The knots one step from N(p/q) with at most so many crossings; none after a message.
std::vector<Fraction> knots_one_step_from(int p, int q, std::optional<int> most_crossings);
/// The same from the program outside, which answers with the option "rpdata".
bool ask_for_children(int p, int q, int most_crossings);
/// Fills `distZoo` with the knots one step from N(A/B). False after a message.
bool tsolver_load_zoo_dist1();
/// The option "3drpath": draws a graph of steps as a link.
void make_3drpath(const CommandWords& line);
/// The button "Path to unknot".
void tsolver_reaction_path();

/// Pairs of knots whose paths were shown last, at most six.
struct KnotPair {
  int A, B, Z, V;
  bool operator==(const KnotPair&) const = default;
};
extern std::vector<KnotPair> previous_rpath_new;
void memorize_previous_rpath(const KnotPair& pair);
void load_previous_rpath_new(int k);

/// 1: graphs lie flat; 2: they are relaxed in space.
extern int tsolver_distance_graph;
/// The pictures of knots come from the catalogue (1) or are built (2).
extern int ravelix_zoo_kind;
/// "comp" or "uncomp" for the table that outside programs read.
void choose_distance_table(const CommandWords& line);

/// Runs the lines that make a graph of knots the link. Its labels, buttons, look and forces last as long as it does.
void show_path_graph(const std::function<void()>& lines);

/// Looks for the table of distances until it has been found once, and tells where it is.
void findDistanceFile2021();

void register_path_graph_files();

}  // namespace vortikal
