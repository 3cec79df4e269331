#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "core/hooks.h"
#include "core/kept.h"
#include "core/parameters.h"

namespace vortikal {

// What a line may do. Level 0: everything. Level 1, of `-secure`: nothing starts a program, a shell or a plug-in. Level
// 2, of a stranger's lines from knot files, other programs and the current folder: only commands and parameters that
// are marked as harmless work, nothing writes files, and nothing runs by itself.

int secure_level();
/// Whether the line that runs came with a knot file. What it sets and binds then ends with the file's link.
bool running_file_lines();
/// False after a message that begins with '!'.
bool may_start_programs();
bool may_write_files();

/// Raises the level while it lives, and never lowers it. When level 2 ends, the parameters that only the user sets are
/// as they were before, whatever a harmless command has done to them. The lines of level 2 are a knot file's, unless it
/// is said that they are not.
class SecureScope {
 public:
  explicit SecureScope(int level, bool of_file = secure_level() < 2 || running_file_lines());
  ~SecureScope();
  SecureScope(const SecureScope&) = delete;
  SecureScope& operator=(const SecureScope&) = delete;

 private:
  int outer_;
  bool outer_file_;
  std::unique_ptr<const ParameterValues> before_;  ///< of whoever let the stranger's lines run
};

/// For the program's own lines behind a harmless command, with no word of a stranger's in them: they may do all but
/// start programs.
void run_with_own_rights(const std::function<void()>& work);

/// The user, and no line of a file, makes or loads another link or resets: the parameters that the file's lines have
/// set get his values back.
void leave_link();
extern int link_number;  ///< changes then
/// Drops the lines that are outlived then.
extern HookList<int> after_leaving_link;

enum class Loan { Begins, Lent, Returned };
void on_loan(std::function<void(Loan)> step);
/// A module's option that a knot file's lines may set: like a parameter it gets the user's value back.
template <class T>
void lend_to_files(T& option) {
  on_loan([&option, users = option, lent = option](Loan step) mutable {
    if (step == Loan::Lent) return void(lent = option);
    const bool untouched = option == lent;
    if (step == Loan::Begins && !untouched) users = option;
    if (step == Loan::Returned && untouched) option = users;
    if (step == Loan::Returned) lent = users;
  });
}

/// While it lives, the lines that run are the program's own (true) or somebody else's.
class OwnLines {
 public:
  explicit OwnLines(bool own = true);

 private:
  Kept<bool> own_;
};
bool running_own_lines();

/// A command line kept for later. It runs under the level that it was stored under.
class StoredLine {
 public:
  StoredLine() = default;
  StoredLine(std::string text);
  const std::string& text() const { return text_; }
  bool empty() const { return text_.empty(); }
  bool strangers() const { return level_ >= 2; }
  /// It came with a link that the user has left.
  bool outlived() const;
  /// That link is the present one again.
  void revive() {
    if (link_) link_ = link_number;
  }
  bool operator==(const StoredLine&) const = default;
  /// For timers, events and whatever else runs it unasked: a stranger's line is refused. The rest, such as " 3 4", is
  /// put behind the text.
  void run(std::string_view rest = {}) const;
  /// For the user's click or key, and where a line names it.
  void run_at_click(std::string_view rest = {}) const;

 private:
  std::string text_;
  int level_ = 0;
  bool own_ = false;
  int link_ = 0;  // that a file's line came with
};

}  // namespace vortikal
