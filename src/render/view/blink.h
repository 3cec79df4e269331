#pragma once

namespace vortikal {

/// Registers `blink`, which shows several links in turn.
void register_blinking();

}  // namespace vortikal
