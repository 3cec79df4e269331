#pragma once

namespace vortikal {

/// All lights as at the start: only light 0 is on, white, from the front.
void reset_lights();
void set_light_enabled(int light, bool on);

void register_lights();

}  // namespace vortikal
