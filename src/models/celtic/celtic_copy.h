#pragma once

namespace vortikal {

/// Traces the Celtic knot and puts it into the link in place of what is there, as an alternating diagram with some
/// height. Refuses what the settings don't allow.
void celtic_copy_to_arena();

}  // namespace vortikal
