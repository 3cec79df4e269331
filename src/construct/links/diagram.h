#pragma once

namespace vortikal {

/// `diagram`: the knot of a Dowker code, drawn by an outside constructor.
void register_diagram_command();

}  // namespace vortikal
