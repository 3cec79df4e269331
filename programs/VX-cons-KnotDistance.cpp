// Finds reaction paths of two-bridge knots. As the constructor of the tangle solver it gets CALLER, two numbers, the
// path of the table of steps, a folder for side files, the flags and up to three numbers more; flag 1 asks for the
// knots one step from the first one's fraction, for `tsolver rpdata`. "VX-cons-KnotDistance table FILE" writes the
// table, packed if the name ends in ".lzwe".

#include <cstdio>
#include <cstdlib>
#include <string>
#include <string_view>

#include "construct/links/constructors.h"
#include "core/files.h"
#include "core/output.h"
#include "core/strings.h"
#include "knotio/objects/lzw.h"
#include "tangle/solver/knot_distance.h"
#include "tangle/solver/knot_list.h"
#include "tangle/solver/rational.h"

using namespace vortikal;

namespace {

int write_table(const char* path) {
  const std::string table = KnotDistance::compute_table();
  const auto content = has_extension(".lzwe", path) ? lzwe_content(table) : table;
  return content && write_whole_file(path, *content) ? 0 : 1;
}

}  // namespace

int main(int count, char** words) {
  if (count == 3 && std::string_view(words[1]) == "table") return write_table(words[2]);
  std::puts("% Vortikal");
  const auto number = [&](int i) { return i < count ? int(std::strtol(words[i], nullptr, 10)) : 0; };
  if (number(3) != kConstructorCaller || count < 9) {
    std::puts("echo usage: ravelix 3drpath 12");
    return 0;
  }
  const int p = number(4), q = number(5), flags = number(8);
  const bool paths = flags & KnotDistance::kFindPaths;
  if (flags & KnotDistance::kBiology) tangle_sense = TangleSense::Biology;
  const OutputCapture unheard;  // on standard output a message would be taken for a command
  const bool good = KnotDistance::Main({p, q, flags, number(9), number(10), number(11)}, words[6], words[7]);
  for (const std::string& line : knot_distance_script) std::puts(line.c_str());
  const std::string error = string_trim(knot_distance_error_text);
  if (!error.empty()) return constructor_fails(error);
  if (!good || paths) return 0;

  // The neighbours go into a file. For a tree they have no more crossings than its root.
  const std::string path = std::string(words[1]) + "-knots";
  const int slot = check_for_rational(p, q);
  if (slot < 0) return constructor_fails(text_printf("rational knot %d/%d not found in database", p, q));
  std::string pairs;
  int found = 0;
  for (int k : KnotDistance::neighbours_of_slot(slot)) {
    const KnotSlot& knot = RationalKnotList()[std::size_t(k)];
    if ((flags & 1) && knot.crossings > number(9)) continue;
    const int pair[2] = {knot.p, knot.q};
    pairs.append(reinterpret_cast<const char*>(pair), sizeof pair);
    ++found;
  }
  if (!constructor_writes(path, pairs)) return 1;
  if (flags & 1)
    std::printf("tsolver rpdata %d %d 0 %d \"%s\"\n", p, q, found, path.c_str());
  else
    std::printf("tsolver distances \"%s\" %d\n", path.c_str(), found);
}
