#pragma once

#include "command/command.h"

namespace vortikal {

/// `load chrom FILE.fa [STEP [MAX [A C G T]]]`: the letters of a nucleotide sequence as steps through space. False
/// after a message, and the link is as it was.
bool sequence_walk_load(const CommandWords& line);

}  // namespace vortikal
