#include "core/borrowing.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace vortikal {

Slot<void()> new_link_hook, link_hidden_hook;
HookList<int> scene_settled;

namespace {

const Borrower* present = nullptr;
std::vector<const Borrower*> at_work;

}  // namespace

bool borrow_scene(const Borrower& borrower) {
  if (present == &borrower) return false;
  end_borrowing();
  present = &borrower;
  if (borrower.hides_link) link_hidden_hook();
  return true;
}
const Borrower* scene_borrower() {
  return present;
}

void end_borrowing() {
  // It is forgotten first, since giving back may come here again.
  const Borrower* leaving = std::exchange(present, nullptr);
  if (!leaving) return;
  leaving->give_back();
  if (leaving->hides_link) link_hidden_hook();
}
void end_borrowing(const Borrower& borrower) {
  if (present == &borrower) end_borrowing();
}

void tell_borrower(SceneEvent event) {
  if (std::ranges::find(at_work, nullptr) != at_work.end()) return;
  if (present && present->ends_at & event && std::ranges::find(at_work, present) == at_work.end()) end_borrowing();
  if (event == kNewLink) new_link_hook();
}

OwnWork::OwnWork(const Borrower* borrower) {
  at_work.push_back(borrower);
}
OwnWork::~OwnWork() {
  at_work.pop_back();
}
bool in_own_work() {
  return !at_work.empty();
}

}  // namespace vortikal
