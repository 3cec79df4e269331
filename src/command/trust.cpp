#include "command/trust.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "command/command.h"
#include "command/parameters.h"
#include "core/output.h"

namespace vortikal {

namespace {

int level_now = 0;
bool file_lines = false, own_lines = false;
/// What the user had set when a file's lines began to run, and what they have left. Where `par` differs from that, it
/// was changed since.
ParameterValues users, lent;
bool all_given_back = false;  // the two agree, also in the options
std::vector<std::function<void(Loan)>> options;

void tell_options(Loan step) {
  for (const auto& option : options) option(step);
}

}  // namespace

int link_number = 1;
HookList<int> after_leaving_link;
void on_loan(std::function<void(Loan)> step) {
  options.push_back(std::move(step));
}

int secure_level() {
  return level_now;
}
bool running_file_lines() {
  return file_lines;
}
bool may_start_programs() {
  return level_now == 0 || report_failure("!not allowed: this line may not start programs");
}
bool may_write_files() {
  return level_now < 2 || report_failure("!not allowed: this line may not write files");
}

SecureScope::SecureScope(int level, bool of_file) : outer_(level_now), outer_file_(file_lines) {
  level_now = std::max(level_now, level);
  file_lines |= level >= 2 && of_file;
  if (outer_ < 2 && level >= 2) before_ = std::make_unique<ParameterValues>(par);
  if (!file_lines || outer_file_) return;
  all_given_back = false;
  const ParameterValues present = par;
  param_give_back(users, lent);
  users = std::exchange(par, present);
  tell_options(Loan::Begins);
}
SecureScope::~SecureScope() {
  if (before_) param_put_back(*before_);
  if (file_lines && !outer_file_) {
    all_given_back = false;
    lent = par;
    tell_options(Loan::Lent);
  }
  level_now = outer_;
  file_lines = outer_file_;
}
void run_with_own_rights(const std::function<void()>& work) {
  const Kept level(level_now, std::min(level_now, 1));
  work();
}
void leave_link() {
  if (file_lines) return;
  ++link_number;
  if (!std::exchange(all_given_back, true)) {
    param_give_back(users, lent);
    lent = users;
    tell_options(Loan::Returned);
  }
  after_leaving_link.run();
}

OwnLines::OwnLines(bool own) : own_(own_lines, own) {}
bool running_own_lines() {
  return own_lines;
}

StoredLine::StoredLine(std::string text)
    : text_(std::move(text)), level_(level_now), own_(own_lines), link_(file_lines ? link_number : 0) {}
bool StoredLine::outlived() const {
  return link_ && link_ != link_number;
}
void StoredLine::run(std::string_view rest) const {
  if (text_.empty()) return;
  if (strangers())
    return report_messagef("!not allowed: `%s' is a stranger's and may not run by itself", text_.c_str());
  run_at_click(rest);
}
void StoredLine::run_at_click(std::string_view rest) const {
  if (text_.empty() || outlived()) return;
  const SecureScope scope(level_, link_ != 0);
  const OwnLines own(own_);
  const std::string line = text_ + std::string(rest);
  if (!strangers()) return execute_command(line);
  const Kept silent(par.silent), verbose(par.verbose);
  execute_command(line);
}

}  // namespace vortikal
