#pragma once

#include <functional>

namespace vortikal {

/// Calls body(i) for i = 0 to count - 1 on all processor cores, in no fixed order, and returns when all are done. For
/// work of some ten microseconds or more in all. The calls may not print, touch the same data or call this function
/// again. A sum over them must not depend on the number of cores: let each i fill a place of its own and add these up
/// afterwards.
void parallel_for(int count, const std::function<void(int)>& body);

}  // namespace vortikal
