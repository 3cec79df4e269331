#include "core/kept_beads.h"

#include <algorithm>
#include <climits>
#include <numeric>
#include <utility>
#include <vector>

#include "core/belongings.h"
#include "core/link.h"

namespace vortikal {

namespace {

/// Numbers in the link as it began are below this, other names above.
int last_name = kMostBeads;
int new_name() {
  return last_name = last_name == INT_MAX ? kMostBeads : last_name + 1;
}

/// What stays with each bead or component while its number changes.
struct Names {
  bool plain = true;  ///< nothing has got another number, so each is its own name
  std::vector<int> names;
  std::vector<std::pair<int, int>> heirs;  ///< (a name that is gone, the one that lies there now), in order of time

  void own(int count) {
    const int named = int(names.size());
    if (named < count) names.resize(std::size_t(count));
    plain ? std::iota(names.begin(), names.end(), 0) : std::generate(names.begin() + named, names.end(), new_name);
    plain = false;
  }
  int of(int number, int count) {
    if (plain || number < 0 || number >= count) return number;
    own(count);
    return names[std::size_t(number)];
  }
  /// The number that has the name, which is first looked for where it was; -1: none.
  int find(int name, int count, int& last) {
    if (plain || name < 0) return name < count ? std::max(name, -1) : -1;
    own(count);
    if (last < count && names[std::size_t(last)] == name) return last;
    const auto end = names.begin() + count, found = std::find(names.begin(), end, name);
    return found == end ? -1 : last = int(found - names.begin());
  }
  /// It isn't one of those that the link began with.
  bool was_added(int number, int count) const {
    return !plain && number >= 0 && number < count && names[std::size_t(number)] > kMostBeads;
  }
  int find_or_heir(int name, int count, int& last) {
    if (const int number = find(name, count, last); number >= 0) return number;
    const int gone = name;
    for (const auto& [before, now] : heirs)
      if (before == name) name = now;
    return name == gone ? -1 : find(name, count, last);
  }
};

struct State {
  int link = 1;
  Names beads, components;
  std::vector<int> ends;  ///< the last bead of each component, as it was noted last
};
constinit State state;
int links = 1;
constinit std::vector<int> kept;  ///< every name of a bead that somebody has ever kept, ascending

void note_kept(int name) {
  const auto place = std::ranges::lower_bound(kept, name);
  if (place == kept.end() || *place != name) kept.insert(place, name);
}

/// A component is the one that its first old bead was in.
template <class Origin>
void follow_components(Origin origin) {
  static std::vector<int> old_ends, component_of;  // of each old bead; storage that is there already
  old_ends.swap(state.ends);
  state.ends.clear();
  component_of.clear();
  if (link.component_count > 0)
    for (std::size_t i = 0; i < old_ends.size(); ++i) component_of.resize(std::size_t(old_ends[i] + 1), int(i));
  Names& components = state.components;
  std::vector<int> names(std::size_t(link.component_count), -1);
  std::vector<bool> taken(old_ends.size());
  bool plain = components.plain && link.component_count >= std::ssize(old_ends);
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    state.ends.push_back(c.last);
    int old = -1;
    for (int b = c.first; b <= c.last && old < 0; ++b) old = origin(b);
    const int i = old >= 0 && old < std::ssize(component_of) ? component_of[old] : -1;
    if (i >= 0 && !taken[i]) {
      taken[i] = true;
      names[k] = components.of(i, int(old_ends.size()));
    }
    plain = plain && names[k] == (k < std::ssize(old_ends) ? k : -1);
  }
  if (plain) return;
  for (int& name : names)
    if (name < 0) name = new_name();
  components.names = std::move(names);
  components.plain = false;
}

void names_follow(int old_bead_count, const NewBeadNumber& number) {
  Names& beads = state.beads;
  if (!beads.plain) beads.own(old_bead_count);
  const auto name_of = [&](int bead) { return beads.plain ? bead : beads.names[std::size_t(bead)]; };
  static std::vector<int> names;  // storage that is there already
  names.assign(number.origins.size(), -1);
  for (int b = 0; b < old_bead_count && !names.empty(); ++b)
    if (const int now = number.numbers[b]; now >= 0) names[now] = name_of(b);
  for (int& name : names)
    if (name < 0) name = new_name();
  for (int b = 0; b < std::ssize(number.heirs); ++b) {
    const int name = name_of(b), heir = number(b) < 0 ? number.heirs[b] : -1;
    if (heir < 0 || !std::ranges::binary_search(kept, name)) continue;
    beads.heirs.emplace_back(name, names[heir]);
    note_kept(names[heir]);
  }
  beads.names.swap(names);
  beads.plain = false;
  follow_components([&](int bead) { return number.origins[bead]; });
}

void names_of_new_link() {
  std::vector<int> storage = std::move(state.beads.names);
  storage.clear();
  state = {};
  state.beads.names = std::move(storage);
  state.link = ++links;
}
std::any copy_names() {
  return state;
}
void names_come_back(const std::any& copy, int first_bead) {
  if (first_bead > 0) return;
  state = std::any_cast<const State&>(copy);
  // What is added from now on isn't what was added before.
  state.beads.own(link.bead_count);
  state.components.own(link.component_count);
}

}  // namespace

KeptNumber::KeptNumber(int number, bool component) : given_(number), component_(component), link_(state.link) {
  if (!component) note_kept(given_);
  name_if_there();
}
void KeptNumber::name_if_there() const {
  const int count = component_ ? link.component_count : link.bead_count;
  if (given_ < 0 || given_ >= count) return;
  name_ = (component_ ? state.components : state.beads).of(given_, count);
  if (!component_) note_kept(name_);
}
int KeptNumber::number() const {
  Names& names = component_ ? state.components : state.beads;
  const int count = component_ ? link.component_count : link.bead_count;
  const bool here = of_present_link();
  if (here && name_ < 0) name_if_there();
  if (here) return names.find_or_heir(name_, count, last_);
  const int number = names.find_or_heir(given_, count, last_);
  return number < 0 && names.was_added(given_, count) ? given_ : number;
}
bool KeptNumber::of_present_link() const {
  return link_ == state.link;
}
bool KeptNumber::operator==(const KeptNumber& other) const {
  return given_ == other.given_ && component_ == other.component_ && link_ == other.link_;
}

KeptPoint::KeptPoint(int bead, double fraction)
    : from_(bead), to_(valid_bead(bead) ? link.next[bead] : bead + 1), fraction_(fraction) {}
KeptPoint::KeptPoint(double point) : KeptPoint(int(point), point - int(point)) {}
std::optional<Vector3> KeptPoint::place() const {
  const int from = from_.number(), to = to_.of_present_link() ? to_.number() : -1;
  if (from < 0) return {};
  return vec_lerp(link.position[from], link.position[to < 0 ? link.next[from] : to], fraction_);
}

void note_components() {
  const auto same = [](const ComponentRecord& c, int end) { return c.last == end; };
  const auto present = link.component.begin();
  if (std::equal(present, present + link.component_count, state.ends.begin(), state.ends.end(), same)) return;
  follow_components([](int bead) { return bead; });
}

Belonging kept_numbers() {
  return {names_of_new_link, names_follow, copy_names, names_come_back};
}

}  // namespace vortikal
