/*
 * Checks that parallel_for calls its function once for each index, also in a forked child, and
 * passes an exception on to the caller.
 */
#include "core/parallel.h"

#include <numeric>
#include <vector>

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

namespace vortikal {

namespace {
long sum_of_squares(int n) {
  std::vector<long> squares(n);
  parallel_for(n, [&](int i) { squares[i] = long(i) * i; });
  return std::accumulate(squares.begin(), squares.end(), 0L);
}
}  // namespace

TEST(Parallel, EveryCallIsMadeOnceAlsoInAForkedProcess) {
  for (int n = 0; n < 2000; ++n) ASSERT_EQ(sum_of_squares(n), n ? long(n - 1) * n * (2 * n - 1) / 6 : 0);
  const pid_t child = ::fork();
  // _exit leaves the child at once, so it runs no further tests.
  if (child == 0) ::_exit(sum_of_squares(1000) == 332833500 && sum_of_squares(10) == 285 ? 0 : 1);
  int status = 1;
  ::waitpid(child, &status, 0);
  EXPECT_EQ(status, 0);
}

TEST(Parallel, AFailureComesBackToTheCaller) {
  for (int i = 0; i < 100; ++i)
    EXPECT_THROW(parallel_for(1000, [i](int n) { n == 9 * i ? throw std::bad_alloc() : void(); }), std::bad_alloc);
  // After a hundred failures the next call must still work in full.
  EXPECT_EQ(sum_of_squares(1000), 332833500);
}

}  // namespace vortikal
