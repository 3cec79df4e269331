/*
 * Keeps line figures that have two shapes and draws them at a blend between the two. A group is
 * born from the current link: its components and beads are copied into `groups`, and the link is
 * then deleted. Commands set a group's state, place and turning, while the clock-driven values
 * move on inside the drawing itself, so they change only as frames are drawn. Scenery objects
 * refer to a group by its index in `groups`, which is why clearing the groups also removes the
 * objects that show them.
 */
#include "scenery/objects/groups.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include <GL/gl.h>

#include "command/command.h"
#include "command/options.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"
#include "core/time.h"
#include "render/appearance/colour.h"
#include "render/appearance/gl_options.h"
#include "scenery/objects/scenery.h"

namespace vortikal {

namespace {

constexpr int kStates = 2;
// Later than any clock reading, so `now > transform_start` stays false; group_moves compares with
// it to learn whether a change is still due.
constexpr double kNever = 1e300;

/// The beads of the first state, then those of the second. Angles are degrees, times seconds of the program.
struct ComponentGroup {
  std::string name;
  std::vector<Vector3> positions;
  std::vector<ComponentRecord> components;
  double state = 0;  ///< 0 the first, 1 the second; in between all is in between
  // While `axis` is the zero vector, group_draw leaves out the turn by `angle`.
  Vector3 axis, rotation_axis = kAxisZ, position;
  double angle = 0;
  // `frequency` is in degrees per second, but `phase` is added once per new frame, however long
  // that frame took. `rotation` is the angle reached so far, which group_draw wraps at 360.
  double frequency = 0, phase = 0, rotation = 0;
  double last_draw = 0, turns_since = 0;
  double radius = 0;  ///< of the first state
  double transform_start = kNever, transform_duration = 1;

  // Component k of the first state is paired with component k plus this number.
  int components_per_state() const { return int(components.size()) / kStates; }
};
std::vector<ComponentGroup> groups;
double line_width = 1;
bool announced = false;

// The pointer leads into the vector, so it must not be kept across an add or a clear.
ComponentGroup* existing(int group) {
  return group >= 0 && group < std::ssize(groups) ? &groups[group] : nullptr;
}

// The first half of the link's components becomes the first state and the second half the second,
// paired in order: of 4 components, 0 goes with 2 and 1 with 3.
void group_add(const std::string& name, int states) {
  if (!std::exchange(announced, true)) output_text("init_groups () NOT MEMORY MANAGED PROPERLY!!\n");
  if (link.bead_count < 3) return report_message("!nothing to add");
  if (states < 1) return report_message("!must have at least one state");
  const int n = link.component_count, half = n / 2;
  if (n % states) report_messagef("!number of components (%d) must be multiple of number of states (%d)", n, states);
  if (states != kStates) return report_message("!can only handle 2 states for now!");
  if (half == 0) return;  // it would hold nothing, and the link would be lost
  // Partners need equal bead counts, because group_draw blends them bead by bead at a fixed
  // offset.
  for (int i = 0; i < half; ++i) {
    const int a = link.component[i].beads(), b = link.component[i + half].beads();
    if (a != b) return report_messagef("!number of beads (%d) is not equal to (%d)", a, b);
  }
  ComponentGroup group;
  group.name = name;
  group.components.assign(link.component.begin(), link.component.begin() + n);
  group.positions.assign(link.position.begin(), link.position.begin() + link.bead_count);
  // Beads of the first state end with the last bead of its last component. Distances are taken
  // from the origin, around which the group spins, so this is the rim on which group_roll_distance
  // lets it roll.
  for (int i = 0; i <= group.components[half - 1].last; ++i)
    group.radius = std::max(group.radius, vec_length(group.positions[i]));
  group.last_draw = picture_seconds();
  groups.push_back(std::move(group));
  // Must come after the copies above, as it empties the link that they are taken from.
  execute_command("delete all");
}

void groups_list() {
  for (int i = 0; i < std::ssize(groups); ++i) {
    const ComponentGroup& g = groups[i];
    output_textf("#%d: %s ns %d nb %d nc %d ra %f\n", i, g.name.c_str(), kStates, int(g.positions.size()),
                 int(g.components.size()), g.radius);
  }
}

/// Ends a change that has begun, which would go on from its own state.
void set_state(ComponentGroup& group, double state) {
  group.state = state;
  // A change that still waits for its start is kept. After `transform 5 2` and `state 0.5` the
  // group stays at 0.5 for five seconds and then runs from 0 to 1 in two.
  if (picture_seconds() > group.transform_start) group.transform_start = kNever;
}

// The groups themselves stay, and so does `axis`, which has no effect once `angle` is 0.
void groups_reset() {
  for (ComponentGroup& g : groups) {
    g.state = g.angle = g.frequency = g.phase = g.rotation = 0;
    g.transform_start = kNever;
    g.position = kOrigin;
    g.rotation_axis = kAxisZ;
  }
  line_width = 1;
  output_text("groups reset\n");
}

/// What shows a group goes with it, or it would show the next one of that number.
void groups_clear() {
  std::erase_if(scenery_objects, [](const SceneryObject& object) { return object.kind == SceneryObject::Group; });
  groups.clear();
  announced = false;
}

const OptionWord<> kOptions[] = {
    {"add", [](const CommandWords& line) { group_add(line.word(2), line.integer(3)); }},
    {"list", [](const CommandWords&) { groups_list(); }},
    {"reset", [](const CommandWords&) { groups_reset(); }},
    {"rolling", [](const CommandWords&) {}},  // `scenery rolling` tells it; objects roll, groups don't
    {"state",
     [](const CommandWords& line) {
       for (ComponentGroup& g : groups) set_state(g, line.real(2));
     },
     "STATE"},
    {"width", [](const CommandWords& line) { line_width = line.real(2); }, "WIDTH"},
    {"zerotime", [](const CommandWords&) {}},  // times count from the start of the program
    {"init", [](const CommandWords&) { groups_clear(); }}};

/// An option of one group with the number of words that it reads.
struct GroupOption {
  // The numbers travel in one Vector3, so an option can read three at most.
  int numbers;
  void (*set)(ComponentGroup& group, const Vector3& v);
};
const OptionWord<GroupOption> kGroupOptions[] = {
    {"axis", {3, [](ComponentGroup& g, const Vector3& v) { g.axis = v; }}},
    {"raxis", {3, [](ComponentGroup& g, const Vector3& v) { g.rotation_axis = v; }}},
    {"position", {3, [](ComponentGroup& g, const Vector3& v) { g.position = v; }}},
    {"angle", {1, [](ComponentGroup& g, const Vector3& v) { g.angle = v.x; }}},
    {"rotation",
     {3,
      [](ComponentGroup& g, const Vector3& v) {
        g.frequency = v.x, g.phase = v.y, g.rotation = v.z;
        g.last_draw = g.turns_since = picture_seconds();  // it turns from now on, not since the last frame
      }}},
    {"transform",
     {2,
      [](ComponentGroup& g, const Vector3& v) {
        // The arguments are a delay and a duration. `transform 2 4` at second 10 starts at 12, and
        // at second 15 the state is 3 / 4 = 0.75.
        g.transform_start = picture_seconds() + v.x;
        g.transform_duration = v.y;
      }}},
    {"state", {1, [](ComponentGroup& g, const Vector3& v) { set_state(g, v.x); }}},
    {"rolling",
     {1,
      [](ComponentGroup&, const Vector3& v) {
        if (v.x != 0) report_message("!rolling is not working!");
      }}},
    {"info", {0, [](ComponentGroup& g, const Vector3&) {
                output_textf(
                    "Group %s (%d) in state %f (%d states)\naxis %f %f %f\nrotation freq %f phase %f current %f\n",
                    g.name.c_str(), int(&g - groups.data()), g.state, kStates, g.axis.x, g.axis.y, g.axis.z,
                    g.frequency, g.phase, g.rotation);
              }}}};

// Options take effect one by one as they are read, so those before a bad one have already been
// applied. An unknown word is skipped, while missing numbers end the line.
void change_group(ComponentGroup& group, const CommandWords& line) {
  for (int i = 2; i <= line.count(); ++i) {
    const GroupOption* const option = find_option(kGroupOptions, line.word(i));
    if (!option) {
      report_messagef("!unknown option `%s'", line.word(i).c_str());
      continue;
    }
    // For `group g axis 1 0` the option is word 2 and needs words up to 5, but the count is 4, so
    // the usage is shown.
    if (i + option->numbers > line.count()) {
      std::string usage = "!usage: group " + line.word(1) + " " + line.word(i);
      for (int n = 0; n < option->numbers; ++n) usage += " NUMBER";
      return report_message(usage);
    }
    Vector3 v;
    for (int n = 0; n < option->numbers; ++n) v[n] = line.real(i + 1 + n);
    option->set(group, v);
    i += option->numbers;
  }
}

void group_command(const CommandWords& line) {
  const int group = group_find(line.word(1));
  // A group may be called by the first letter of an option.
  if (run_option(kOptions, line, group < 0 ? match_abbrev : match_whole)) return;
  if (!announced) return report_message("!no groups");
  if (group < 0) return report_messagef("!no group with name `%s'", line.word(1).c_str());
  change_group(groups[group], line);
}

}  // namespace

int group_find(std::string_view name) {
  // The search runs backwards, so the newest of several groups with one name wins. Without a match
  // `found` is rend() and the result is 0 - 1 = -1.
  const auto found = std::ranges::find(groups.rbegin(), groups.rend(), name, &ComponentGroup::name);
  return int(groups.rend() - found) - 1;
}

int group_count() {
  return int(groups.size());
}

Vector3 group_position(int group) {
  const ComponentGroup* const g = existing(group);
  return g ? g->position : kOrigin;
}

double group_roll_distance(int group, double seconds) {
  const ComponentGroup* const g = existing(group);
  if (!g) return 0;
  // Circumference times turns: radius 1 at 90 degrees per second for 2 seconds is half a turn,
  // about 3.14. Time before the last `rotation` option doesn't count, hence the minimum.
  return g->radius * 2 * kPi * g->frequency * std::min(seconds, picture_seconds() - g->turns_since) / 360;
}

bool group_moves(int group) {
  const ComponentGroup* const g = existing(group);
  // A transform that has yet to start counts too; otherwise no new frame might be asked for and it
  // would never be seen to begin.
  return g && (g->frequency != 0 || g->phase != 0 || g->transform_start < kNever);
}

void group_draw(int group) {
  ComponentGroup* const g = existing(group);
  if (!g) return;
  const double now = picture_seconds();
  if (now > g->transform_start) {
    // A duration of zero or less jumps straight to the second state, which also avoids the
    // division. The minimum yields exactly 1 at the end, so the comparison below is reliable.
    g->state = g->transform_duration > 0 ? std::min(1.0, (now - g->transform_start) / g->transform_duration) : 1;
    if (g->state == 1) g->transform_start = kNever;  // from now on the user sets the state
  }
  if (now != g->last_draw)  // else this is the other eye, another tile, or another object that shows the group
    g->rotation = fmod_floor(g->rotation + g->frequency * (now - g->last_draw) + g->phase, 360);
  g->last_draw = now;

  glPushAttrib(GL_ENABLE_BIT | GL_LINE_BIT);
  glDisable(GL_LIGHTING);
  glPushMatrix();
  // OpenGL applies the last call first: the beads spin about `rotation_axis`, then move to
  // `position`, and the turn about `axis` swings the whole around the origin.
  if (g->axis != kOrigin) glRotated(g->angle, g->axis.x, g->axis.y, g->axis.z);
  // OpenGL rejects a width of zero or less, so there is a lower bound.
  glLineWidth(float(std::max(0.01, line_width * line_width_scale)));
  glTranslated(g->position.x, g->position.y, g->position.z);
  glRotated(g->rotation, g->rotation_axis.x, g->rotation_axis.y, g->rotation_axis.z);
  for (int k = 0; k < g->components_per_state(); ++k) {
    const ComponentRecord& c = g->components[k];
    // Distance from a bead to its partner in the second state. If this component starts at bead 0
    // and its partner at 100, bead 10 blends with bead 110.
    const int other = g->components[k + g->components_per_state()].first - c.first;
    const Colour seen = colour_for_both_eyes({c.red, c.green, c.blue});
    glColor3d(seen.red, seen.green, seen.blue);
    glBegin(GL_LINE_LOOP);
    for (int i = c.first; i <= c.last; ++i) {
      const Vector3 p = vec_lerp(g->positions[i], g->positions[i + other], g->state);
      glVertex3d(p.x, p.y, p.z);
    }
    glEnd();
  }
  glPopMatrix();
  glPopAttrib();
}

void register_group_commands() {
  register_command("group", group_command);
}

}  // namespace vortikal
