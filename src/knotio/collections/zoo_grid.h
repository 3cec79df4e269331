#pragma once

#include <optional>
#include <string>

namespace vortikal {

/// What a grid of small pictures in the view window shows, by number from 1 on.
struct ZooSource {
  int entries;   ///< random grids choose from so many
  bool endless;  ///< there are more behind them
  /// Makes an entry the link and gives its caption; nothing when there is none.
  std::optional<std::string> (*show)(int entry);
  /// The user has clicked it.
  void (*choose)(int entry);
  std::string (*prompt)();
};
struct ZooRequest {
  int first, rows, columns, layout;
};
/// Fills the view window with the entries from `first` on, or with random ones for a first entry below 1. A click then
/// chooses one; anything else brings the link back. Layout 0: 5 x 5 random ones, 1: 5 x 5, 2: as many columns as rows.
void zoo_grid_start(const ZooSource& source, const ZooRequest& request);
/// The same with the knots of the catalogue, and with torus knots.
void zoo_grid_start_table(const ZooRequest& request);
void zoo_grid_start_built(const ZooRequest& request);
extern int zoo_show_labels;  ///< each picture has a caption
/// The pictures on show are drawn anew.
void zoo_labels_switched();

void register_zoo_grid();

}  // namespace vortikal
