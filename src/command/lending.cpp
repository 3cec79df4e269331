#include "command/lending.h"

#include <memory>
#include <utility>
#include <vector>

#include "command/parameters.h"
#include "command/reset.h"
#include "command/trust.h"
#include "core/belongings.h"
#include "core/borrowing.h"
#include "core/kept.h"

namespace vortikal {

Slot<void(const std::function<void()>& work)> without_glasses;

namespace {

std::vector<LentOption> options;

ParameterValues parameters_now() {
  ParameterValues now;
  without_glasses([&] { now = par; });
  return now;
}

/// Of everything that may be lent, as it is now.
struct Settings {
  Settings() {
    for (const LentOption& option : options) values.push_back(option.get());
  }
  void put_in_force(bool strangers) const;
  /// What has changed since `before` stays, and all else is as `other` has it.
  Settings merged_with(const Settings& before, const Settings& other) const;

  ParameterValues parameters = parameters_now();
  std::vector<std::any> values;
};

void Settings::put_in_force(bool strangers) const {
  const Settings now;
  without_glasses([&] {
    const ParameterValues old = par;
    par = parameters;
    if (strangers) param_put_back(old);
    par.silent = old.silent, par.verbose = old.verbose;  // whoever mutes the program gives it back by himself
    // These tell of the link.
    par.nbeads = old.nbeads, par.ncomps = old.ncomps, par.iteration = old.iteration;
    if (par.auto_colour) par.hincr = old.hincr;
    par.dirty = old.dirty, par.locdirty = old.locdirty;
  });
  for (std::size_t k = 0; k < options.size(); ++k)
    if (!options[k].same(values[k], now.values[k])) options[k].set(values[k]);
}
Settings Settings::merged_with(const Settings& before, const Settings& other) const {
  Settings result = *this;
#define PARAMETER(member, kind, setter, start, name, meaning) \
  result.parameters.member = merged(parameters.member, before.parameters.member, other.parameters.member);
#define SECOND_NAME(member, kind, setter, name, meaning)
#include "core/parameters.def"
#undef PARAMETER
#undef SECOND_NAME
  for (std::size_t k = 0; k < options.size(); ++k)
    result.values[k] = options[k].merged(values[k], before.values[k], other.values[k]);
  return result;
}

struct Loan {
  bool of_answer = false;  ///< that hides the link
  bool strangers = false;  ///< what only the user sets is never lent
  Settings users = {}, links = users;

  /// What has changed since the link's were noted is the user's.
  void note() {
    const Settings now;
    users = now.merged_with(links, users);
    links = now;
  }
};
std::shared_ptr<Loan> links_own;  ///< goes with the link, and all its copies share it
std::shared_ptr<Loan> in_force;
LinesOf running = LinesOf::User;
bool in_row = false;  ///< the lines share a loan

void give_back() {
  const std::shared_ptr<Loan> loan = std::exchange(in_force, nullptr);
  if (!loan) return;
  if (running != LinesOf::User) loan->links = {};  // so far
  loan->note();
  loan->users.put_in_force(loan->strangers);
}
void lend(const std::shared_ptr<Loan>& loan) {
  in_force = loan;
  if (!in_force) return;
  const Settings now;
  in_force->links.merged_with(in_force->users, now).put_in_force(in_force->strangers);
  in_force->users = now;
  in_force->links = {};
}

bool link_is_hidden() {
  const Borrower* borrower = scene_borrower();
  return borrower && borrower->hides_link;
}
/// What is shown now decides whose settings are in force.
void settle() {
  if (running != LinesOf::User) return;
  const Borrower* borrower = scene_borrower();
  const bool outlasts_link = borrower && !(borrower->ends_at & kNewLink);  // such a page keeps a look of the user's
  if (link_is_hidden() ? in_force && in_force->of_answer : !outlasts_link && in_force == links_own) return;
  give_back();
  if (!link_is_hidden() && !outlasts_link) lend(links_own);
}

void begin_lines(LinesOf whose) {
  if (in_force) in_force->note();  // a copy, so that the link's own stay as they are if it is hidden now
  in_force = in_force ? std::make_shared<Loan>(*in_force) : std::make_shared<Loan>();
  in_force->of_answer |= whose == LinesOf::Answer;
  in_force->strangers |= in_row || secure_level() >= 2;
}
void end_lines(LinesOf whose) {
  if (!in_force) return;
  in_force->links = {};
  in_force->of_answer &= link_is_hidden();
  if (whose == LinesOf::Link && !in_force->of_answer) links_own = in_force;
}

}  // namespace

int link_number = 1;
HookList<int> after_leaving_link;

void add_lent_option(LentOption option) {
  options.push_back(std::move(option));
}

LinkSettings::LinkSettings(LinesOf whose) : outer_(std::exchange(running, whose)) {
  if (outer_ == LinesOf::User) begin_lines(whose);
}
LinkSettings::~LinkSettings() {
  const LinesOf whose = std::exchange(running, outer_);
  if (outer_ == LinesOf::User) end_lines(whose);
}
LinesInRow::LinesInRow() : in_row_(in_row, running == LinesOf::User) {}
bool running_links_lines() {
  return running == LinesOf::Link;
}
void run_with_own_settings(LinesOf whose, const std::function<bool()>& lines) {
  if (in_row) end_lines(running);  // the lines before have set it for the link
  give_back();
  {
    const Kept asker(running, LinesOf::User);
    const Kept row(in_row, false);
    end_borrowing();  // also a page that a stranger's line sends away gives back to the user
    whose == LinesOf::Link ? leave_link() : give_back();
    std::shared_ptr<Loan> links_before;
    bool good = false;
    {
      const LinkSettings own(whose);
      good = lines();
      links_before = links_own;
    }
    if (!good) links_own = links_before;
    settle();
  }
  if (running != LinesOf::User && !in_force) in_force = std::make_shared<Loan>();  // the asker's lines go on
}

void leave_link() {
  if (running == LinesOf::Link) return;
  ++link_number;
  give_back();
  after_leaving_link.run();
}
void hide_link_settings() {
  give_back();
}
void change_users_settings(const std::function<void()>& change) {
  const std::shared_ptr<Loan> present = in_force;
  give_back();
  change();
  lend(present);
}
ParameterValues links_parameters() {
  if (running != LinesOf::Link && links_own && in_force != links_own) return links_own->links.parameters;
  if (in_force && in_force->of_answer) return in_force->users.parameters;
  return parameters_now();
}

template <class T>
void correct_parameter(T ParameterValues::*parameter, T value) {
  const T old = std::exchange(par.*parameter, value);
  if (in_force && in_force->links.parameters.*parameter == old) in_force->links.parameters.*parameter = value;
}
template void correct_parameter(int ParameterValues::*, int);
template void correct_parameter(double ParameterValues::*, double);

void register_lending() {
  new_link_hook = leave_link;
  settle_scene_hook = settle;
  Belonging loan = link_value<links_own>();
  loan.add = [](const std::any& copy, int first_bead) {
    const auto& added = std::any_cast<const std::shared_ptr<Loan>&>(copy);
    if (first_bead == 0 || added == in_force) links_own = added;  // those of a file that joins the link stay
  };
  register_belonging(loan);
  add_reset_hook(ResetStep::Borrowers, [] { links_own = nullptr; });  // the link stays, and looks like any other
}

}  // namespace vortikal
