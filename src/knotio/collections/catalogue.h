#pragma once

#include <optional>
#include <string>

namespace vortikal {

// The knots and links of the published tables up to 10 and 9 crossings, and further collections of knot files.

struct TableEntry {
  int crossings, components, number;
  std::string name;  ///< of its knot file: "3.1", "2.2.1"
};
inline constexpr int kTableEntries = 384;
/// Entries count from 1, by components and then by crossings; nothing after a message outside the table.
std::optional<TableEntry> knot_table_name(int index);
/// Which shapes the table's names stand for: 1 smooth, 2 of few sticks, 4 of few equal sticks, 8 on the lattice.
extern int catalogue_kind;

/// Loads by chance one of the shapes with many beads: crossings 3 to 8, kind "c" or "d"; 0 and "a" choose by chance
/// too.
void catalogue_random_pick(int crossings, const std::string& kind);

void register_catalogue_commands();

}  // namespace vortikal
