#pragma once

#include <optional>
#include <string>
#include <vector>

#include "core/hooks.h"
#include "dynamics/measures/crossings.h"

namespace vortikal {

/// The code that `dowker` prints of the link in the present projection, without a word on the console; empty when the
/// link is not fit for it. The summary is "3 crossings   writhe 3" in the form "%d crossing%c   writhe %d".
std::string dowker_code_string(std::string* summary = nullptr);
/// The same with the code shown on the console.
std::string dowker_code_into();
/// The extended Gauss code in place of it, also without a word.
std::string gauss_code_string();
/// Prints the present code and records nothing.
void show_knot_code();
/// Whether every code is also written to files of codes.
bool code_files_open();

/// The number of bridges of the diagram that the link would have with its beads at these places, seen along z.
int count_bridges(const std::vector<Vector3>& positions);
/// The extended Gauss code of a diagram.
std::string gauss_code(XingList list);
/// Numbers the passages in the order of a walk along all components.
void label_passages(XingList& list);
/// In a knot's diagram one label of each crossing is odd and one even. False after a message when it isn't so.
bool parity_is_good(const XingList& list);
/// Whether j lies within w of i on a cycle of n numbers.
bool in_cyclic_window(int i, int j, int n, int w);

// What the texts of the view window add: two labels beside each crossing, when wanted.

struct XingLabel {
  int sign, number;
  double angle;        ///< the label stands in this direction from the crossing
  double over, under;  ///< the points of the link that cross, as `knot_point_at` counts
};
/// Twice the linking number, the twist and the writhe of a ribbon.
struct RibbonNumbers {
  int lk = 0, tw = 0, wr = 0;
};
extern Slot<bool()> xing_labels_wanted;
extern Slot<void(const std::vector<XingLabel>&, const std::optional<RibbonNumbers>&)> show_xing_labels;
/// The pass phrase that `dowker -pinfo` puts into its file; empty for none.
extern Slot<std::string()> entangling_phrase;

void register_knot_code_commands();

}  // namespace vortikal
