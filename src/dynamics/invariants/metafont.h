#pragma once

namespace vortikal {

/// `mf`: the diagram of a knot, seen along z, as a character of a METAFONT source.
void register_metafont_command();

}  // namespace vortikal
