/*
 * Carries points along fixed paths, one stretch per relaxation step, and lets each of them drag or
 * pull a bead or component of the link. The paths are copied from the link when rotors are made,
 * and the list `rotors` is shared by the command, the step and the drawing. A command line is
 * first read to its end into Wishes and then carried out, except for defaults, `init` and `list`,
 * which act at once. In a step a rotor first acts from where it is and then travels on.
 */
#include "scenery/objects/rotors.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <string>
#include <vector>

#include <GL/gl.h>

#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "core/kept_beads.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "dynamics/measures/shape_measures.h"
#include "dynamics/relax/collision.h"
#include "dynamics/relax/forces.h"
#include "dynamics/relax/relax.h"
#include "render/appearance/colour.h"
#include "render/draw/shapes.h"
#include "render/specials/special_items.h"

namespace vortikal {

namespace {

/// The path is a copy, which doesn't follow the link. The phase runs along it from 0 to 1.
struct Rotor {
  enum Method { None, Move, Pull };
  // The order must match kTargets, which rotor_set_method and rotor_print index by these values.
  enum Target { Nothing, Bead, FirstBead, LastBead, Component };
  std::string name;
  std::vector<Vector3> path;
  bool closed = true;
  bool enabled = true;  ///< acts and travels
  bool on = true;       ///< travels
  bool shown = true, reverse = false;
  double phase = 0, step = 0.01;  ///< by relaxation step
  double period = 100;            ///< relaxation steps, as it was when the rotor was made
  Method method = None;
  Target target = Nothing;
  // A negative number() means that there is nothing to hold at present, and every use checks for
  // that.
  KeptNumber held = KeptBead();  ///< the bead or component
  Colour colour;
  int group = 0;
  Vector3 position;
};
std::vector<Rotor> rotors;

// Copied into rotors when they are made, so later changes leave existing ones alone. The size is
// the exception: drawing reads it here for all of them.
struct RotorDefaults {
  double size = 0.3, phase = 0, period = 100;
  Colour colour{0.3, 0.5, 0.7};
  int group = 0;
};
RotorDefaults defaults;
bool made_some = false;

/// The newest one of that name, so that what a line adds gets the line's options.
Rotor* find_rotor(const std::string& name) {
  const auto found = std::ranges::find(rotors.rbegin(), rotors.rend(), name, &Rotor::name);
  if (found != rotors.rend()) return &*found;
  report_messagef("!No rotor with name `%s'", name.c_str());
  return nullptr;
}
template <class Action>
void for_named(const std::string& name, Action action) {
  // The word `all` is reserved and reaches every rotor; another name reaches just the newest rotor
  // that bears it.
  if (name == "all")
    for (Rotor& rotor : rotors) action(rotor);
  else if (Rotor* const rotor = find_rotor(name))
    action(*rotor);
}

void rotor_update_position(Rotor& rotor) {
  const int n = int(rotor.path.size());
  // A closed path of n beads has n stretches, an open one n - 1. With 100 beads and phase 0.255, a
  // closed path gives t = 25.5, halfway between beads 25 and 26.
  const double t = rotor.phase * (rotor.closed ? n : n - 1);
  const int k = round_to_int(std::trunc(t));
  // The phase must stay below 1, or there is no stretch left to stand on. After any of these
  // messages the position keeps its former value.
  if (rotor.closed && k >= n) return report_messagef("!rotor closed error: %d %d\n", k, n);
  if (!rotor.closed && k >= n - 1) return report_messagef("!rotor open error: %d %d\n", k, n);
  if (k < 0) return report_message("!rotor error: K less than 0");
  // The remainder closes the path: with 100 beads, k = 99 is followed by bead 0. On an open path k
  // + 1 never exceeds the last bead, so it changes nothing there.
  rotor.position = vec_lerp(rotor.path[k], rotor.path[(k + 1) % n], t - k);
}

// One step of the relaxation.

/// The bead at which a rotor holds the link, or -1.
int held_bead(const Rotor& rotor) {
  const int held = rotor.held.number();
  if (rotor.target == Rotor::Bead) return held;
  // For both ends `held` is the number of a component, not of a bead. The end is looked up on each
  // call, so it follows changes in the component's range.
  if ((rotor.target != Rotor::FirstBead && rotor.target != Rotor::LastBead) || held < 0) return -1;
  const ComponentRecord& c = link.component[held];
  return rotor.target == Rotor::FirstBead ? c.first : c.last;
}

void pull(int bead, const Vector3& to) {
  // Added to the forces already collected for this bead, not put in their place.
  link.force[bead] += spring_force_between(link.position[bead], to);
}

/// What moves takes beads along. Other strands hold them back as they do in every step of the relaxation.
void act(const Rotor& rotor) {
  if (rotor.target == Rotor::Component) {
    const int k = rotor.held.number();
    if (k < 0) return;
    // The component is shifted by the gap between its centroid and the rotor, which keeps its
    // shape. Pulling instead gives each bead its own spring to the same point.
    if (rotor.method == Rotor::Move) slide_component(k, rotor.position - component_centroid(k));
    if (rotor.method == Rotor::Pull)
      for (int i = link.component[k].first; i <= link.component[k].last; ++i) pull(i, rotor.position);
  } else if (const int bead = held_bead(rotor); bead >= 0) {
    std::vector<Slide> slide{{bead, rotor.position}};
    if (rotor.method == Rotor::Move) slide_beads(slide);
    if (rotor.method == Rotor::Pull) pull(bead, rotor.position);
  }
}

// A disabled rotor does nothing at all, while one that is merely off still acts from the spot
// where it stopped.
void rotor_step_one(Rotor& rotor) {
  if (!rotor.enabled) return;
  act(rotor);
  if (!rotor.on) return;
  // Wraps at both ends: in reverse, 0.005 - 0.01 becomes 0.995.
  rotor.phase = fmod_floor(rotor.phase + (rotor.reverse ? -rotor.step : rotor.step), 1);
  // Written as a negation so that it also catches a phase that is not a number, for which both
  // comparisons fail. A tiny negative phase may also round to exactly 1 when wrapped, which the
  // position can't take.
  if (!(rotor.phase >= 0 && rotor.phase < 1)) rotor.phase = 0;
  rotor_update_position(rotor);
}

void rotor_step() {
  for (Rotor& rotor : rotors) rotor_step_one(rotor);
}

void rotor_draw_all() {
  for (const Rotor& rotor : rotors) {
    if (!rotor.shown) continue;
    const Colour seen = colour_for_both_eyes(rotor.colour);
    glColor3d(seen.red, seen.green, seen.blue);
    glBegin(rotor.closed ? GL_LINE_LOOP : GL_LINE_STRIP);
    for (const Vector3& p : rotor.path) glVertex3d(p.x, p.y, p.z);
    glEnd();
    if (!rotor.enabled) continue;
    // Only a held bead gets a connecting line; for a whole component held_bead gives -1.
    if (const int bead = held_bead(rotor); bead >= 0) {
      glBegin(GL_LINES);
      for (const Vector3& p : {rotor.position, link.position[bead]}) glVertex3d(p.x, p.y, p.z);
      glEnd();
    }
    draw_rotor_marker(rotor.position, defaults.size, rotor.on);
  }
}

// The command.

void rotor_reset() {
  if (!made_some) return;
  rotors.clear();
  defaults = {};
  made_some = false;
}

// Makes one rotor per component. With a single component the name is used as it is; with three,
// `a` becomes a0, a1 and a2.
void rotor_create(const std::string& name) {
  if (link.component_count < 1) return report_message("!Nothing to use!");
  for (int i = 0; i < link.component_count; ++i) {
    const ComponentRecord& c = link.component[i];
    Rotor rotor;
    rotor.name = link.component_count == 1 ? name : name + std::to_string(i);
    // `last` is itself a bead of the component, hence the + 1.
    rotor.path.assign(link.position.begin() + c.first, link.position.begin() + c.last + 1);
    rotor.closed = c.closed;
    rotor.phase = defaults.phase;
    rotor.period = defaults.period;
    // A period of 100 gives a step of 0.01, so the phase goes round once in 100 relaxation steps.
    rotor.step = 1 / defaults.period;
    rotor.colour = defaults.colour;
    rotor.group = defaults.group;
    // A valid start in case the default phase is out of range, as rotor_update_position then
    // leaves the position alone.
    rotor.position = rotor.path[0];
    rotor_update_position(rotor);
    rotors.push_back(std::move(rotor));
  }
  made_some = true;
}

void rotor_delete(const std::string& name) {
  // The distance from the start of the vector turns the pointer back into an index. Of several
  // rotors with this name only the newest goes.
  if (const Rotor* const rotor = find_rotor(name)) rotors.erase(rotors.begin() + (rotor - rotors.data()));
}

void rotor_replace_path(const std::string& name) {
  Rotor* const rotor = find_rotor(name);
  if (!rotor) return;
  const int n = int(rotor->path.size());
  // Compared with the whole link, not with one component. Equal counts keep the phase at the same
  // bead; the position itself follows when the rotor next travels.
  if (link.bead_count != n)
    return report_messagef("!rotor has %d beads but replacement has %d beads (must be the same)", n, link.bead_count);
  rotor->path.assign(link.position.begin(), link.position.begin() + n);
}

void rotor_attach_nearest_end(Rotor& rotor) {
  rotor.target = Rotor::FirstBead;
  // Holds no component yet, which remains so if the link is empty.
  rotor.held = KeptComponent();
  double best = 1e9;
  for (int i = 0; i < link.component_count; ++i)
    for (const Rotor::Target end : {Rotor::FirstBead, Rotor::LastBead}) {
      const ComponentRecord& c = link.component[i];
      const double distance = vec_dist2(rotor.position, link.position[end == Rotor::FirstBead ? c.first : c.last]);
      // On a tie the earlier candidate stays, so lower components and first beads are preferred.
      if (distance >= best) continue;
      best = distance;
      rotor.target = end;
      rotor.held = KeptComponent(i);
    }
}

/// "pull" or "move", what, and its number.
struct Method {
  std::string word, kind;
  int index = 0;
};
const char* const kTargets[] = {"none", "bead", "fbead", "lbead", "comp"};

void rotor_set_method(Rotor& rotor, const Method& method) {
  rotor.method = match_abbrev(method.word, "pull") ? Rotor::Pull : Rotor::Move;
  // `open` picks the component itself, so the number typed behind it is ignored.
  if (match_abbrev(method.kind, "open")) return rotor_attach_nearest_end(rotor);
  // Starts at Bead, so `none` can't be chosen as a target.
  for (int target = Rotor::Bead; target <= Rotor::Component; ++target) {
    if (!match_abbrev(method.kind, kTargets[target])) continue;
    rotor.target = Rotor::Target(target);
    if (method.index < 0) return report_message("!Index cannot be negative");
    // `fbead`, `lbead` and `comp` all take the number of a component; only `bead` takes that of a
    // bead.
    rotor.held = target == Rotor::Bead ? KeptNumber(KeptBead(method.index)) : KeptComponent(method.index);
    return;
  }
  report_messagef("!Unknown attachment `%s'\n", method.kind.c_str());
}

void rotor_print(const Rotor& r) {
  output_textf("%s: period %.2f phase %.2f %f colour %.2f %.2f %.2f group %d %s%s%s", r.name.c_str(), r.period, r.phase,
               r.step, r.colour.red, r.colour.green, r.colour.blue, r.group, r.enabled ? "enabled " : "disabled ",
               r.on ? "on " : "off ", r.shown ? "show " : "noshow ");
  // While nothing is held, the number that was given is shown instead of the negative one.
  if (r.method != Rotor::None)
    output_textf("%s%s %d ", r.method == Rotor::Pull ? "pull " : "move ", kTargets[r.target],
                 r.held.number() < 0 ? r.held.given() : r.held.number());
  output_text("\n");
}

void set_period(double period) {
  // The step is 1 / period, so 0 would make it infinite. A negative period is accepted and runs
  // the path backwards: -50 gives a step of -0.02.
  if (period == 0) report_message("!Can't have period of 0, setting period to default");
  defaults.period = period == 0 ? RotorDefaults().period : period;
}

/// Switches of single rotors. A word that begins like `yes` sets them, the other one clears them.
struct Switch {
  std::string_view yes;
  bool Rotor::*flag;
};
// The positions are fixed: wish_switch<N> and Wishes::switches use the same index, so a new entry
// needs its slot in `switches` as well.
const Switch kSwitches[] = {
    {"en", &Rotor::enabled}, {"on", &Rotor::on}, {"sh", &Rotor::shown}, {"re", &Rotor::reverse}};

/// What a line asks for. It happens after the whole line has been read, in this order.
struct Wishes {
  std::optional<std::string> replace, remove, add, change;
  std::string receiver;  ///< of the method
  std::optional<Method> method;
  struct SwitchWish {
    std::string name;
    bool value = true;
  };
  std::optional<SwitchWish> switches[4];
  // These values leave the step as it is.
  double factor = 1, summand = 0;

  void carry_out() const;
};

// Adding comes before the method and the switches, so one line can make a rotor and set it up.
// Deleting comes before adding, so `add a delete a` replaces the old rotor whichever way round it
// is typed.
void Wishes::carry_out() const {
  if (replace) rotor_replace_path(*replace);
  if (remove) rotor_delete(*remove);
  if (add) rotor_create(*add);
  // A method without an `add` or `let` on the same line has no receiver and is dropped.
  if (method && !receiver.empty()) for_named(receiver, [&](Rotor& rotor) { rotor_set_method(rotor, *method); });
  for (std::size_t i = 0; i < std::size(kSwitches); ++i)
    if (switches[i]) for_named(switches[i]->name, [&](Rotor& r) { r.*kSwitches[i].flag = switches[i]->value; });
  // `change a 2 0` doubles a step of 0.01 to 0.02, and `change a 0 0.05` sets it to 0.05.
  if (change)
    if (Rotor* const rotor = find_rotor(*change)) rotor->step = factor * rotor->step + summand;
}

template <int number>
void wish_switch(Wishes& wishes, const CommandWords& line, int i) {
  auto& wish = wishes.switches[number];
  const bool yes = line.word(i).starts_with(kSwitches[number].yes);
  // There is one wish per switch and line. The last name counts, but a clearing word wins over a
  // setting one in either order: `off a on a` leaves the rotor off.
  wish = {line.word(i + 1), yes && (!wish || wish->value)};
}

/// An option with the number of its arguments. `i` is the place of its word.
struct RotorOption {
  int arguments;
  void (*run)(Wishes& wishes, const CommandWords& line, int i);
};
using Line = const CommandWords&;
void wish_method(Wishes& w, Line line, int i) {
  w.method = {line.word(i), line.word(i + 1), line.integer(i + 2)};
}
void choose_colour(Wishes&, Line line, int i) {
  // A colour that can't be read leaves the default as it was.
  if (const auto spec = parse_colour_spec(line.word(i + 1))) defaults.colour = spec->colour;
}
// Options that don't touch `w` act while the line is being read, before any wish is carried out.
// So `add a period 50` makes a rotor with period 50, and `init add a` clears the list first.
const OptionWord<RotorOption> kOptions[] = {
    {"init", {0, [](Wishes&, Line, int) { rotor_reset(); }}},
    {"list", {0, [](Wishes&, Line, int) { std::ranges::for_each(rotors, rotor_print); }}},
    {"add", {1, [](Wishes& w, Line line, int i) { w.add = w.receiver = line.word(i + 1); }}},
    {"let", {1, [](Wishes& w, Line line, int i) { w.receiver = line.word(i + 1); }}},
    {"delete", {1, [](Wishes& w, Line line, int i) { w.remove = line.word(i + 1); }}},
    {"change",
     {3,
      [](Wishes& w, Line line, int i) {
        w.change = line.word(i + 1);
        w.factor = line.real(i + 2);
        w.summand = line.real(i + 3);
      }}},
    {"move", {2, wish_method}},
    {"pull", {2, wish_method}},
    {"enable", {1, wish_switch<0>}},
    {"disable", {1, wish_switch<0>}},
    {"replace", {1, [](Wishes& w, Line line, int i) { w.replace = line.word(i + 1); }}},
    {"on", {1, wish_switch<1>}},
    {"off", {1, wish_switch<1>}},
    {"forward", {1, wish_switch<3>}},
    {"reverse", {1, wish_switch<3>}},
    {"show", {1, wish_switch<2>}},
    {"noshow", {1, wish_switch<2>}},
    {"phase", {1, [](Wishes&, Line line, int i) { defaults.phase = line.real(i + 1); }}},
    {"group", {1, [](Wishes&, Line line, int i) { defaults.group = line.integer(i + 1); }}},
    {"period", {1, [](Wishes&, Line line, int i) { set_period(line.real(i + 1)); }}},
    {"scale", {1, [](Wishes&, Line line, int i) { defaults.size = line.real(i + 1); }}},
    {"colour", {1, choose_colour}},
    {"color", {1, choose_colour}}};

void rotor_command(const CommandWords& line) {
  Wishes wishes;
  for (int i = 1; i <= line.count(); ++i) {
    const RotorOption* const option = find_option(kOptions, line.word(i));
    // Returning here or below drops all wishes of the line, even those read correctly. Defaults
    // that were set before this word stay changed.
    if (!option) return report_messagef("!Unknown option `%s'\n", line.word(i).c_str());
    if (i + option->arguments > line.count())
      return report_message(option->arguments > 1 ? "!Missing parameters" : "!Missing parameter");
    option->run(wishes, line, i);
    // Passes over the arguments; the loop then steps to the next option word.
    i += option->arguments;
  }
  wishes.carry_out();
}

}  // namespace

// Nothing here runs until this has been called: it ties the step to the relaxation, the drawing to
// the special items and the clearing to the program's reset.
void register_rotor_commands() {
  register_command("rotor", rotor_command);
  on_relax_step(RelaxStep::Rotors, rotor_step);
  register_special_item(kSpecialRotors, ItemLight::Flat, rotor_draw_all);
  add_reset_hook(ResetStep::Collections, rotor_reset);
}

}  // namespace vortikal
