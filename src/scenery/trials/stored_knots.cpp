/*
 * Tries links as Knot values: taken from the scene, blended, written to a file and put back. One
 * struct holds the states between calls of tween_test, so a start has to be kept before a number
 * can blend. save_knot_test writes the file that bknot_test reads, both under the same relative
 * name.
 */
#include "scenery/trials/stored_knots.h"

#include <filesystem>

#include "construct/shaping/pots.h"
#include "core/files.h"
#include "core/link.h"
#include "core/output.h"
#include "knotio/files/object_file.h"
#include "knotio/objects/scene.h"
#include "knotio/objects/snapshots.h"

namespace vortikal {

namespace {

constexpr char kTestFile[] = "test-knot.dat";

struct StoredKnots {
  Knot start, end, between;
} stored;

}  // namespace

void tween_test(const CommandWords& line) {
  if (line.word(1) == "a") {
    stored.start = stored.between = knot_from_scene();
    return;
  }
  if (line.word(1) == "b") {
    stored.end = knot_from_scene();
    return;
  }
  // `3 4` is taken as 3/4, so t is 0.75; the cast to double keeps the division from being an
  // integer one, which would give 0.
  const bool fraction = line.count() == 2 && line.kind(1) == kInteger && line.kind(2) == kInteger;
  if (fraction && line.integer(2) == 0) return report_message("!can't divide by 0");
  const double t = fraction ? double(line.integer(1)) / line.integer(2) : line.real(1);
  if (stored.start.filaments.empty())
    return report_message("!no knot is stored, use `test tween a' and `test tween b'");
  output_textf("interpolating by %.3f\n", t);
  if (knot_interpolate(stored.between, stored.start, stored.end, t)) knot_to_scene(stored.between);
}

void save_knot_test() {
  for (const char* command : {"load brunnian4.k", "open 2", "open 0"}) execute_command(command);
  if (nothing_to_write(link.bead_count)) return;
  // Taken before `delete all`, since the value has to outlive the link it was read from.
  Knot knot = knot_from_scene();
  execute_command("delete all");
  output_textf("number of filaments is %d\n", knot.numFilaments());
  knot.name = "Pluto";
  knot.meta = {{"type", "dwarf planet"},
               {"orbital period", "247.94 years"},
               {"perihelion", "29.658 AU"},
               {"aphelion", "49.305 AU"},
               {"discovery date", "February 18, 1930"}};
  write_whole_file(kTestFile, knot_write_binary(knot));
}

void bknot_test() {
  // Without the file the trial ends silently, and a file that can't be read leaves the link as it
  // is.
  if (!std::filesystem::exists(kTestFile)) return;
  if (const auto knot = read_knot_object(kTestFile)) knot_to_scene(*knot);
}

void join_pieces_test() {
  // A link that is already there is tried as it stands; div.k fills in for an empty one.
  if (link.component_count == 0) execute_command("load div.k");
  for (const char* command :
       {"mode cb", "vscale = .666", "bradius = .12", "cradius = .1", "label-mode = 3", "show labels grid orient"})
    execute_command(command);
  const LinkSetAside users_link;  // a trial of the joining; `join grid' is there to keep its result
  knot_join_by_pots(knot_from_scene());
}

}  // namespace vortikal
