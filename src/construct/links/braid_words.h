#pragma once

#include <optional>
#include <string>

namespace vortikal {

/// A file and a macro in it that gets the braid word.
struct BraidTeX {
  std::string file, macro;
};

/// Builds the braid of a word such as "c^3aB(cd)^3" in place of the link: one open component a strand, from top to
/// bottom. The quality is 'l' or 's' for round strands, 'c' for few beads, 'r' for lattices. False after a message. The
/// TeX macro is written whatever comes of the word.
bool braid_parse(char quality, int fewest_strings, std::string word, const std::optional<BraidTeX>& tex = {});
/// The same for a word of single generators and '0', in the quality of the last `braid_parse`.
bool braid_to_knot(int strings, const std::string& generators);

}  // namespace vortikal
