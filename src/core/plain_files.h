#pragma once

#include "core/hooks.h"

namespace vortikal {

/// While it answers true, pipes and devices are neither found nor read: through them a stranger's line could take what
/// the user types.
inline Slot<bool()> only_plain_files;

}  // namespace vortikal
