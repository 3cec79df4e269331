#include "core/borrowing.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace vortikal {

namespace {

const Borrower* present = nullptr;
std::vector<const Borrower*> at_work;

}  // namespace

bool borrow_scene(const Borrower& borrower) {
  if (present == &borrower) return false;
  end_borrowing();
  present = &borrower;
  return true;
}
const Borrower* scene_borrower() {
  return present;
}

void end_borrowing() {
  // It is forgotten first, since giving back may come here again.
  if (const Borrower* leaving = std::exchange(present, nullptr)) leaving->give_back();
}
void end_borrowing(const Borrower& borrower) {
  if (present == &borrower) end_borrowing();
}

void tell_borrower(SceneEvent event) {
  if (!present || !(present->ends_at & event)) return;
  const bool own = std::ranges::any_of(at_work, [](const Borrower* worker) { return !worker || worker == present; });
  if (!own) end_borrowing();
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
