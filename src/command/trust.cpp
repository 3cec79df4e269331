/*
 * Keeps the secure level and the mark of the program's own lines, which the scope classes change
 * for as long as a line runs. A StoredLine notes both when it is made, along with the link it came
 * with, and brings them back into force when it runs.
 */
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
bool own_lines = false;

}  // namespace

int secure_level() {
  return level_now;
}
bool may_start_programs() {
  return level_now == 0 || report_failure("!not allowed: this line may not start programs");
}
bool may_write_files() {
  return level_now < 2 || report_failure("!not allowed: this line may not write files");
}

SecureScope::SecureScope(int level, bool of_link) : outer_(level_now) {
  level_now = std::max(level_now, level);
  // Only the step from below 2 up to 2 takes a copy; scopes nested inside level 2 have none and
  // put nothing back.
  if (outer_ < 2 && level >= 2) before_ = std::make_unique<ParameterValues>(par);
  if (of_link) settings_.emplace();
}
SecureScope::~SecureScope() {
  if (before_) param_put_back(*before_);
  settings_.reset();
  level_now = outer_;
}
void run_with_own_rights(const std::function<void()>& work) {
  // Level 2 becomes 1, while 0 and 1 stay as they are.
  const Kept level(level_now, std::min(level_now, 1));
  work();
}
OwnLines::OwnLines(bool own) : own_(own_lines, own) {}
bool running_own_lines() {
  return own_lines;
}

StoredLine::StoredLine(std::string text)
    : text_(std::move(text)), level_(level_now), own_(own_lines), link_(running_links_lines() ? link_number : 0) {}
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
  // The stricter level counts: a line stored at 0 but run from level 2 stays at 2.
  const SecureScope scope(level_, link_ != 0);
  const OwnLines own(own_);
  const std::string line = text_ + std::string(rest);
  if (!strangers()) return execute_command(line);
  const Kept silent(par.silent), verbose(par.verbose);
  execute_command(line);
}

}  // namespace vortikal
