#pragma once

namespace vortikal {

/// `asmsetup` and `asmovie`: another program renders a spun knot while it turns in four dimensions.
void register_spun_movie();

}  // namespace vortikal
