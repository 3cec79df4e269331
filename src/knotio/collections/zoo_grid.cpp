/*
 * Fills the view window with a grid of knots and lets the user click on one to load it.
 * `zoo_grid_start` borrows the scene, clears a picture and enters the loading mode, whose idle
 * handler draws one cell per call. Each cell is drawn by the ordinary scene display into its part
 * of the window and read back into `grid.picture`, which is all that `show_grid` paints. When the
 * cells are full, an entry fails or a mouse button is released, the choosing mode follows. There a
 * click is turned into an entry number for the `ZooSource`.
 */
#include "knotio/collections/zoo_grid.h"

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <numeric>
#include <utility>
#include <vector>

#include <GL/freeglut.h>

#include "app/shell/display.h"
#include "app/shell/menus.h"
#include "app/shell/modes.h"
#include "app/shell/preferences.h"
#include "app/shell/windows.h"
#include "command/parameters.h"
#include "construct/links/torus.h"
#include "construct/shaping/fitting.h"
#include "core/borrowing.h"
#include "core/files.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "knotio/collections/catalogue.h"
#include "knotio/files/read_knot.h"
#include "knotio/objects/snapshots.h"
#include "panel/text/txt_objects.h"
#include "render/appearance/gl_options.h"
#include "render/camera/camera.h"
#include "render/camera/rotate.h"
#include "render/draw/display_functions.h"
#include "render/draw/draw_knot.h"
#include "render/specials/readouts.h"
#include "render/specials/special_items.h"
#include "render/specials/special_options.h"
#include "render/view/draw_params.h"
#include "render/view/stereo.h"

namespace vortikal {

// Captions are part of the stored pixels, so a change shows in an open grid only after
// `zoo_labels_switched`.
int zoo_show_labels = 0;

namespace {

constexpr double kCellZoom = 0.35;
constexpr double kTableSize = 11;  // how far the links of the table reach from the origin

/// What the window shows, kept so that it can be drawn again.
struct Picture {
  // The size of the window when the picture was started. The window may change later; the picture
  // doesn't.
  int width = 0, height = 0;
  std::vector<std::uint32_t> pixels;  ///< the lowest row first
};

// Cells are filled in order, so those below `loaded` are in the picture and can be clicked.
struct Grid {
  ZooSource source;
  int rows = 0, columns = 0;
  std::vector<int> entries;  ///< of all cells, row by row from the top
  int loaded = 0;
  Picture picture;
};
Grid grid;
long most_cells = 0;      // of any grid so far
// Set while the grid goes from one of its two modes to the other, so that `mode_left` doesn't end
// the borrowing.
bool grid_stays = false;  // when the mode changes

struct Rectangle {
  int x, y, width, height;
};
/// The part of the window that belongs to a cell, from the lower left corner.
Rectangle cell_place(int cell) {
  // Cells count from the top, but OpenGL counts from the bottom, hence the turned row. In a
  // picture of 800 by 600 with 4 columns, 3 rows and a border of 0.25, a cell is 200 by 200 and
  // the margin 25. Cell 5 is in column 1 and row 1, so it starts at (225, 225) and is 150 by 150.
  const int width = grid.picture.width / grid.columns, height = grid.picture.height / grid.rows;
  const int margin = int(std::min(width, height) * clamp01(par.zooborder) * 0.5);
  return {width * (cell % grid.columns) + margin, height * (grid.rows - 1 - cell / grid.columns) + margin,
          std::max(width - 2 * margin, 1), std::max(height - 2 * margin, 1)};
}

void keep_pixels(const Rectangle& place) {
  Picture& picture = grid.picture;
  // Makes the rows of a small rectangle land a whole picture width apart. It is set back to 0
  // because other pixel reads would use it too.
  glPixelStorei(GL_PACK_ROW_LENGTH, picture.width);
  glReadPixels(place.x, place.y, place.width, place.height, GL_RGBA, GL_UNSIGNED_BYTE,
               &picture.pixels[std::size_t(place.y) * picture.width + place.x]);
  glPixelStorei(GL_PACK_ROW_LENGTH, 0);
}
void start_picture() {
  const CurrentWindow view(windows[kViewWindow].id);
  Picture& picture = grid.picture;
  // At least 1, because `show_grid` divides by both.
  picture.width = std::max(windows[kViewWindow].width, 1), picture.height = std::max(windows[kViewWindow].height, 1);
  picture.pixels.assign(std::size_t(picture.width) * picture.height, 0);
  gl_clear_colour_packed(par.background);  // no frame has shown what the present line has changed
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
  // Reads the cleared window, so margins and cells not yet filled have the background colour.
  keep_pixels({0, 0, picture.width, picture.height});
}

/// Draws the link into a cell as it would fill the window.
void draw_cell(int cell) {
  const Rectangle place = cell_place(cell);
  const CurrentWindow window(windows[kViewWindow].id);
  // The viewport doesn't limit glClear, but the scissor box does, so both are needed to keep a
  // clear within the cell.
  glEnable(GL_SCISSOR_TEST);
  glScissor(place.x, place.y, place.width, place.height);
  glViewport(place.x, place.y, place.width, place.height);
  // The cache is marked stale before and after drawing: what it holds belongs first to another
  // link, then to this cell's.
  view.cache_state = kCacheStale;
  request_full_clear();
  {
    const PlainFrames plain;
    const FrontView front;
    const Kept x(par.trx, 0.0), y(par.try_, 0.0), z(par.trz, 0.0);  // the user's link may be shifted and stretched
    const Kept proportions(view.nonprop_scale, {1, 1, 1});
    const Kept buffering(double_buffered, false);  // the picture isn't ready yet
    const Kept caption(special_options.readout_position, {2, 2, 0.1});
    const Kept overlay(draw_panel_overlay, {});   // it lies over the whole grid
    const Kept texts(txt_defaults.shown, false);  // they tell about the user's link
    display_scene();
  }
  glDisable(GL_SCISSOR_TEST);
  // `show_grid` counts on a viewport that covers the whole window.
  glViewport(0, 0, windows[kViewWindow].width, windows[kViewWindow].height);
  view.cache_state = kCacheStale;
  keep_pixels(place);
}

void show_grid() {
  const Picture& picture = grid.picture;
  // Saves the pixel zoom, the raster position and the switches, but not the matrices, which are
  // pushed on their own below.
  glPushAttrib(GL_ALL_ATTRIB_BITS);
  // Lighting aside, these would also act on the fragments of glDrawPixels and spoil the picture.
  for (const GLenum what : {GL_LIGHTING, GL_DEPTH_TEST, GL_TEXTURE_2D, GL_FOG, GL_BLEND}) glDisable(what);
  for (const GLenum matrix : {GL_PROJECTION, GL_MODELVIEW}) {
    glMatrixMode(matrix);
    glPushMatrix();
    glLoadIdentity();
  }
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
  // With both matrices set to identity, (-1, -1) is the lower left corner of the window.
  glRasterPos2i(-1, -1);
  // Stretches the picture when the window has been resized: 800 pixels in a window of 1200 are
  // zoomed by 1.5.
  glPixelZoom(float(windows[kViewWindow].width) / float(picture.width),
              float(windows[kViewWindow].height) / float(picture.height));
  glDrawPixels(picture.width, picture.height, GL_RGBA, GL_UNSIGNED_BYTE, picture.pixels.data());
  for (const GLenum matrix : {GL_PROJECTION, GL_MODELVIEW}) {
    glMatrixMode(matrix);
    glPopMatrix();
  }
  glPopAttrib();
  show_view_frame();
}

// The grid holds nothing but its picture. The link and the look are borrowed for one cell at a time, so that every line
// and every page finds them as the user left them.

void close_grid() {
  // Drops only the picture; `grid.source` and the entries stay, which `zoo_grid_mouse` relies on
  // after leaving the mode.
  grid.picture = {};
  if (interaction_mode() == kZooLoading || interaction_mode() == kZooChoosing) set_interaction_mode(kViewing);
}
// A new link or an edit of the link ends the grid as well.
constexpr Borrower kGrid{.give_back = close_grid, .ends_at = kNewLink | kLinkEdited, .hides_link = true};

void mode_left() {
  if (!grid_stays) end_borrowing(kGrid);
}

/// False when there is no such entry.
bool fill_cell(int cell) {
  // These three put back look, link and special items at the return, so whatever is set below
  // holds for this cell only.
  const KeptLook look;
  const LinkSetAside users_link;
  const Kept items(special_modes);
  param_set("cyl-rad", par.cfat);
  // In a window narrower than high the zoom shrinks with the width: an aspect of 0.8 gives 0.28.
  par.vscale = kCellZoom * std::min(view.window_aspect, 1.0);
  rotate_view("identity");
  if (knot_drawing_mode & kFourDLayer) knot_drawing_mode = kTubeLayer;
  std::optional<std::string> caption;
  {
    // Only the source is silenced; otherwise loading would print its messages for each cell.
    const SilentScope silent;
    caption = grid.source.show(grid.entries[cell]);
  }
  if (caption && zoo_show_labels) {
    special_modes |= kSpecialCaptions;
    set_overlay_captions(1, *caption);
  }
  if (caption) draw_cell(cell);
  set_overlay_captions(0);
  return caption.has_value();
}

void go_on_with_grid(InteractionMode mode) {
  const Kept stays(grid_stays, true);
  set_interaction_mode(mode);
  redisplay_view();
}
void end_loading() {
  output_text(grid.source.prompt());
  // Drops the entries that weren't reached, so a later redraw for the labels stops at the same
  // cell.
  grid.entries.resize(grid.loaded);
  go_on_with_grid(kZooChoosing);
}

// Doing one cell per call lets the window show the progress and take the click that ends loading.
// An entry that can't be shown ends it too, with the cells so far.
void zoo_grid_loading_idle() {
  if (grid.loaded == std::ssize(grid.entries) || !fill_cell(grid.loaded)) return end_loading();
  ++grid.loaded;
  redisplay_view();
}

void zoo_grid_loading_mouse(int, int state, int, int) {
  // Waits for the release. If the press ended loading, its release would arrive in the choosing
  // mode and pick a cell.
  if (state == GLUT_UP) end_loading();
}
void zoo_grid_mouse(int button, int state, int x, int y) {
  // Uses the present window size, not that of the picture, because the picture is stretched to the
  // window.
  const int width = windows[kViewWindow].width / grid.columns, height = windows[kViewWindow].height / grid.rows;
  if (state != GLUT_UP || button > GLUT_RIGHT_BUTTON || width < 1 || height < 1 || x < 0 || y < 0) return;
  // GLUT counts y from the top, as the rows do. With 5 by 5 cells in a window of 1000 by 500, a
  // click at (450, 130) is in column 2 and row 1, so cell 7.
  const int column = x / width, row = y / height, cell = row * grid.columns + column;
  // Division leaves a rest at the right and lower edges: at a width of 1003, x = 1001 gives column
  // 5 of 0 to 4, which is refused.
  if (column >= grid.columns || row >= grid.rows || cell >= grid.loaded) return;
  const int entry = grid.entries[cell];
  // Leaving the mode ends the borrowing, so this must come before `choose` loads the link.
  set_interaction_mode(kViewing);
  par.Drawing = 1;
  rotate_view("identity");  // as in its cell
  grid.source.choose(entry);
}

/// Entries in a row, or different ones by chance.
std::vector<int> chosen_entries(int first, int count, int all) {
  // From `first` = 7 and `count` = 4 come 7, 8, 9, 10. With `first` below 1, all numbers from 1 to
  // `all` are listed and the first `count` places are shuffled, so none comes twice. That needs
  // `count` to be at most `all`, which `zoo_grid_start` checks.
  std::vector<int> entries(std::size_t(first < 1 ? all : count));
  std::iota(entries.begin(), entries.end(), std::max(first, 1));
  if (first >= 1) return entries;
  for (int i = 0; i < count; ++i) std::swap(entries[i], entries[random_int_range(i, all)]);
  entries.resize(std::size_t(count));
  return entries;
}

// The sources of the main panel.

std::string load_prompt() {
  return " ----> Click on a knot to load it. <----\n";
}

std::optional<std::string> show_table_entry(int entry) {
  const std::optional<TableEntry> known = knot_table_name(entry);
  const std::optional<std::string> content = read_whole_file(known ? find_file_or_complain(known->name) : "");
  if (!content || !show_knot_file(*content)) return {};
  fit_link_to_size(kTableSize);  // the short lattice knots are small
  return known->name;
}
// Loads the file afresh, without the fitting that was done for the cell.
void load_table_entry(int entry) {
  if (const std::optional<TableEntry> known = knot_table_name(entry)) load_knot_file(known->name);
}
const ZooSource kTableSource = {kTableEntries, false, show_table_entry, load_table_entry, load_prompt};

std::optional<std::string> show_torus_knot(int entry) {
  const auto [p, q] = construct_numbered_torus_knot(entry);
  return text_printf("K (%d, %d)", p, q);
}
// Random choice draws from the first 160 knots; as the source is endless, consecutive entries may
// go beyond.
const ZooSource kTorusSource = {160, true, show_torus_knot, [](int entry) { construct_numbered_torus_knot(entry); },
                                load_prompt};

// The preference: bit 0 for the labels, bit 1 for the scissor mode, which is how cells are drawn in any case.
int scissor_bit = 0;
void set_preference(const CommandWords& line) {
  zoo_show_labels = line.integer(2) & 1;
  // Kept only to be written back: a value of 3 sets the labels and this bit, and is saved as 3
  // again.
  scissor_bit = line.integer(2) & 2;
  zoo_labels_switched();
}
void write_preference(std::string& lines) {
  if (const int bits = (zoo_show_labels ? 1 : 0) | scissor_bit) lines += text_printf("guipref zoo %d\n", bits);
}

}  // namespace

void zoo_labels_switched() {
  if (interaction_mode() != kZooLoading && interaction_mode() != kZooChoosing) return;
  // The entries stay, so a random grid shows the same knots again.
  grid.loaded = 0;
  start_picture();
  go_on_with_grid(kZooLoading);
}

void zoo_grid_start(const ZooSource& source, const ZooRequest& request) {
  if (!program.graphics) return;
  const int mode = interaction_mode();
  if (mode != kViewing && mode != kZooLoading && mode != kZooChoosing) {
    report_message("!command not available in this mode");
    if (mode == kRelaxing || mode == kPacedRelaxing) output_text("The link is being relaxed; `go 0' ends that.\n");
    return;
  }
  // Layout 0 is 5 by 5 at random, 1 is 5 by 5 from `first`, 2 is a square of `rows`, and higher
  // ones use both numbers. A `first` below 1 means a random choice in these as well.
  const int rows = request.layout < 2 ? 5 : request.rows;
  const int columns = request.layout < 2 ? 5 : request.layout == 2 ? rows : request.columns;
  const int first = request.layout == 0 ? 0 : request.first;
  if (rows < 2 || columns < 2)
    return report_message("!Number of rows and number of columns in zoo should be greater than 1.");
  const long count = long(rows) * columns;
  // A random choice can't exceed the entries there are: 20 by 20 torus knots are refused at random
  // but allowed from entry 1 on.
  if (count > (source.endless && first >= 1 ? 100'000 : source.entries)) return report_message("!Zoo too large.");

  if (par.Debug && count > most_cells) std::printf("zoo allocate %ld\n", count);
  most_cells = std::max(most_cells, count);
  // An open grid is closed here, while `grid` still describes it; done after the assignment below,
  // this would throw away the new picture.
  end_borrowing();
  borrow_scene(kGrid);
  output_text("\n ***** Click any mouse button to terminate loading of zoo.\n");
  grid = {.source = source,
          .rows = rows,
          .columns = columns,
          .entries = chosen_entries(first, int(count), source.entries),
          .picture = {}};
  // The picture must have its size before the mode starts, since drawing and filling cells depend
  // on it.
  start_picture();
  set_interaction_mode(kZooLoading);
}

void zoo_grid_start_table(const ZooRequest& request) {
  zoo_grid_start(kTableSource, request);
}
void zoo_grid_start_built(const ZooRequest& request) {
  zoo_grid_start(kTorusSource, request);
}

void register_zoo_grid() {
  register_interaction_mode(
      kZooLoading,
      {.leave = mode_left, .display = show_grid, .mouse = zoo_grid_loading_mouse, .idle = zoo_grid_loading_idle});
  register_interaction_mode(kZooChoosing, {.leave = mode_left, .display = show_grid, .mouse = zoo_grid_mouse});
  register_interface_preference({"zoo", set_preference, write_preference});
}

}  // namespace vortikal
