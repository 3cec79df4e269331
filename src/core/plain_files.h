#pragma once

#include "core/hooks.h"

namespace vortikal {

/// While it answers true, a stranger's line runs. Pipes and devices are neither found nor read then: it could take from
/// them what the user types. `may_be_read` tells which files are.
inline Slot<bool()> only_plain_files;

}  // namespace vortikal
