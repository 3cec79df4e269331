/*
 * Grows a tree of knots from a start knot, each child one crossing change from its parent, and
 * shows it flat in the view window. `tsolver_reaction_pathway` takes a known tree or builds and
 * lays out a new one, moves it to the front of `previous_rpath` and enters the mode of the tree.
 * The handlers of that mode work on the front tree: moving the mouse picks an edge, dragging
 * shifts the tree, and a click hands the two knots of the edge to the solver. Nodes point at each
 * other and `rpath_hover` points at one of them, so nodes must not move in memory. Neighbours from
 * the program outside arrive through `answer`, which has to be used up before the next request.
 */
#include "tangle/ravelix/reaction_tree.h"

#include <algorithm>
#include <cmath>
#include <list>
#include <set>
#include <string>
#include <vector>

#include <GL/freeglut.h>

#include "app/shell/display.h"
#include "app/shell/flat_drawing.h"
#include "app/shell/modes.h"
#include "app/shell/windows.h"
#include "command/arguments.h"
#include "command/command.h"
#include "core/borrowing.h"
#include "core/geometry.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "core/strings.h"
#include "core/time.h"
#include "panel/toolkit/panel_window.h"
#include "render/camera/camera.h"
#include "render/draw/draw_knot.h"
#include "render/specials/special_options.h"
#include "tangle/ravelix/fraction_lists.h"
#include "tangle/ravelix/ravelix.h"
#include "tangle/ravelix/reaction_paths.h"
#include "tangle/solver/knot_list.h"
#include "tangle/solver/rational.h"

namespace vortikal {

namespace {

constexpr double kEdge = 102.2;  ///< length in pixels
constexpr double kReach = 5;     ///< of the mouse, in pixels
constexpr std::size_t kMostTrees = 6;
constexpr int kFont = 1;
constexpr PackedColour kWhite = 0xffffffff;

struct ReactionPathNode {
  int p, q;
  // Null for the root alone, which is how the drawing and the mouse tell that no edge leads to it.
  const ReactionPathNode* parent = nullptr;
  std::string name = {};
  Vector3 position = {};
  // In pixels; 0 until the layout has measured the name.
  double half_width = 0;
  std::vector<ReactionPathNode*> children = {};
  // Taken when the node is made. A tree is used again only under the same sense, or its names
  // would be wrong.
  TangleSense sense = tangle_sense;  ///< of the name
};
/// The nodes stay where they are; the first one is the root.
using Tree = std::list<ReactionPathNode>;
std::list<Tree> previous_rpath;  ///< the newest in front
std::vector<Fraction> answer;    ///< the last "rpdata"

// The child's end of the edge under the mouse, or null. It is never the root, so its parent can be
// used without a test. It points into the front tree and has to be cleared when another tree comes
// to the front.
const ReactionPathNode* rpath_hover = nullptr;
Vector3 rpath_offset;  ///< of the root from the middle of the window
// The state at the press of the button, from which each drag is measured.
Vector3 rpath_offset_down, rpath_mouse_down;
bool dragged = false;

/// Of the knot N(p/q), which whole twists don't change.
int crossing_number(long p, long q) {
  // The test for 0 comes first because a remainder by 0 is undefined. 17/22 is counted as 17/5,
  // since 22 % 17 = 5.
  return p == 0 ? 0 : rational_nxings(p, q % p);
}

ReactionPathNode& add_node(Tree& tree, Fraction f, ReactionPathNode* parent) {
  ReactionPathNode& node = tree.emplace_back(ReactionPathNode{.p = f.first, .q = f.second, .parent = parent});
  // Trimming drops the blank in front when the knot has no name, which leaves the bare fraction.
  node.name = string_trim(get_abcr_name(node.p, node.q) + text_printf(" %d/%d", node.p, node.q));
  if (parent) parent->children.push_back(&node);
  return node;
}

/// Every knot is expanded once; its other nodes stay leaves.
void reaction_path_add_children(Tree& tree, ReactionPathNode& node, int most_crossings, std::set<Fraction>& expanded) {
  // Goes depth first, so a knot is expanded where the walk meets it first, even if it also stands
  // nearer to the root. The walk ends because no knot is expanded twice and knots below 2
  // crossings have no children.
  const int crossings = crossing_number(node.p, node.q);
  if (par.Debug) output_textf("finding children of %d/%d (%d xings)", node.p, node.q, crossings);
  // The unknot is sorted out before the insertion, so it never enters the set and may stand at the
  // end of many branches.
  if (crossings < 2 || !expanded.emplace(node.p, node.q).second) {
    if (par.Debug) output_text(crossings < 2 ? " unknot\n" : " already seen\n");
    return;
  }
  end_if_interrupted();
  // The crossing number never rises along a branch: below a knot of 5 crossings nothing with 6 is
  // asked for, even if the tree began with 7. Equal numbers are allowed, so a way may lead back to
  // its parent, where the set stops it.
  const int most = std::min(crossings, most_crossings);
  if (ravelix_uses_programs()) {
    // Emptied first, or a request without an answer would give this knot the children of the one
    // before.
    answer.clear();
    if (!ask_for_children(node.p, node.q, most)) return;
  } else {
    answer = knots_one_step_from(node.p, node.q, most);
  }
  // All children are added before the first of them is expanded, because that request overwrites
  // `answer`.
  for (const Fraction& f : answer) add_node(tree, f, &node);
  if (par.Debug) {
    output_textf("To node %d/%d adding: ", node.p, node.q);
    for (const auto& [p, q] : answer) output_textf("%d/%d ", p, q);
    output_textf("\nadding %zu children to %d/%d\n", answer.size(), node.p, node.q);
  }
  // Deeper calls add to the lists of the children and not to this one, so the loop can go on over
  // it.
  for (ReactionPathNode* child : node.children) reaction_path_add_children(tree, *child, most_crossings, expanded);
}

// Fans the children over `spread` around the direction in which this node was reached. The root
// gets the full circle, later nodes a quarter turn each.
void rpath_graph_layout_node(ReactionPathNode& node, const Vector3& at, double angle, double spread) {
  node.position = at;
  node.half_width = text_width(kFont, node.name) / 2.0;
  // A leaf counts as one child here, which avoids a division by zero.
  const double step = spread / double(std::max<std::size_t>(node.children.size(), 1));
  for (std::size_t j = 0; j < node.children.size(); ++j) {
    // For a root with four children the step is 90 degrees and they lie at -180, -90, 0 and 90. As
    // the end of the range is left out, the last one doesn't fall on the first.
    const double a = angle - spread / 2 + double(j) * step;
    rpath_graph_layout_node(*node.children[j], at + kEdge * Vector3{std::cos(a), std::sin(a), 0}, a, kPi / 2);
  }
}

void draw_line(const Vector3& a, const Vector3& b) {
  glBegin(GL_LINES);
  glVertex2d(a.x, a.y);
  glVertex2d(b.x, b.y);
  glEnd();
}
/// On the background's colour, since the tree may reach below it.
void draw_centred(const std::string& text, double y) {
  const double half_width = text_width(kFont, text) / 2.0;
  gl_colour_packed(par.background);
  glRectd(-half_width - 7, y - 4, half_width + 7, y + 11);
  gl_text_colour(kWhite);
  draw_text_font(kFont, text, {-half_width, y, 0});
}

void draw_tree(const Tree& tree) {
  glColor3d(0.2, 0.5, 0.8);
  // Edges come first, so that the boxes of the names cover their ends.
  for (const ReactionPathNode& node : tree)
    if (node.parent) draw_line(node.position, node.parent->position);
  gl_text_colour(kWhite);
  if (rpath_hover) draw_line(rpath_hover->position, rpath_hover->parent->position);
  for (const ReactionPathNode& node : tree) {
    glColor3d(0.1, 0.25, 0.4);
    const auto& [x, y, z] = node.position;
    glRectd(x - node.half_width - 7, y - 12, x + node.half_width + 7, y + 12);
    glColor3d(1, 1, 1);
    draw_text_font(kFont, node.name, {x - node.half_width, y - 5, 0});
  }
}

void draw_newest_tree() {
  const int width = windows[kViewWindow].width, height = windows[kViewWindow].height;
  const FlatDrawing flat(width, height);
  gl_clear_colour_packed(par.background);
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
  if (previous_rpath.empty()) return;
  const Tree& tree = previous_rpath.front();
  // Puts x = 0 in the middle of the window for the tree and for the two lines of text, which
  // `draw_centred` relies on.
  glTranslated(width / 2.0, 0, 0);
  glPushMatrix();
  // The shift by the mouse stays inside this matrix, so the texts below don't move with the tree.
  glTranslated(rpath_offset.x, height / 2.0 + rpath_offset.y, 0);
  draw_tree(tree);
  glPopMatrix();
  if (rpath_hover) {
    const ReactionPathNode &node = *rpath_hover, &parent = *node.parent;
    draw_centred(text_printf("click mouse to set A/B to %d/%d and Z/V to %d/%d", parent.p, parent.q, node.p, node.q),
                 30);
    draw_centred("and to find solutions", 15);
  } else {
    draw_centred(count_noun(std::ssize(tree), "node"), 30);
    draw_centred("(use mouse to drag tree)", 15);
  }
}
void tsolver_rpath_disp() {
  draw_newest_tree();
  show_view_frame();
}

/// In the coordinates of the tree.
Vector3 mouse_place(int x, int y) {
  // Mouse y counts down from the upper edge, tree y up from the middle. In a window of 800 by 600,
  // the mouse at (500, 100) is at (100, 200) while the tree hasn't been dragged.
  return Vector3{x - windows[kViewWindow].width / 2.0, windows[kViewWindow].height / 2.0 - y, 0} - rpath_offset;
}

void tsolver_rpath_move(int x, int y) {
  if (previous_rpath.empty()) return;
  const ReactionPathNode* found = nullptr;
  const Vector3 mouse = mouse_place(x, y);
  // Where several edges are within reach, the last one in the list wins.
  for (const ReactionPathNode& node : previous_rpath.front())
    if (node.parent && point_segment_distance(mouse, node.position, node.parent->position) < kReach) found = &node;
  // Without a change nothing is drawn again, since this runs at each move of the mouse.
  if (found == rpath_hover) return;
  rpath_hover = found;
  redisplay_window(kViewWindow);
}

void tsolver_rpath_mouse(int button, int state, int x, int y) {
  if (button > GLUT_RIGHT_BUTTON) return;  // the wheel
  if (state == GLUT_DOWN) {
    rpath_offset_down = rpath_offset;
    rpath_mouse_down = {double(x), double(y), 0};
    dragged = false;
    return;
  }
  // Acts on the release and not on the press, because only then is it known whether the user has
  // dragged the tree or clicked an edge.
  if (!rpath_hover || dragged) return;
  const ReactionPathNode &node = *rpath_hover, &parent = *node.parent;
  // The knot nearer to the root becomes A/B and its child Z/V, as the text in the window
  // announces.
  tangle_solver.A = parent.p, tangle_solver.B = parent.q, tangle_solver.Z = node.p, tangle_solver.V = node.q;
  update_control_panel();
  // The tree is left before the equation is solved, so that the solutions find the view window
  // free.
  set_interaction_mode(kViewing);
  set_tangle_solver2_button();
  solve_tangle_equation2();
}
void tsolver_rpath_drag(int x, int y) {
  dragged = true;
  // Measured from the press and not from the last move, so rounding can't add up. From (200, 300)
  // to (210, 290) the tree goes 10 to the right and 10 up.
  rpath_offset = rpath_offset_down + Vector3{x - rpath_mouse_down.x, rpath_mouse_down.y - y, 0};
}

void close_tree() {
  // Changes the mode only while the tree is shown, so a mode chosen in the meantime stays.
  if (interaction_mode() == kReactionTree) set_interaction_mode(kViewing);
}
constexpr Borrower kTreeView{.give_back = close_tree, .ends_at = kNewLink | kLinkEdited, .hides_link = true};

}  // namespace

void tsolver_reaction_pathway(const CommandWords& line) {
  const int p = whole_number(line, 2), q = whole_number(line, 3);
  const auto known = std::ranges::find_if(previous_rpath, [&](const Tree& tree) {
    const ReactionPathNode& root = tree.front();
    // Compares the numbers as they were typed: 17/5 and 17/22 get trees of their own.
    return root.p == p && root.q == q && root.sense == tangle_sense;
  });
  if (known != previous_rpath.end()) {
    // Moves the tree within the list without copying it, so the pointers between its nodes stay
    // valid.
    previous_rpath.splice(previous_rpath.begin(), previous_rpath, known);
  } else {
    const double start = elapsed_seconds();
    const int crossings = crossing_number(p, q);
    // The unknot asks for no neighbours, which would tell.
    if (crossings < 2 && check_for_rational(p, q) < 0)
      return report_messagef("!rational knot %d/%d not found in database", p, q);
    output_textf("Reaction pathway from N(%d/%d) to unknot, maximum crossing number of %d\n", p, q,
                 line.count() > 3 ? line.integer(4) : crossings);
    Tree tree;
    std::set<Fraction> expanded;
    const ErrorWatch errors;
    reaction_path_add_children(tree, add_node(tree, {p, q}, nullptr), crossings, expanded);
    // A tree with a failed request in it is dropped whole, and the one shown before stays in
    // front.
    if (errors.failed()) return;
    // Has to wait for the finished tree, since the angles depend on how many children each node
    // has.
    rpath_graph_layout_node(tree.front(), kOrigin, 0, 2 * kPi);
    if (par.Debug)
      for (const ReactionPathNode& node : tree) {
        output_textf("%d/%d: ", node.p, node.q);
        for (const ReactionPathNode* child : node.children) output_textf("%d/%d: ", child->p, child->q);
        output_text("\n");
      }
    // Moving a list hands over its nodes where they are, so parents and children still find each
    // other.
    previous_rpath.push_front(std::move(tree));
    if (previous_rpath.size() > kMostTrees) previous_rpath.pop_back();
    const double seconds = elapsed_seconds() - start;
    output_textf("found rpath in %s (%f s)\n", format_duration(seconds).c_str(), seconds);
  }
  // The old pointer may lead into a tree that is no longer in front or has just been dropped.
  rpath_hover = nullptr;
  rpath_offset = kOrigin;
  // The mode is entered only if the scene could be borrowed.
  if (borrow_scene(kTreeView)) set_interaction_mode(kReactionTree);
}

void tsolver_reaction_pathway_data(const CommandWords& line) {
  RatZoo zoo;
  const SilentScope silent;
  if (!tsolver_read_fractions(line.word(6), line.integer(5), zoo)) return report_message("!Can't open temporary file.");
  // Reached only after the file could be read, so a failure leaves the list that was emptied
  // before the request.
  answer = std::move(zoo.fractions);
}

void register_reaction_tree() {
  // Ending the loan in `leave` covers each way out of the mode, whether by a click on an edge or
  // by another choice of mode.
  register_interaction_mode(kReactionTree, {.leave = [] { end_borrowing(kTreeView); },
                                            .display = tsolver_rpath_disp,
                                            .mouse = tsolver_rpath_mouse,
                                            .motion = tsolver_rpath_drag,
                                            .passive_motion = tsolver_rpath_move});
}

}  // namespace vortikal
