#include "dynamics/relax/force_commands.h"

#include <algorithm>
#include <tuple>

#include "command/arguments.h"
#include "command/command.h"
#include "command/options.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"
#include "dynamics/relax/collision.h"
#include "dynamics/relax/forces.h"
#include "dynamics/relax/integrators.h"

namespace vortikal {

namespace {

/// Settings of pinwheel rockets; nothing moves by them.
struct PinwheelRockets {
  double strength = 1.02;
  Vector3 orientation = kAxisX, centre;
} rockets;

void anchor_command(const CommandWords& line) {
  anchors_alloc();
  print_verbose("setting anchors...\n");
  const int n = link.bead_count;
  if (line.count() == 0)
    set_anchors(0, n);
  else if (!match_abbrev(line.word(1), "beads"))
    set_anchors(0, 0);
  else if (line.count() == 1)
    set_anchors(0, n);
  else
    set_anchors(line.integer(2), line.integer(3), line.integer(4));
}

void rocket_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  const Vector3 given = line.vector(2);
  if (match_abbrev(word, "strength"))
    rockets.strength = given.x;
  else if (match_abbrev(word, "centre"))
    rockets.centre = given;
  else if (match_abbrev(word, "orientation"))
    rockets.orientation = given;
  const Vector3 &o = rockets.orientation, &c = rockets.centre;
  output_textf("Pinwheel Rockets: strength %.2f           orientation (%.2f, %.2f, %.2f),  centre (%.2f, %.2f, %.2f)\n",
               rockets.strength, o.x, o.y, o.z, c.x, c.y, c.z);
}

void selfavoid_command(const CommandWords& line) {
  auto table = self_avoid_table;
  if (line.count() > int(table.size())) return;
  for (int i = 0; i < line.count(); ++i) table[i] = line.integer(i + 1);
  self_avoid_table = table;
  output_textf("%d %d %d %d %d %d\n", table[0], table[1], table[2], table[3], table[4], table[5]);
}

void collision_command(const CommandWords& line) {
  set_collision_mode(line.word(1));
}

void force_command(const CommandWords& line) {
  set_force_type(line.count() ? line.integer(1) : force_type);
}

/// The beads that the options of `velocity` choose, from this argument on; false after a message.
bool choose_beads(const CommandWords& line, int argument, int& first, int& last) {
  first = 0;
  last = link.bead_count - 1;
  while (argument <= line.count()) {
    const std::string& option = line.word(argument);
    const bool component = match_abbrev(option, "comp");
    if (!component && !match_abbrev(option, "bead"))
      return report_failure(text_printf("!Unknown option `%s'", option.c_str()));
    const auto is_end = [&](int at) { return line.numeric(at) || (component && match_abbrev(line.word(at), "last")); };
    const int from = argument + 1, to = line.numeric(from) && is_end(from + 1) ? from + 1 : from;
    if (!is_end(from)) return report_failure("Missing a parameter");
    if (component) {
      const ComponentRange range = read_component_range(line, from, to)->ordered();
      if (!range.in_link())
        return report_failure(text_printf("!Component numbers %d to %d out of range", range.first, range.last));
      first = link.component[range.first].first;
      last = link.component[range.last].last;
    } else {
      std::tie(first, last) = std::minmax({line.integer(from), line.integer(to)});
    }
    argument = to + 1;
  }
  if (first <= last && (!valid_bead(first) || !valid_bead(last)))
    return report_failure(text_printf("!Bead numbers %d to %d out of range", first, last));
  return true;
}

void velocity_command(const CommandWords& line) {
  const bool radial = match_abbrev(line.word(1), "radial");
  int first, last;
  if (!choose_beads(line, radial ? 3 : 4, first, last)) return;
  for (int i = first; i <= last; ++i)
    link.velocity[i] = radial ? line.real(2) * vec_unit(link.position[i]) : line.vector(1);
}

}  // namespace

void set_collision_mode(std::string_view word) {
  constexpr OptionWord<CollisionMode> kModes[] = {
      {"allow", kAllowCollisions}, {"none", kNoCollisions}, {"fast", kFastNoCollisions}};
  if (word.empty())
    output_text(
        "\nCollision constraint modes:  a(llow)\n"
        "                             n(one)\n"
        "                             f(ast)\n");
  else if (const CollisionMode* mode = find_option(kModes, word))
    collision_mode = *mode;
  else
    report_message("!Unknown collision constraint.");
  const char* now = collision_mode == kAllowCollisions ? "allow collisions."
                    : collision_mode == kNoCollisions  ? "no collisions."
                                                       : "fast no collisions.";
  if (par.verbose) output_textf("Collision constraint set to: %s\n", now);
}

void set_force_type(int type) {
  force_type = type;
  if (par.verbose) output_textf("Force type is %d.\n", force_type);
}

void anchors_clear() {
  execute_command("anchor");
}

void register_forces_commands() {
  register_command("anchor", anchor_command);
  register_command("rocket", rocket_command);
  register_command("selfavoid,self", selfavoid_command);
  register_command("collision,coll", collision_command);
  register_command("force", force_command);
  register_command("velocity,velo,veloc", velocity_command);
}

}  // namespace vortikal
