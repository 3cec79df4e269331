#pragma once

namespace vortikal {

/// Registers `blink`, which shows several links in turn, and `view push` and `view pop`, which keep the look of the
/// view for a while.
void register_blinking();

}  // namespace vortikal
