#include "command/lending.h"

#include <memory>
#include <utility>
#include <vector>

#include "command/reset.h"
#include "command/trust.h"
#include "core/belongings.h"
#include "core/borrowing.h"
#include "core/kept.h"
#include "core/parameters.h"

namespace vortikal {

namespace {

std::vector<LentOption> options;

/// Of everything that may be lent, as it is now.
struct Settings {
  Settings() {
    for (const LentOption& option : options) values.push_back(option.get());
  }
  void put_in_force() const;

  ParameterValues parameters = par;
  std::vector<std::any> values;
};

void Settings::put_in_force() const {
  const Settings now;
  par = parameters;
  // These tell of the link.
  par.nbeads = now.parameters.nbeads, par.ncomps = now.parameters.ncomps, par.iteration = now.parameters.iteration;
  if (par.auto_colour) par.hincr = now.parameters.hincr;
  par.dirty = now.parameters.dirty, par.locdirty = now.parameters.locdirty;
  for (std::size_t k = 0; k < options.size(); ++k)
    if (!options[k].same(values[k], now.values[k])) options[k].set(values[k]);
}

/// Where `from` has what `lent` has, `users` takes its place.
ParameterValues with_users(const ParameterValues& from, const ParameterValues& lent, const ParameterValues& users) {
  ParameterValues result = from;
#define PARAMETER(member, kind, setter, start, name, meaning) \
  if (from.member == lent.member) result.member = users.member;
#define SECOND_NAME(member, kind, setter, name, meaning)
#include "core/parameters.def"
#undef PARAMETER
#undef SECOND_NAME
  return result;
}

struct Loan {
  Settings users, lent = users;
  Settings last = users;   ///< of the link, when it was seen last
  bool of_answer = false;  ///< that a stranger's line shows in place of the link
};
std::shared_ptr<Loan> links_own;  ///< goes with the link, and all its copies share it
std::shared_ptr<Loan> in_force;
bool links_lines = false;
bool strangers_lines = false;  ///< the link's lines are, also while the program works for them with its own rights

/// What the user has without the link.
Settings users_settings(const Loan& loan) {
  Settings users;
  users.parameters = with_users(users.parameters, loan.lent.parameters, loan.users.parameters);
  for (std::size_t k = 0; k < options.size(); ++k)
    users.values[k] = options[k].left(users.values[k], loan.lent.values[k], loan.users.values[k]);
  return users;
}

void give_back() {
  const std::shared_ptr<Loan> loan = std::exchange(in_force, nullptr);
  if (!loan) return;
  if (links_lines) loan->lent = {};
  loan->users = users_settings(*loan);
  loan->users.put_in_force();
  if (!strangers_lines) return void(links_lines = false);  // what the lines do now is the user's
  in_force = std::make_shared<Loan>();
  in_force->of_answer = true;
}

/// Only what the link had otherwise than the user.
void lend_again() {
  Loan& loan = *links_own;
  const Settings now;
  Settings own = loan.last;
  own.parameters = with_users(own.parameters, loan.users.parameters, now.parameters);
  for (std::size_t k = 0; k < options.size(); ++k)
    if (options[k].same(own.values[k], loan.users.values[k])) own.values[k] = now.values[k];
  own.put_in_force();
  loan.users = now;
  loan.lent = {};
  in_force = links_own;
}

bool link_is_hidden() {
  const Borrower* borrower = scene_borrower();
  return borrower && borrower->hides_link;
}
void settle() {
  if (link_is_hidden()) {
    if (!in_force || !in_force->of_answer) give_back();
    return;
  }
  if (!links_own) return;
  if (in_force != links_own) {
    give_back();
    lend_again();
  }
  links_own->last = {};
}

}  // namespace

int link_number = 1;
HookList<int> after_leaving_link;

void add_lent_option(LentOption option) {
  options.push_back(std::move(option));
}

LinkSettings::LinkSettings() : outer_(std::exchange(links_lines, true)) {
  if (outer_) return;
  strangers_lines |= secure_level() >= 2;
  if (in_force)
    in_force->users = users_settings(*in_force);
  else
    in_force = std::make_shared<Loan>();
}
LinkSettings::~LinkSettings() {
  links_lines = outer_;
  if (outer_) return;
  strangers_lines = false;
  if (!in_force) return;
  in_force->lent = in_force->last = {};
  in_force->of_answer &= link_is_hidden();
  if (!in_force->of_answer) links_own = in_force;
}
bool running_links_lines() {
  return links_lines;
}
void make_link_with_settings(const std::function<bool()>& lines) {
  const Kept users(links_lines, false);
  leave_link();
  bool good = false;
  {
    const Kept strangers(strangers_lines);
    const LinkSettings own;
    good = lines();
  }
  if (good) return;
  give_back();
  links_own = nullptr;
}

void leave_link() {
  if (links_lines) return;
  ++link_number;
  give_back();
  after_leaving_link.run();
}
void hide_link_settings() {
  give_back();
}

void register_lending() {
  new_link_hook = leave_link;
  link_hidden_hook = settle;
  Belonging loan = link_value<links_own>();
  loan.add = [](const std::any& copy, int first_bead) {
    const auto& added = std::any_cast<const std::shared_ptr<Loan>&>(copy);
    if (first_bead == 0 || added == in_force) links_own = added;  // those of a file that joins the link stay
  };
  register_belonging(loan);
  add_reset_hook(ResetStep::DrawingMode, [] { links_own = nullptr; });  // the link stays, and looks like any other
  scene_settled.add(0, settle);
}

}  // namespace vortikal
