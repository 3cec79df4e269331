#pragma once

#include "core/link.h"

namespace vortikal {

/// The largest `nsegments` and `ncurve`, also of single components. `3dop maxnseg` and `3dop maxncur` change them.
struct TubeLimits {
  int nsegments = kMostSegments, ncurve = kMostCurve;
};
inline TubeLimits tube_limits;

}  // namespace vortikal
