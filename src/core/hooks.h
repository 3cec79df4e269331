#pragma once

#include <algorithm>
#include <vector>

namespace vortikal {

/// A place where a lower floor calls one function of a higher one. Until a module fills it, a call does nothing and
/// answers with a zero value.
template <class Signature>
class Slot;

template <class Result, class... Arguments>
class Slot<Result(Arguments...)> {
 public:
  using Function = Result (*)(Arguments...);
  void operator=(Function function) { function_ = function; }
  explicit operator bool() const { return function_ != nullptr; }
  Result operator()(Arguments... arguments) const { return function_ ? function_(arguments...) : Result(); }

 private:
  Function function_ = nullptr;
};

/// A place where a lower floor calls any number of functions, ordered by step and then by registration.
template <class Step, class... Arguments>
class HookList {
 public:
  using Function = void (*)(Arguments...);
  /// A function added twice to one step is kept once.
  void add(Step step, Function function) {
    for (const Entry& entry : entries_)
      if (entry.step == step && entry.function == function) return;
    auto behind = [](Step wanted, const Entry& entry) { return wanted < entry.step; };
    entries_.insert(std::upper_bound(entries_.begin(), entries_.end(), step, behind), Entry{step, function});
  }
  /// By index, since a hook may add others.
  void run(Arguments... arguments) const {
    for (std::size_t i = 0; i < entries_.size(); ++i) entries_[i].function(arguments...);
  }
  void run_step(Step step, Arguments... arguments) const {
    for (std::size_t i = 0; i < entries_.size(); ++i)
      if (entries_[i].step == step) entries_[i].function(arguments...);
  }

 private:
  struct Entry {
    Step step;
    Function function;
  };
  std::vector<Entry> entries_;
};

}  // namespace vortikal
