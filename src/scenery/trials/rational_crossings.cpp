/*
 * Counts the crossings of a rational tangle with Euclid's algorithm, and builds the tangle in
 * lowest terms to compare by eye.
 */
#include "scenery/trials/rational_crossings.h"

#include <cstdlib>
#include <utility>

#include "command/command.h"
#include "core/output.h"

namespace vortikal {

int rational_nxings(int p, int q) {
  if (p == 0 && q == 0) {
    report_message("!Nxings (0, 0) called");
    return 0;
  }
  // In 64 bits, where the smallest int has a magnitude.
  long a = std::labs(q), b = std::labs(p);
  if (a == 0 || b == 0 || (a == 1 && b == 1)) return 0;
  long sum = 0;
  // 7/3 gives 7 / 3 = 2, then 3 / 1 = 3, together 5. For 3/7 the first quotient is 0 and the rest
  // is the same.
  for (; a != 0; b = std::exchange(a, b % a)) sum += b / a;
  return int(sum);
}

void nxings_test(int p, int q) {
  long a = p, b = q;
  while (b != 0) a = std::exchange(b, a % b);
  const long numerator = a == 0 ? 0 : p / a, denominator = a == 0 ? 0 : q / a;
  execute_commandf("tangle (%ld/%ld)", numerator, denominator);
  output_textf("%ld/%ld:  nxings is %d\n", numerator, denominator, rational_nxings(int(numerator), int(denominator)));
}

}  // namespace vortikal
