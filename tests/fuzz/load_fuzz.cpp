// A fuzzer of what `load` and `sequence` read. Configure with -DVORTIKAL_FUZZ=ON and clang 16 or later, then start it
// with a folder of knot files.

#include <cstdint>
#include <cstdlib>
#include <string>
#include <string_view>

#include "app/startup.h"
#include "core/link.h"
#include "knotio/collections/sequence_file.h"
#include "knotio/files/read_knot.h"
#include "knotio/objects/snapshots.h"

using namespace vortikal;

extern "C" int LLVMFuzzerInitialize(int*, char***) {
  start_program_core();
  par.silent = 1;
  return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  const std::string_view file(reinterpret_cast<const char*>(data), size);
  if (file.find("COMM") != file.npos) return 0;  // a command line may take any time
  load_knot_text(file);
  load_knot_text(file, "combine");
  snapshot_clear_all();
  SequenceFile sequence{std::string(file)};
  while (sequence.next()) continue;
  const LinkModel& link = vortikal::link;  // hides the function of <unistd.h>
  int next = 0;
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    if (c.first != next || c.last < c.first) std::abort();
    next = c.last + 1;
    for (int b = c.first; b <= c.last; ++b)
      if (link.next[b] != (b == c.last ? c.first : b + 1) || !(vec_length(link.position[b]) < 1e200)) std::abort();
  }
  if (next != link.bead_count || par.nbeads != next) std::abort();
  return 0;
}
