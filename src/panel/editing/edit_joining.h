#pragma once

namespace vortikal {

/// Two open ends that lie near each other on the screen while one of them is moved. Letting go joins them.
struct JoinCandidate {
  int a = -1, b = -1;
  explicit operator bool() const { return a >= 0; }
};
extern JoinCandidate join_candidate;

/// Looks for an end near those of the component under the mouse.
void find_join_candidate();
/// Joins the two that lie near each other now, and forgets them.
void join_candidate_ends();

}  // namespace vortikal
