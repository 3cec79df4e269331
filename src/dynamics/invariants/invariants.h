#pragma once

namespace vortikal {

/// Registers what tells knots apart by their diagrams: polynomials, codes and names.
void register_invariant_modules();

}  // namespace vortikal
