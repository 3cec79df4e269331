/*
 * Keeps the reciprocal masses, factors by which the mass integrators multiply the force on a bead:
 * 0 holds it still, 1 leaves the force as it is. One command handler sorts its lines by the first
 * word and the number of arguments, and hands them to functions that set, smooth, list or write
 * the values. The values count in those integrators only while `mass_switches.on` is set, so the
 * handler chooses the integrator again after the forms that may have changed the switch.
 */
#include "dynamics/relax/masses.h"

#include <algorithm>
#include <utility>

#include "command/arguments.h"
#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "core/files.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"
#include "dynamics/relax/integrators.h"

namespace vortikal {

MassSwitches mass_switches;

namespace {

void rmass_utility_sphere(bool inside, double value) {
  for (int i = 0; i < link.bead_count; ++i) {
    const double distance = vec_dist(link.position[i], utility_sphere.centre);
    // One test serves both forms. A bead not clearly nearer than the radius is outside: with
    // radius 6, one at 3 is inside and one at 6 is not.
    if (clearly_less(distance, utility_sphere.radius) == inside) link.rmass.change()[i] = value;
  }
  output_textf("bead rmasses %sside utility sphere set to %f\n", inside ? "in" : "out", value);
}

/// Gives every bead a value made from its own and those of its neighbours.
void rmass_smooth(double (*function)(double, double, double)) {
  // Results go to a copy, so that each bead is made from the old values of its neighbours and not
  // from ones already smoothed.
  std::vector<double> smooth(link.rmass.begin(), link.rmass.begin() + link.bead_count);
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    for (int i = c.first; i <= c.last; ++i) {
      // At an open end the bead stands in for the neighbour it lacks; a closed component goes
      // round. Masses 0, 3, 3 of an open strand average to 1, 2, 3.
      const int before = c.closed || i != c.first ? link.prev[i] : i,
                behind = c.closed || i != c.last ? link.next[i] : i;
      smooth[i] = function(link.rmass[before], link.rmass[i], link.rmass[behind]);
    }
  }
  std::copy(smooth.begin(), smooth.end(), link.rmass.change().begin());
}
double rmass_mean3(double a, double b, double c) {
  return (a + b + c) / 3;
}
double rmass_min3(double a, double b, double c) {
  return std::min({a, b, c});
}
double rmass_max3(double a, double b, double c) {
  return std::max({a, b, c});
}

/// Which beads of a component a selector word means.
struct Selector {
  const char* name;
  bool (*takes)(const ComponentRecord& c, int bead);
};
// A closed component has no ends: `first`, `last` and `ends` take none of its beads, `inside`
// takes them all.
constexpr OptionWord<Selector> kSelectors[] = {
    {"comp", {"all", [](const ComponentRecord&, int) { return true; }}},
    {"first", {"first", [](const ComponentRecord& c, int i) { return !c.closed && i == c.first; }}},
    {"last", {"last", [](const ComponentRecord& c, int i) { return !c.closed && i == c.last; }}},
    {"ends", {"end", [](const ComponentRecord& c, int i) { return !c.closed && (i == c.first || i == c.last); }}},
    {"inside", {"inside", [](const ComponentRecord& c, int i) { return c.closed || (i != c.first && i != c.last); }}},
};

/// The line `rmass SELECTOR COMPONENT [COMPONENT] VALUE`. A negative number stands for the last component.
void rmass_set_by_spec(const Selector& selector, const CommandWords& line) {
  // The value is the last word and the components stand before it: `rmass ends 0 2 0.5` has four
  // arguments and sets components 0 to 2. The word `all` fills the place of a single number.
  const bool all = line.count() == 3 && match_abbrev(line.word(2), "all");
  auto range = all ? all_components() : read_component_range(line, 2, line.count() - 1);
  if (!range) return;
  // One negative number makes both ends the last component, so 0 and -1 together don't mean the
  // whole link.
  if (range->first < 0 || range->last < 0) range->first = range->last = link.component_count - 1;
  if (!range->in_link()) return report_message("!bad value for component number");
  const auto [from, to] = range->ordered();
  const double value = line.real(line.count());
  if (par.verbose)
    output_textf("setting rmasses of %s beads in components #%d to #%d to value %f.\n", selector.name, from, to, value);
  for (int k = from; k <= to; ++k)
    for (int i = link.component[k].first; i <= link.component[k].last; ++i)
      if (selector.takes(link.component[k], i)) link.rmass.change()[i] = value;
}

/// Both ends are included, limited to the link and put in order.
void rmass_set_range(int from, int to, double value) {
  // std::clamp needs an upper bound no lower than the lower one, and an empty link would give it 0
  // and -1.
  if (link.bead_count == 0) return;
  from = std::clamp(from, 0, link.bead_count - 1);
  to = std::clamp(to, 0, link.bead_count - 1);
  if (from > to) std::swap(from, to);
  if (par.verbose) output_textf("setting rmasses of beads #%d to #%d to %f\n", from, to, value);
  std::fill(link.rmass.change().begin() + from, link.rmass.change().begin() + to + 1, value);
}

void list_masses(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (word != "list" && word != "listall" && word != "listset")
    return report_messagef("!unknown option `%s'", word.c_str());
  int first = 0, last = link.component_count - 1;
  if (line.count() == 2) first = last = component_argument(line, 2);
  if (line.count() == 2 && !valid_component(first)) return report_messagef("!no component `%d'", first);
  std::string text;
  for (int k = first; k <= last; ++k)
    for (int i = link.component[k].first; i <= link.component[k].last; ++i) {
      // `list` gives bare values. The other two give lines that can be entered again as commands,
      // `listset` just for beads whose r-mass isn't 1.
      if (word == "list")
        text += text_printf("%f\n", link.rmass[i]);
      else if (word == "listall" || link.rmass[i] != 1)
        text += text_printf("rmass %d %f\n", i, link.rmass[i]);
    }
  output_text(text);
}

void write_masses() {
  if (nothing_to_write(link.bead_count)) return;
  OutputFile file("brmasses.txt");
  for (int i = 0; i < link.bead_count; ++i) file.printf("rmass %d %f\n", i, link.rmass[i]);
  if (file.commit()) output_text("Bead masses written to file `brmasses.txt'.\n");
}

/// The forms with one argument; false when nothing was changed.
bool change_masses(const std::string& word) {
  if (match_abbrev(word, "on")) {
    mass_switches.on = true;
    print_verbose("enabling bead r-masses enabled\n");
  } else if (match_abbrev(word, "off")) {
    mass_switches.on = false;
    print_verbose("disabling bead r-masses disabled\n");
  } else if (match_abbrev(word, "write")) {
    write_masses();
  } else if (match_abbrev_nocase(word, "average")) {
    rmass_smooth(rmass_mean3);
  } else if (match_abbrev_nocase(word, "minimum")) {
    rmass_smooth(rmass_min3);
  } else if (match_abbrev_nocase(word, "maximum")) {
    rmass_smooth(rmass_max3);
  } else if (match_abbrev_nocase(word, "open")) {
    // Sets every bead to 1 and then the free ends to 0, which holds them; without open components
    // it switches the masses off instead. Each of these commands chooses the integrator itself, so
    // the caller needn't.
    execute_command("rmass all 1");
    execute_command(all_components_closed() ? "rmass off" : "rmass end all 0");
    return false;
  } else {
    return report_failure(text_printf("!unknown option `%s'", word.c_str()));
  }
  return true;
}

void rmass_command(const CommandWords& line) {
  static bool warned = false;
  if (line.word(0) == "mass" && !std::exchange(warned, true))
    output_text(
        "Deprecated form of this command, use `r-mass' or `rmass' instead.\n"
        "This command sets a `reciprocal mass'.\n"
        "`mass' will be supported for some time but\n"
        "may eventually disappear.\n");
  const std::string& word = line.word(1);
  // `jitter`, the lists and `save` are dealt with before the arguments are counted: `jitter 1` has
  // two, like a bead and its value, and would be refused as an unknown bead.
  if (word == "jitter") {
    if (line.count() == 2) mass_switches.jitter = line.integer(2) != 0;
    return output_textf("r-mass jitter is %s\n", mass_switches.jitter ? "on" : "off");
  }
  if (word.size() >= 4 && string_to_lower(word.substr(0, 4)) == "list") return list_masses(line);
  if (word == "save") {
    if (line.count() > 1) mass_switches.save = line.integer(2) != 0;
    return output_textf("%ssaving r-masses\n", mass_switches.save ? "" : "not ");
  }

  // Null when the word is no selector: then three arguments mean a range of beads, and four change
  // nothing.
  const Selector* selector = find_option(kSelectors, word);
  switch (line.count()) {
    case 0:
      output_textf("bead r-masses %s\n", mass_switches.on ? "enabled" : "disbled");
      break;
    case 1:
      if (!change_masses(word)) return;
      break;
    // The words are tried before bead numbers. A single bead must exist, while the range form
    // pulls its ends into the link.
    case 2:
      if (match_abbrev(word, "all"))
        std::fill_n(link.rmass.change().begin(), link.bead_count, line.real(2));
      else if (match_abbrev(word, "insphere"))
        rmass_utility_sphere(true, line.real(2));
      else if (match_abbrev(word, "outsphere"))
        rmass_utility_sphere(false, line.real(2));
      else if (!line.numeric(1) || !valid_bead(line.integer(1)))
        return report_messagef("!no bead `%s'", word.c_str());
      else
        link.rmass.change()[line.integer(1)] = line.real(2);
      break;
    case 3:
      if (!selector)
        rmass_set_range(line.integer(1), line.integer(2), line.real(3));
      else
        rmass_set_by_spec(*selector, line);
      break;
    case 4:
      if (selector) rmass_set_by_spec(*selector, line);
      break;
  }
  choose_overdamped_integrator();
  if (par.verbose && !mass_switches.on && line.count() > 1 && line.real(line.count()) != 1)
    report_message("r-masses count after `rmass on'");
}

void reset_masses() {
  // Only `save` is named, so `on` and `jitter` go back to false. A reset that isn't the user's
  // keeps `save` and the r-masses themselves.
  mass_switches = {.save = mass_switches.save && !reset_is_users()};
  if (reset_is_users()) std::ranges::fill(link.rmass.change(), 1.0);
}

}  // namespace

void register_mass_commands() {
  register_command("rmass,mass,r-mass", rmass_command);
  add_reset_hook(ResetStep::Forces, reset_masses);
}

}  // namespace vortikal
