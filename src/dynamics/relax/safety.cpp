#include "dynamics/relax/safety.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <utility>

#include "app/shell/display.h"
#include "command/command.h"
#include "command/conditions.h"
#include "command/language.h"
#include "core/belongings.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "dynamics/relax/near_cylinders.h"

namespace vortikal {

Slot<bool(int)> bead_is_held;

namespace {

double distance_from_middle(int bead) {
  return vec_dist(link.position[bead], vec_midpoint(link.position[link.next[bead]], link.position[link.prev[bead]]));
}

/// No two components have bounding spheres that overlap.
bool components_separated() {
  struct Sphere {
    Vector3 centre;
    double radius = 0;
  };
  std::vector<Sphere> spheres;
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    Sphere sphere;
    for (int i = c.first; i <= c.last; ++i) sphere.centre += link.position[i] / c.beads();
    for (int i = c.first; i <= c.last; ++i)
      sphere.radius = std::fmax(sphere.radius, vec_dist(link.position[i], sphere.centre));
    for (const Sphere& other : spheres)
      if (vec_dist(sphere.centre, other.centre) < sphere.radius + other.radius) return false;
    spheres.push_back(sphere);
  }
  return true;
}

void safe_command(const CommandWords& line) {
  const bool safe = is_safe();
  if (line.word(1) == "-s") return output_text(safe ? "true\n" : "false\n");
  output_textf("Current position is %s", safe ? "safe.\n" : "not safe.\n");
}

/// Takes beads out of the link. Every per-bead value moves with its bead.
void take_beads_out(const std::vector<bool>& out) {
  std::vector<int> kept;
  for (int i = 0; i < link.bead_count; ++i)
    if (!out[i]) kept.push_back(i);
  const auto close_gaps = [&](auto& array) {
    for (std::size_t i = 0; i < kept.size(); ++i) array[i] = array[kept[i]];
  };
  close_gaps(link.position);
  close_gaps(link.velocity);
  close_gaps(link.force);
  close_gaps(link.scratch);
  close_gaps(link.rmass.change());
  int left = 0;
  for (int k = 0; k < link.component_count; ++k) {
    ComponentRecord& c = link.component[k];
    const int first = left;
    left += int(std::count(out.begin() + c.first, out.begin() + c.last + 1, false));
    c.first = first, c.last = left - 1;
  }
  const int before = std::exchange(link.bead_count, left);
  relink_all_components();
  beads_renumbered(before, kept);
  knot_moved();
}

/// Moves a bead step by step to the middle of its neighbours, as long as its two cylinders are clear of others. When
/// they aren't, the bead goes back and the answer is false.
template <class IsClear>
bool straighten(int bead, IsClear is_clear) {
  Vector3& place = link.position[bead];
  const Vector3 start = place, middle = vec_midpoint(link.position[link.next[bead]], link.position[link.prev[bead]]);
  const double step = slide_step(), way = vec_dist(start, middle);
  constexpr int kMostSteps = 100'000;
  if (!(step > 0 && way / step < kMostSteps)) return false;
  const Vector3 move = vec_toward(kOrigin, middle - start, step);
  bool clear = true;
  for (int left = int(way / step); left >= 0 && clear; --left) {
    place += move;
    knot_moved();
    clear = is_clear(place) && !user_interrupt_requested();
    if (clear && par.animal) display_view();
  }
  clear = clear && is_clear(middle);
  if (!clear) place = start;
  return clear;
}

/// Slides a bead to the middle of its neighbours; false, with the bead back in its place, when a strand is in the way.
bool straighten_test(int bead, int component) {
  return straighten(bead, [&](const Vector3& place) {
    return move_is_safe(place, bead, link.next[bead], component) &&
           move_is_safe(place, bead, link.prev[bead], component);
  });
}

/// Deletes a bead when that can't change the knot type. False when it stays.
bool delete_bead(int bead, bool slide_first) {
  if (!valid_bead(bead)) return false;
  undo_checkpoint();
  if (par.Debug) std::fprintf(stderr, "Trying to delete bead #%d.\n", bead);
  const int k = component_of_bead(bead);
  const ComponentRecord& c = link.component[k];
  if (c.beads() <= std::max(par.dbmin, 1)) return false;
  const bool open_end = !c.closed && (bead == c.first || bead == c.last);
  if (bead_is_held(bead) || (slide_first && !open_end && !straighten_test(bead, k))) return false;
  std::vector<bool> out(link.bead_count);
  out[bead] = true;
  take_beads_out(out);
  return true;
}

// Deleting many beads goes in rounds. In a round no two neighbours go, so every strand stays near its old place, and
// one grid of the old places serves for the whole round.

/// One round over all inner beads that stand at most so far from the middle of their neighbours. Gives how many went.
int delete_round(int most, double farthest) {
  const CylinderGrid grid(std::max(par.close, 0.0) + 2 * (farthest + slide_step()));
  std::vector<bool> gone(link.bead_count), stays(link.bead_count);
  std::vector<NearCylinder> near;
  int deleted = 0;
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    int left = c.beads();
    for (int i = c.first + !c.closed; i <= c.last - !c.closed && deleted < most && left > std::max(par.dbmin, 1); ++i) {
      const int next = link.next[i], prev = link.prev[i];
      if (stays[i] || bead_is_held(i) || distance_from_middle(i) > farthest) continue;
      if (user_interrupt_requested()) break;
      near.clear();
      grid.find(i, INT_MAX, near);
      grid.find(prev, INT_MAX, near);
      const bool straight = straighten(i, [&](const Vector3& place) {
        return std::none_of(near.begin(), near.end(), [&](const NearCylinder& other) {
          const int start = gone[other.start] ? link.prev[other.start] : other.start, end = link.next[start];
          auto too_near = [&](int neighbour) {
            return start != i && start != neighbour && end != i && end != neighbour &&
                   too_close(place, link.position[neighbour], link.position[start], link.position[end]);
          };
          return too_near(next) || too_near(prev);
        });
      });
      if (!straight) continue;
      gone[i] = stays[prev] = stays[next] = true;
      link.next[prev] = next;
      link.prev[next] = prev;
      --left;
      ++deleted;
    }
  }
  take_beads_out(gone);
  return deleted;
}

/// Deletes beads as long as there are more than this and any can go.
void delete_beads_downto(int beads) {
  undo_checkpoint();
  const int before = link.bead_count;
  while (link.bead_count > beads && !user_interrupt_requested()) {
    double mean = 0, largest = 0;
    for (int i = 0; i < link.bead_count; ++i) {
      mean += distance_from_middle(i) / link.bead_count;
      largest = std::max(largest, distance_from_middle(i));
    }
    // The straightest go first; when none of them can, all may try.
    const int most = link.bead_count - std::max(beads, 0);
    if (!delete_round(most, 2 * mean) && !delete_round(most, largest)) break;
  }
  if (link.bead_count != before)
    knot_changed();
  else if (before > beads && !is_safe())
    report_message("!no bead can be deleted: strands are nearer than `close'");
}

/// The forms of `delete` that choose beads.
bool delete_beads_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (word == "downto" && line.numeric(2)) {
    delete_beads_downto(line.integer(2));
    return true;
  }
  if ((word != "bead" && word != "us-bead") || line.count() < 2) return false;
  int bead = line.numeric(2) ? line.integer(2) : -1;
  if (!parse_bead_reference(bead, line.word(2))) return true;
  if (!valid_bead(bead)) {
    report_messagef("!no bead `%s'", line.word(2).c_str());
    return true;
  }
  if (delete_bead(bead, word == "bead"))
    knot_changed();
  else
    report_messagef("bead %d can't be deleted", bead);
  return true;
}

}  // namespace

bool delete_bead_default(int bead) {
  return delete_bead(bead, true);
}

void delete_downto_help() {
  static int presses = 0;
  if (++presses <= 5)
    output_text(
        "\n\n**** This button is equivalent to `delete downto 0'.\n"
        "     Minimum number of beads in any component is controlled by the `dbmin' slider (below the button).\n");
  else
    output_text("\n\n");
  execute_command("del downto 0");
  if (par.stusplit == 0)
    output_text("**** If knot seems stuck, try changing `stusplit' to a non-zero value (slider to the right).\n\n");
}

void register_safety_commands() {
  register_command("safe", safe_command);
  register_condition("safe", [] { return double(is_safe()); });
  register_condition("unsafe", [] { return double(!is_safe()); });
  register_condition("compsep", [] { return double(components_separated()); });
  delete_beads = delete_beads_command;
}

}  // namespace vortikal
