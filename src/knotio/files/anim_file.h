#pragma once

namespace vortikal {

/// `anout` writes the link as a chain of nested groups, one for each stick, for programs that animate them.
void register_anim_command();

}  // namespace vortikal
