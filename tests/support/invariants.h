#pragma once

namespace vortikal {

/// The linking number of two components, and the determinant of the whole link, from the crossings seen along a
/// direction in general position. Written from the definitions, apart from the program's own crossing code.
int linking_number(int a, int b);
int link_determinant();

}  // namespace vortikal
