#pragma once

#include <functional>
#include <vector>

/// Stands before a function whose loops the compiler turns into vector code: it is compiled for several generations of
/// processors, and the program takes the best one when it starts.
#if defined(__x86_64__) && defined(__GNUC__) && !defined(__clang__)
#define FOR_ALL_PROCESSORS __attribute__((target_clones("arch=x86-64-v4", "arch=x86-64-v3", "default")))
#else
#define FOR_ALL_PROCESSORS
#endif

namespace vortikal {

/// Calls body(i) for i = 0 to count - 1 on all processor cores, in no fixed order, and returns when all are done. With
/// less than some ten microseconds of work it isn't worth it; then the calls are made here, one by one. They may not
/// print, touch the same data or call this function again. An exception ends the rest and is thrown here, also the one
/// of a user's interrupt.
void parallel_for(int count, const std::function<void(int)>& body, bool worth_it = true);
/// The sum of term(i), made in the same way. It doesn't depend on the number of cores.
template <class Sum, class Term>
Sum parallel_sum(int count, Term term, bool worth_it = true) {
  std::vector<Sum> terms(count);
  parallel_for(
      count, [&](int i) { terms[i] = term(i); }, worth_it);
  Sum sum{};
  for (const Sum& t : terms) sum += t;
  return sum;
}

}  // namespace vortikal
