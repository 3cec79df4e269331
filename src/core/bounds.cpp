/*
 * Checks a count while it is still a double, so NaN and values beyond int are refused too.
 */
#include "core/bounds.h"

#include <string>

#include "core/output.h"

namespace vortikal {

bool count_in_bounds(std::string_view what, double count, int least, int most) {
  if (count >= least && count <= most) return true;
  report_messagef("!%s must be from %d to %d, not %.10g", std::string(what).c_str(), least, most, count);
  return false;
}

}  // namespace vortikal
