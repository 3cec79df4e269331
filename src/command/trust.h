#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "command/lending.h"
#include "core/kept.h"
#include "core/parameters.h"

namespace vortikal {

// What a line may do. Level 0: everything. Level 1, of `-secure`: nothing starts a program, a shell or a plug-in. Level
// 2, of a stranger's lines from knot files, other programs and the current folder: only commands and parameters that
// are marked as harmless work, nothing writes files, and nothing runs by itself.

int secure_level();
/// False after a message that begins with '!'.
bool may_start_programs();
bool may_write_files();

/// Raises the level while it lives, and never lowers it. When level 2 ends, the parameters that only the user sets are
/// as they were before, whatever a harmless command has done to them. The lines of level 2 are a knot file's, unless it
/// is said that they are not.
class SecureScope {
 public:
  explicit SecureScope(int level, bool of_link = secure_level() < 2 || running_links_lines());
  ~SecureScope();
  SecureScope(const SecureScope&) = delete;
  SecureScope& operator=(const SecureScope&) = delete;

 private:
  int outer_;
  std::unique_ptr<const ParameterValues> before_;  ///< of whoever let the stranger's lines run
  std::optional<LinkSettings> settings_;
};

/// For the program's own lines behind a harmless command, with no word of a stranger's in them: they may do all but
/// start programs.
void run_with_own_rights(const std::function<void()>& work);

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
  int link_ = 0;  // that it came with
};

}  // namespace vortikal
