// Lists rational tangles by their crossings: "construct tzoo COUNT OFFSET".

#include <cstdio>
#include <cstdlib>
#include <string>

#include "construct/links/constructors.h"
#include "tangle/solver/tangle_zoo.h"

using namespace vortikal;

int main(int count, char** words) {
  std::puts("% Vortikal");
  if (count < 5) {
    std::puts("echo usage: construct tzoo 25 0");
    return 0;
  }
  // Word 3 is the count and word 4 the offset, hence the test for five words above.
  const auto fractions =
      tzoo_generate(int(std::strtol(words[3], nullptr, 10)), int(std::strtol(words[4], nullptr, 10)));
  const std::string path = std::string(words[1]) + "-tangles";
  if (fractions.empty()) return constructor_fails(kTangleZooError);
  std::string pairs;
  for (const auto& [p, q] : fractions) {
    // The file holds bare pairs of ints in the machine's byte order, without a header: with ints
    // of 4 bytes, 25 tangles take 200 bytes. So the command below has to tell their number.
    const int pair[2] = {p, q};
    pairs.append(reinterpret_cast<const char*>(pair), sizeof pair);
  }
  if (!constructor_writes(path, pairs)) return 1;
  std::printf("tsolver tzoo \"%s\" %zu\n", path.c_str(), fractions.size());
}
