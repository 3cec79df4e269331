#pragma once

namespace vortikal {

/// Zoos: named collections of knots, apart from the link.
void register_zoo_commands();

}  // namespace vortikal
