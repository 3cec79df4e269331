#pragma once

namespace vortikal {

/// `osave` writes the raw arrays of the link in the machine's own byte order, for programs on the same kind of machine.
void register_osave();

}  // namespace vortikal
