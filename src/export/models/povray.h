#pragma once

namespace vortikal {

/// The command `povray`: a knot's tube as smooth Bezier patches.
void register_povray_export();

}  // namespace vortikal
