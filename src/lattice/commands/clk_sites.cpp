// Obstacles in the lattice, and how its sites are shown.

#include <algorithm>
#include <cmath>
#include <utility>

#include <GL/gl.h>

#include "app/shell/display.h"
#include "construct/shaping/transform.h"
#include "core/files.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "dynamics/measures/shape_measures.h"
#include "knotio/objects/snapshots.h"
#include "lattice/commands/clk_options.h"
#include "lattice/commands/settings.h"
#include "lattice/commands/shown_knot.h"
#include "lattice/engine/sites.h"
#include "render/images/image_readers.h"
#include "render/specials/special_items.h"
#include "scenery/objects/scenery.h"

namespace vortikal {

namespace {

// Stands for a curb plane that has not been set. `clk curb init` writes it into the whole array
// and the report passes over entries that hold it.
constexpr int kUnsetCurb = 1123123;
// Under the int limit of 2,147,483,647 with about 147 million to spare, so adding a lattice offset
// doesn't overflow.
constexpr int kFarAway = 2'000'000'000;

// Both ends belong to the box, so this one is 61 sites wide. It is in lattice coordinates, before
// the engine's offset is added, and `clk show` and `clk squish` both replace it.
LatticeBox display_box{{-30, -30, -30}, {30, 30, 30}};
CurbPlanes curbs{};

/// Centring the link, or the knot in the lattice, would move it against its obstacles.
void edited(bool knot_sites_too = false) {
  lattice.auto_centre = false;
  if (main_engine) main_engine->recentres = false;
  // Set when the knot's own sites may have been overwritten. Plain filling leaves it alone, as
  // knot sites hold 1 as well.
  if (knot_sites_too) lattice.edited = true;
}

/// A size or a place. One far outside every lattice is cut down, so that sums of a few of them stay in range.
int site_number(const CommandWords& line, int n) {
  constexpr int kFarthest = 100'000'000;
  return std::clamp(line.integer(n), -kFarthest, kFarthest);
}

/// Between two corners, given in any order. Nothing after the usage text.
std::optional<LatticeBox> get_bfacf_min_max(const CommandWords& line) {
  // Starts as a box of one site and grows to take in the other corner, so (5, 0, 0) and (-5, 1, 1)
  // give low (-5, 0, 0) and high (5, 1, 1).
  const auto between = [](const IntVector3& a, const IntVector3& b) { return LatticeBox{a, a}.with(b); };
  const auto numbers = [&](int first) {
    return IntVector3{site_number(line, first), site_number(line, first + 1), site_number(line, first + 2)};
  };
  // With no numbers typed the range is still 1 to 1, not an empty 1 to 0, so the missing word
  // itself is put to the test.
  if (const int n = line.count(); line.numeric(1, std::max(n, 1))) {
    const int size = site_number(line, 1);
    if (n == 1) return between({-size, -size, -size}, {size, size, size});
    // The numbers are half sizes: 3 4 5 reaches from (-3, -4, -5) to (3, 4, 5), which is 7 by 9 by
    // 11 sites.
    if (n == 3) return between(-numbers(1), numbers(1));
    if (n == 6) return between(numbers(1), numbers(4));
  }
  const char* word = line.word(0).c_str();
  output_textf("Usage: clk %s SIZE\n       clk %s XSIZE YSIZE ZSIZE\n       clk %s XMIN YMIN ZMIN XMAX YMAX ZMAX\n",
               word, word, word);
  return {};
}
/// For `fill`, `clear` and `box`. Nothing after a message, also when there is no lattice to change.
std::optional<LatticeBox> box_with_offset(const CommandWords& line) {
  const std::optional<LatticeBox> box = get_bfacf_min_max(line);
  // Callers use `main_engine` without a look of their own once they have a box, so the test for an
  // empty lattice has to stay here.
  if (!box || lattice_is_empty()) return {};
  return LatticeBox{box->low + lattice.fill_offset, box->high + lattice.fill_offset};
}
void announce(const char* doing, const LatticeBox& box) {
  if (par.verbose)
    output_textf("%s from (%d, %d, %d) to (%d, %d, %d)\n", doing, box.low.x, box.low.y, box.low.z, box.high.x,
                 box.high.y, box.high.z);
}

// Gives its own message, so a caller just returns on false.
bool is_cubic() {
  if (!lattice_size.cubic()) report_message("!not implemented for variable size lattices yet");
  return lattice_size.cubic();
}

/// The sites in a cube around points along the link.
void set_tubes(CubicLatticeKnot& engine, std::uint8_t value) {
  // The samples lie at 0.0 to 0.9 of the way. In a closed component the far bead is the start of
  // another cylinder and gets its cube there.
  constexpr int kSamples = 10;
  // Rounded to whole sites: a radius of 1.2 becomes 1 and gives cubes 3 sites wide, and 0.4
  // becomes 0 and gives single sites.
  const int r = round_to_int(par.sradius);
  for_each_cylinder([&](int bead, int) {
    const Vector3 from = vec_from_ivec(site_at(link.position[bead])),
                  to = vec_from_ivec(site_at(link.position[link.next[bead]]));
    for (int i = 0; i < kSamples; ++i) {
      const IntVector3 p = ivec_from_vec(vec_lerp(from, to, double(i) / kSamples));
      clk_fill_box(engine, value, {{p.x - r, p.y - r, p.z - r}, {p.x + r, p.y + r, p.z + r}});
    }
  });
}

// `first` is the word with the radius, and the centre starts at the word after it. That is word 1
// in `clk sphere` but word 2 in `clk fill sphere`, where the shape's name comes before it.
void set_sphere(const CommandWords& line, int first, std::uint8_t value, bool tell) {
  const Vector3 centre = line.vector(first + 1);
  bfacf_set_lattice_sphere(*main_engine, value, line.real(first), centre);
  if (tell)
    output_textf("%s lattice with sphere of radius %.2f centered at (%.2f, %.2f, %.2f)\n",
                 value ? "filling" : "clearing", line.real(first), centre.x, centre.y, centre.z);
}

// Named shapes are tried first, and whatever is left is read as the numbers of a box. `0moves` and
// `tube` count only when they stand alone, while `sphere` takes numbers after it. Only the box is
// moved by the fill offset.
void fill_or_clear(const CommandWords& line, bool fill) {
  const std::string& word = line.word(1);
  if (line.count() == 1 && match_abbrev(word, "0moves")) {
    if (!main_engine) return;
    fill_clear_0moves(*main_engine, fill);
    return refill_knot_sites();
  }
  if (line.count() == 1 && match_abbrev(word, "tube")) {
    if (!is_cubic() || !main_engine) return;
    set_tubes(*main_engine, fill);
    // Clearing writes 0 along the knot itself, so its sites are marked as overwritten. A fill
    // writes 1, which they hold anyway.
    return edited(!fill);
  }
  if (match_abbrev(word, "sphere")) {
    if (!main_engine) return;
    set_sphere(line, 2, fill, true);
    return edited(!fill);
  }
  const std::optional<LatticeBox> box = box_with_offset(line);
  if (!box) return;
  announce(fill ? "Filling lattice" : "Clearing lattice", *box);
  clk_fill_box(*main_engine, fill, *box);
  edited(!fill);
}
// Without further words it writes just the knot's own sites again.
void clk_fill(const CommandWords& line) {
  line.count() == 0 ? refill_knot_sites() : fill_or_clear(line, true);
}

void clk_object(const CommandWords& line) {
  if (!is_cubic() || !main_engine) return;
  if (scenery_rasterize_by_id(line.integer(1), match_abbrev(line.word(2), "fill"), *main_engine)) edited(true);
}

/// Every pixel is a column of sites: bright ones are filled, black ones cleared.
void bfacf_fill_lattice_with_image(const CommandWords& line) {
  if (!line.count()) return report_message("!needs a file name");
  if (!is_cubic() || !main_engine) return;
  const std::string name = add_extension(".ppm", line.word(1));
  const std::optional<Image> picture = read_raw_pnm(name);
  if (!picture) return;
  const int half = main_engine->size.x / 2;
  // Without numbers the columns stop 2 sites short of half the size: in a lattice of 128 they run
  // from z = -62 to 62.
  int low = 2 - half, high = half - 2;
  // One number is a half height, so 5 means -5 to 5. Two numbers are the ends themselves, in any
  // order.
  if (line.count() == 2) low = -site_number(line, 2), high = site_number(line, 2);
  if (line.count() > 2) std::tie(low, high) = std::minmax({line.integer(2), line.integer(3)});
  for (int row = 0; row < picture->height; ++row)
    for (int column = 0; column < picture->width; ++column) {
      // Puts the middle of the picture on the z axis: in one 101 pixels wide, column 50 lands on x
      // = 0.
      const int x = column - picture->width / 2, y = row - picture->height / 2;
      // Pixels that would fall near or beyond the sides of the lattice are dropped, so a picture
      // too large is cropped and not scaled.
      if (std::abs(x) > half - 2 || std::abs(y) > half - 2) continue;
      // Rows are read from the last to the first, so in a picture 100 high, row 99 goes to y =
      // -50. Any value but 0 counts as bright, so dark grey fills too.
      const bool bright = *picture->pixel(column, picture->height - 1 - row);
      clk_fill_box(*main_engine, bright, {{x, y, low}, {x, y, high}});
    }
  output_textf("filled / cleared lattice with image `%s' from z = %d to z = %d\n", name.c_str(), low, high);
  edited(true);
}

void clk_sphere(const CommandWords& line) {
  if (!main_engine) return;
  // The order of steps makes a hollow shell: the ball is filled, grown by the dilation and emptied
  // again at its old radius, which leaves the layer that was added outside it.
  set_sphere(line, 1, 1, par.verbose);
  print_verbose("dilating lattice\n");
  dilate_lattice(*main_engine);
  set_sphere(line, 1, 0, par.verbose);
  if (const int sites = count_lattice_value(*main_engine, 1))
    report_messagef("!knot path intersects sphere boundary (%d sites)", sites);
  print_verbose("refilling knot paths\n");
  // Emptying the ball also wiped the part of the knot inside it. As that is put right here,
  // `edited` needs no mark for the knot's sites.
  refill_knot_sites();
  edited();
}

void clk_box(const CommandWords& line) {
  const std::optional<LatticeBox> box = box_with_offset(line);
  if (!box) return;
  const LatticeSize& size = main_engine->size;
  // With the offset added, sites count from 0 to size - 1 along each axis, which is what the next
  // test compares with.
  const IntVector3 low = box->low + main_engine->offset, high = box->high + main_engine->offset;
  // Refused only when the box passes the lattice on all six sides, so that no wall of it would be
  // inside. One that sticks out on fewer sides is still made. With size 64 and offset 32, a box
  // from -33 to 32 becomes -1 to 64 and is refused.
  if (std::max({low.x, low.y, low.z}) < 0 && high.x >= size.x && high.y >= size.y && high.z >= size.z)
    return report_message("!the box must be smaller than the lattice, see `clk size'");
  announce("Creating box", *box);
  clk_fill_box(*main_engine, 1, *box);
  const IntVector3 one{1, 1, 1};
  // Emptying a box one site smaller on each side leaves walls one site thick: -5 to 5 is emptied
  // from -4 to 4. This also wipes the knot's sites inside, hence the refill after it.
  clk_fill_box(*main_engine, 0, {box->low + one, box->high - one});
  refill_knot_sites();
  edited();
}

void clk_invert(const CommandWords&) {
  if (!main_engine) return;
  invert_lattice(*main_engine);
  // The knot's sites may be flipped with the rest, so they count as overwritten.
  lattice.edited = true;
}

void clk_dilate(const CommandWords& line) {
  constexpr std::uint8_t kKnot = 3;
  if (!main_engine) return;
  // Earlier edits are settled before the dilation, which spreads from whatever the lattice holds
  // at that moment.
  refill_after_edits();
  const bool around_knot = match_abbrev(line.word(1), "curb");
  if (around_knot) {
    output_text("dilating, avoiding the knot\n");
    // For the time of the dilation the knot's sites carry a value of their own, so that obstacles
    // grow and the knot doesn't. They have to be set back to 1 afterwards, the value of an
    // occupied site.
    clk_mark_vertices(*main_engine, kKnot);
  }
  dilate_lattice(*main_engine);
  if (around_knot) clk_mark_vertices(*main_engine, 1);
  main_engine->recentres = false;  // the new sites are obstacles
}

/// A wall that follows the knot on its positive x side.
void clk_wall(const CommandWords& line) {
  // Both ends of a box are filled, so the wall is 3 sites thick and 109 wide.
  constexpr int kHalfWidth = 54, kThickness = 2, kGuide = 30;
  if (line.count() == 2 && match_abbrev(line.word(1), "action")) {
    lattice.wall_action = line.word(2);
    return output_textf("wall action set to `%s'\n", line.word(2).c_str());
  }
  const bool guides = line.integer(1) == 2;
  if (!main_engine) return;
  const LatticeBox extent = clk_get_extent(*main_engine);
  // The first free x beyond the knot, but not below 0: a knot that ends at x = 4 gets its wall at
  // 5, and one that ends at -7 gets it at 0.
  const int place = std::max(extent.high.x, -1) + 1;
  // The hook runs only when the wall has moved, so this must come before the new place is stored.
  if (place != lattice.wall) run_hook_alias("~moveWallAnnounce", std::to_string(place));
  if (!main_engine) return;  // the user's line may have dropped it
  lattice.wall = place;
  clk_fill_box(*main_engine, 1, {{place, -kHalfWidth, -kHalfWidth}, {place + kThickness, kHalfWidth, kHalfWidth}});
  if (guides) {
    // Two blocks, above and below the knot in y, leave a channel just as wide as the knot for it
    // to move along x.
    clk_fill_box(*main_engine, 1, {{0, extent.high.y + 1, -2}, {kGuide, kGuide, 2}});
    clk_fill_box(*main_engine, 1, {{0, -kGuide, -2}, {kGuide, extent.low.y - 1, 2}});
  }
  edited();
  // The wall is at 0 once the whole knot lies at negative x. The action is taken out of the
  // settings before it runs, so it runs once and may itself set the next one.
  if (place == 0) std::exchange(lattice.wall_action, {}).run();
}

void clk_smbox(const CommandWords& line) {
  if (!main_engine) return;
  const int n = line.count() ? site_number(line, 1) : 1;
  const auto [low, high] = clk_get_extent(*main_engine);
  const Kept no_offset(lattice.fill_offset, IntVector3{});  // the box belongs to the knot
  // A margin of 1 round a knot from x = 0 to 4 puts the walls at -1 and 5. `box` adds the fill
  // offset, so the zero must hold until the command is done; the old offset returns when the
  // function ends.
  execute_commandf("bfacf box %d %d %d %d %d %d", low.x - n, low.y - n, low.z - n, high.x + n, high.y + n, high.z + n);
}

/// Plates below and above the knot.
void clk_squish(const CommandWords& line) {
  const std::optional<LatticeBox> box = get_bfacf_min_max(line);
  if (!box || !main_engine) return;
  const auto [low, high] = clk_get_extent(*main_engine);
  // Only x and y come from the typed box, as z follows the knot: one from z = 0 to 3 gets plates
  // at -1 and 4. The display box is set to match, so that both plates can be shown.
  display_box = {{box->low.x, box->low.y, low.z - 1}, {box->high.x, box->high.y, high.z + 1}};
  for (const int z : {display_box.low.z, display_box.high.z})
    clk_fill_box(*main_engine, 1, {{box->low.x, box->low.y, z}, {box->high.x, box->high.y, z}});
  edited();
}

void clk_ldslab(const CommandWords& line) {
  if (link.component_count != 1) return report_message("!nuthin' loaded");
  const int height = line.count() ? site_number(line, 1) : 2;
  const Box extent = knot_bbox();
  const int tall = round_to_int(extent.high.z - extent.low.z);
  if (tall > height) return report_messagef("!knot is too tall (%d) to fit in slab of height %d", tall, height);
  // Kept so that the link can be put back where it was if the engine can't load it.
  const KeptLink link_before;
  translate_link({0, 0, -extent.low.z});
  // Has to be off before loading, or the link might be moved away from z = 0, where it has just
  // been put.
  lattice.auto_centre = false;
  if (!load_engine_from_link()) return link_before.put_back();
  const int low = clk_get_extent(*main_engine).low.z;  // loading has centred a knot far away
  const Kept no_offset(lattice.fill_offset, IntVector3{});
  // The walls lie just outside the slab: with height 2 and the knot's lowest site at 0 they are at
  // z = -1 and 3, which leaves layers 0, 1 and 2. The first command takes half sizes and clears
  // old obstacles around the slab.
  execute_commandf("bfacf clear 124 124 %d;bfacf box -124 -124 %d 124 124 %d", height + 2, low - 1, low + height + 1);
}
void clk_fitslab(const CommandWords&) {
  if (!main_engine) return;
  const auto [low, high] = clk_get_extent(*main_engine);
  // The plates touch the knot's lowest and highest layers and run past the lattice in x and y, so
  // there is no way round them.
  for (const int z : {low.z - 1, high.z + 1})
    clk_fill_box(*main_engine, 1, {{-kFarAway, -kFarAway, z}, {kFarAway, kFarAway, z}});
  main_engine->recentres = false;  // the link may be centred all the same
  output_textf("knot extends from z = %d to z = %d and fits in slab of height %d\n", low.z, high.z, high.z - low.z);
}

void clk_curb_report() {
  output_text("curbs at: ");
  // The six planes are two rounds of x, y and z, so the same letter can appear twice, as for
  // entries 1 and 4.
  for (int i = 0; i < 6; ++i)
    if (curbs[i] != kUnsetCurb) output_textf("%c=%d ", "xyzxyz"[i], curbs[i]);
  output_text("\n");
}
void clk_curb(const CommandWords& line) {
  constexpr int kLowestNote = 74;
  const std::string& word = line.word(1);
  // Comes before the test for a loaded knot, so the planes can be reset without one.
  if (line.count() == 1 && match_abbrev(word, "init")) return curbs.fill(kUnsetCurb);
  if (nuthin_loaded()) return;
  if (!line.count()) return clk_curb_report();
  const std::optional<int> moved = curb_lattice(*main_engine, word, site_number(line, 2), curbs);
  if (!moved) return report_messagef("!unknown option `%s'", word.c_str());
  // The note rises by 2 for each unit moved: 1 plays 76 and 3 plays 80. Nothing sounds when
  // nothing moved.
  if (*moved && is_command("play")) execute_commandf("play %d", kLowestNote + 2 * *moved);
  edited();
}

// The offset is added to the boxes of `fill`, `clear` and `box`, not to spheres or tubes. Without
// numbers it is just printed.
void clk_fcoffset(const CommandWords& line) {
  if (line.count()) lattice.fill_offset = {site_number(line, 1), site_number(line, 2), site_number(line, 3)};
  const IntVector3& offset = lattice.fill_offset;
  output_textf("fill/clear offset set to (%d, %d, %d)\n", offset.x, offset.y, offset.z);
}

void clk_recentre(const CommandWords&) {
  if (main_engine) recentre_knot_in_lattice(*main_engine);
}

/// Else nothing of it is drawn.
bool display_box_fits(const CubicLatticeKnot& engine) {
  // With both corners inside, the whole box is, which lets the drawing look up sites without
  // testing each one.
  return engine.size.contains(display_box.low + engine.offset) &&
         engine.size.contains(display_box.high + engine.offset);
}
void clk_show(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (match_abbrev(word, "occupied")) return void(lattice.show = kShowOccupied);
  if (match_abbrev(word, "empty")) return void(lattice.show = kShowEmpty);
  if (match_abbrev(word, "both")) return void(lattice.show = kShowOccupied | kShowEmpty);
  // Without words the present box is announced and tested again.
  const std::optional<LatticeBox> box = line.count() ? get_bfacf_min_max(line) : display_box;
  if (!box) return;
  announce("Showing lattice", *box);
  // Kept even when it doesn't fit, so it can be seen later in a larger lattice.
  display_box = *box;
  if (main_engine && !display_box_fits(*main_engine))
    report_message("!the box must fit into the lattice to be seen, see `clk size'");
}

void clk_colour(const CommandWords& line) {
  const bool empty = match_abbrev(line.word(1), "empty");
  if (!empty && !match_abbrev(line.word(1), "occupied")) return;
  const std::optional<ColourSpec> spec = parse_colour_spec(line.word(2));
  if (spec) (empty ? lattice.empty_colour : lattice.occupied_colour) = spec->colour;
}

constexpr OptionWord<> kOptions[] = {
    {"fill", clk_fill},
    {"clear", [](const CommandWords& line) { fill_or_clear(line, false); }},
    {"object", clk_object},
    {"image", bfacf_fill_lattice_with_image},
    {"sphere", clk_sphere, "RADIUS"},
    {"box", clk_box},
    {"invert", clk_invert},
    {"dilate", clk_dilate},
    {"wall", clk_wall},
    {"smbox", clk_smbox},
    {"squish", clk_squish},
    {"ldslab", clk_ldslab},
    {"fitslab", clk_fitslab},
    {"curb", clk_curb},
    {"fcoffset", clk_fcoffset},
    {"recentre", clk_recentre},
    {"latshow", clk_show},
    {"show", clk_show},
    {"color", clk_colour},
    {"colour", clk_colour},
};

/// A point for every site of the display box that holds the value.
void clk_draw_site_box(std::uint8_t value, const Colour& colour) {
  // Static so that its memory is used again at the next frame; the default box alone has 226,981
  // sites.
  static std::vector<IntVector3> points;
  points.clear();
  const CubicLatticeKnot& engine = *main_engine;
  const IntVector3 low = display_box.low + engine.offset, high = display_box.high + engine.offset;
  // Sites are looked up with the offset added and stored with it taken off again, so the points
  // are in lattice coordinates and the caller's translation puts them in place.
  for (int z = low.z; z <= high.z; ++z)
    for (int y = low.y; y <= high.y; ++y)
      for (int x = low.x; x <= high.x; ++x)
        if (engine.occupancy[engine.index({x, y, z})] == value) points.push_back(IntVector3{x, y, z} - engine.offset);
  if (points.empty()) return;
  const Colour seen = colour_for_both_eyes(colour);
  glColor3d(seen.red, seen.green, seen.blue);
  glEnableClientState(GL_VERTEX_ARRAY);
  // OpenGL reads the vector's own memory during the draw call, so `points` mustn't change before
  // it. The three ints must lie at the front of IntVector3.
  glVertexPointer(3, GL_INT, sizeof(IntVector3), points.data());
  glDrawArrays(GL_POINTS, 0, GLsizei(points.size()));
  glDisableClientState(GL_VERTEX_ARRAY);
}
void clk_draw_lattice_sites() {
  if (!main_engine || !program.graphics) return;
  // Must come before the drawing, which indexes the occupancy without any range test.
  if (!display_box_fits(*main_engine)) return;
  const Vector3 origin = lattice_origin();
  glPushMatrix();
  glTranslated(origin.x, origin.y, origin.z);
  // The two bits are tested apart, so `both` draws two sets of points, each in its own colour.
  if (lattice.show & kShowOccupied) clk_draw_site_box(1, lattice.occupied_colour);
  if (lattice.show & kShowEmpty) clk_draw_site_box(0, lattice.empty_colour);
  glPopMatrix();
}

}  // namespace

ClkOptions clk_site_options() {
  return kOptions;
}

void register_lattice_site_display() {
  register_special_item(kSpecialLatticeSites, ItemLight::Flat, clk_draw_lattice_sites);
  on_draw(DrawStep::BeforeScene, [] {
    // Brings the engine in step with the link before the scene is drawn, but only while the sites
    // are on show.
    if (special_modes & kSpecialLatticeSites) engine_follows_link();
  });
}

}  // namespace vortikal
