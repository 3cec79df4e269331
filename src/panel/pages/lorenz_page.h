#pragma once

namespace vortikal {

/// The page with the start point and the parameters of Lorenz knots.
void register_lorenz_page();

}  // namespace vortikal
