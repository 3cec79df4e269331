#pragma once

#include <any>
#include <functional>
#include <type_traits>

#include "core/hooks.h"

namespace vortikal {

// A link may bring settings of its own: those that its file's lines make, the look and the forces of a graph of paths,
// the tubes and the sphere of a tangle. All parameters, and the options that are registered here, are lent with it.
// When another link comes, what is still as it was lent gets the user's value back, and what he has changed stays.
// `undo` and whatever else brings the link back brings its settings, too. They also make way for what hides the link,
// such as a zoo.

/// While it lives, what is set belongs to the present link.
class LinkSettings {
 public:
  LinkSettings();
  ~LinkSettings();
  LinkSettings(const LinkSettings&) = delete;
  LinkSettings& operator=(const LinkSettings&) = delete;

 private:
  bool outer_;
};
/// Whether the lines that run belong to the link: its file's, its buttons', or those that make it. What they set and
/// bind then ends with it.
bool running_links_lines();
/// Runs lines that make a link with settings of its own, whoever asks for them. When they say that nothing came of it,
/// the user's settings are as before.
void make_link_with_settings(const std::function<bool()>& lines);

/// The user, and no line of the link's own, makes or loads another link or resets.
void leave_link();
extern int link_number;  ///< changes then
/// Drops the lines that are outlived then.
extern HookList<int> after_leaving_link;
/// The user's settings come back until the present event is over, or as long as the link is hidden.
void hide_link_settings();

struct LentOption {
  std::function<std::any()> get;
  std::function<void(const std::any& value)> set;
  std::function<bool(const std::any& a, const std::any& b)> same;
  std::function<std::any(const std::any& now, const std::any& lent, const std::any& users)> left;
};
void add_lent_option(LentOption option);

/// What the user gets when the link goes. Lists have a function of their own, which leaves him what he has added.
template <class T>
T left_by_link(const T& now, const T& lent, const T& users) {
  return now == lent ? users : now;
}
/// `get` gives a value that can be compared, and `set` takes one.
template <class Get, class Set>
void lend_with_link(Get get, Set set) {
  using T = std::decay_t<decltype(get())>;
  constexpr auto value = [](const std::any& any) -> const T& { return std::any_cast<const T&>(any); };
  add_lent_option({[get] { return std::any(get()); }, [=](const std::any& wanted) { set(value(wanted)); },
                   [=](const std::any& a, const std::any& b) { return value(a) == value(b); },
                   [=](const std::any& now, const std::any& lent, const std::any& users) {
                     return std::any(left_by_link(value(now), value(lent), value(users)));
                   }});
}
template <class T>
void lend_with_link(T& option) {
  lend_with_link([&option] { return option; }, [&option](const T& value) { option = value; });
}

void register_lending();

}  // namespace vortikal
