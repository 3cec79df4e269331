/*
 * Lends the scene to one borrower at a time and takes it back when another comes or an event that
 * it names occurs. `present` is who has it; `at_work` is a stack of own work in progress, where an
 * entry shields its borrower and a null one silences events and settling altogether.
 */
#include "core/borrowing.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace vortikal {

Slot<void()> new_link_hook, settle_scene_hook;

namespace {

const Borrower* present = nullptr;
std::vector<const Borrower*> at_work;

bool nobody_notices() {
  return std::ranges::find(at_work, nullptr) != at_work.end();
}

}  // namespace

bool borrow_scene(const Borrower& borrower) {
  if (present == &borrower) return false;
  end_borrowing();
  present = &borrower;
  settle_scene();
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
  settle_scene();
}
void end_borrowing(const Borrower& borrower) {
  if (present == &borrower) end_borrowing();
}

void tell_borrower(SceneEvent event) {
  if (nobody_notices()) return;
  if (present && present->ends_at & event && std::ranges::find(at_work, present) == at_work.end()) end_borrowing();
  if (event == kNewLink) new_link_hook();
}

void settle_scene() {
  if (!nobody_notices()) settle_scene_hook();
}

OwnWork::OwnWork(const Borrower* borrower) {
  at_work.push_back(borrower);
}
OwnWork::~OwnWork() {
  // Popped before settling, since a null entry still on the stack would make `settle_scene` do
  // nothing.
  at_work.pop_back();
  settle_scene();
}
bool in_own_work() {
  return !at_work.empty();
}

}  // namespace vortikal
