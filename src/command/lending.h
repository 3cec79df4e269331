#pragma once

#include <any>
#include <functional>
#include <type_traits>

#include "core/hooks.h"
#include "core/kept.h"

namespace vortikal {

struct ParameterValues;

// A link may bring settings of its own: those that its file's lines make, the look and the forces of a graph of paths,
// the tubes and the sphere of a tangle. All parameters and the options that are registered here are lent with it, but
// for a stranger's link never what only the user sets. When another link comes, what the user has changed since stays,
// and all else is again as he had it. `undo` and whatever else brings the link back brings its settings, too. They
// also make way for what hides the link, such as a zoo, and for a page that outlasts it. What the tangle solver shows
// in place of the link has settings of its own in the same way.

/// Whose lines run.
enum class LinesOf { User, Link, Answer };

/// While it lives, what is set belongs to the present link, or to the answer that hides it.
class LinkSettings {
 public:
  explicit LinkSettings(LinesOf whose = LinesOf::Link);
  ~LinkSettings();
  LinkSettings(const LinkSettings&) = delete;
  LinkSettings& operator=(const LinkSettings&) = delete;

 private:
  LinesOf outer_;
};
/// While it lives, the lines of a stranger's file follow one another, and nobody else sets anything. They share a loan,
/// since it takes long to note all settings at each of thousands.
class LinesInRow {
 public:
  LinesInRow();

 private:
  Kept<bool> in_row_;
  LinkSettings settings_;
};
/// Whether the lines that run belong to the link: its file's, its buttons', or those that make it. What they set and
/// bind then ends with it.
bool running_links_lines();
/// Runs lines that make a link with settings of its own, or that show an answer in place of the link, whoever asks for
/// them. When they say that nothing came of it, the settings are as before.
void run_with_own_settings(LinesOf whose, const std::function<bool()>& lines);

/// The user, and no line of the link's own, makes or loads another link or resets.
void leave_link();
extern int link_number;  ///< changes then
/// Drops the lines that are outlived then.
extern HookList<int> after_leaving_link;
/// The user's settings come back until the present event is over, or as long as the link is hidden.
void hide_link_settings();
/// Also while those of the link or of an answer are in force, which stay so.
void change_users_settings(const std::function<void()>& change);
/// As they are, or will be, while the link is on show, without the glasses.
ParameterValues links_parameters();
/// Runs the work while the parameters are the user's, whatever glasses he wears.
extern Slot<void(const std::function<void()>& work)> without_glasses;

/// Sets right what can't be drawn. A value that came with the link stays the link's: that is no change of the user's.
template <class T>
void correct_parameter(T ParameterValues::*parameter, T value);

struct LentOption {
  std::function<std::any()> get;
  std::function<void(const std::any& value)> set;
  std::function<bool(const std::any& a, const std::any& b)> same;
  std::function<std::any(const std::any& now, const std::any& before, const std::any& other)> merged;
};
void add_lent_option(LentOption option);

/// What has changed since `before` stays, and all else is as `other` has it. Lists have a function of their own.
template <class T>
T merged(const T& now, const T& before, const T& other) {
  return now == before ? other : now;
}
/// `get` gives a value that can be compared, and `set` takes one.
template <class Get, class Set>
void lend_with_link(Get get, Set set) {
  using T = std::decay_t<decltype(get())>;
  constexpr auto value = [](const std::any& any) -> const T& { return std::any_cast<const T&>(any); };
  add_lent_option({[get] { return std::any(get()); }, [=](const std::any& wanted) { set(value(wanted)); },
                   [=](const std::any& a, const std::any& b) { return value(a) == value(b); },
                   [=](const std::any& now, const std::any& before, const std::any& other) {
                     return std::any(merged(value(now), value(before), value(other)));
                   }});
}
template <class T>
void lend_with_link(T& option) {
  lend_with_link([&option] { return option; }, [&option](const T& value) { option = value; });
}

void register_lending();

}  // namespace vortikal
