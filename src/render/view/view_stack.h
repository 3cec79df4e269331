#pragma once

namespace vortikal {

/// Registers `view`, whose `push` and `pop` keep the look of the view for a while.
void register_view_stack();

}  // namespace vortikal
