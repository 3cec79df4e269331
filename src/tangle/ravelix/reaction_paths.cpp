#include "tangle/ravelix/reaction_paths.h"

#include <algorithm>
#include <any>
#include <list>
#include <memory>
#include <numeric>
#include <optional>

#include "app/shell/modes.h"
#include "command/arguments.h"
#include "command/command.h"
#include "command/parameters.h"
#include "command/reset.h"
#include "command/trust.h"
#include "construct/links/constructors.h"
#include "core/belongings.h"
#include "core/borrowing.h"
#include "core/files.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "core/strings.h"
#include "dynamics/relax/collision.h"
#include "dynamics/relax/integrators.h"
#include "dynamics/relax/relax.h"
#include "knotio/collections/history.h"
#include "knotio/objects/sections.h"
#include "panel/editing/select_command.h"
#include "panel/text/txt_objects.h"
#include "panel/toolkit/panel_window.h"
#include "render/appearance/colour.h"
#include "render/appearance/component_colours.h"
#include "render/appearance/gl_options.h"
#include "render/appearance/materials.h"
#include "render/camera/camera.h"
#include "render/draw/textures.h"
#include "render/specials/special_items.h"
#include "render/view/link_zoom.h"
#include "render/view/stereo.h"
#include "tangle/ravelix/fraction_lists.h"
#include "tangle/ravelix/ravelix.h"
#include "tangle/ravelix/solution_display.h"
#include "tangle/solver/knot_distance.h"
#include "tangle/solver/knot_list.h"
#include "tangle/solver/rational.h"

namespace vortikal {

std::vector<KnotPair> previous_rpath_new;
int tsolver_distance_graph = 1;
int ravelix_zoo_kind = 1;

namespace {

constexpr std::size_t kMostPairs = 6;
enum TableKind { kPlainTable = 2, kPackedTable = 4 };
int table_kind = kPackedTable;
int _3drpath_pref_index = 0;

constexpr char kPackedTableFile[] = "tDistvalues3.lzwe";

/// Empty after a message.
std::string tsolver_find_distances_file() {
  const std::string path =
      find_file_path(table_kind == kPlainTable ? "tDistvalues3.dat" : kPackedTableFile, FileUse::Own);
  if (path.empty())
    report_messagef("!Can't find knot distances file (%s bitfield version).",
                    table_kind == kPlainTable ? "uncompressed" : "compressed");
  else if (par.Debug)
    output_textf("Using `%s' as the distances file.\n", path.c_str());
  return path;
}

int common_flags() {
  return (par.Debug ? KnotDistance::kTellDistances : 0) | (table_kind == kPackedTable ? 4 : 0) |
         (ravelix_zoo_kind == 1 ? KnotDistance::kKnotFiles : 0) |
         (tangle_sense == TangleSense::Biology ? KnotDistance::kBiology : 0);
}

/// A request for a graph may come as a line: typed, or from the history.
bool construct_path_graph(const std::string& name, const std::vector<std::string>& arguments) {
  constexpr std::size_t kFlagsAt = 5;
  if (name != "KnotDistance" || arguments.size() <= kFlagsAt) return false;
  if (!(parse_value(arguments[kFlagsAt]).integer & KnotDistance::kFindPaths)) return false;
  show_path_graph([&] { run_constructor(name, arguments); });
  return true;
}

/// No line can hold a word with a quotation mark: its pieces would run as commands. The history then shows a comment.
void remember_request(const std::string& line, const std::vector<std::string>& words) {
  std::string comment = "% construct KnotDistance";
  bool typable = true;
  for (const std::string& word : words) {
    if (word.find('"') != word.npos) typable = false;
    if (parse_value(word).kind == kInteger) comment += " " + word;
  }
  const auto choose_its_knots = [asked = tangle_solver] { tangle_solver = asked; };
  if (typable) return history_save_command(line, choose_its_knots);
  history_save_command(comment, [=] {
    choose_its_knots();
    construct_path_graph("KnotDistance", words);
  });
}

/// Prints a request as a line and gives back its arguments. The first letter of its name is the kind of the request;
/// the numbers are two of a knot, the flags and the rest.
std::vector<std::string> announce_request(const std::string& name, const std::vector<int>& numbers,
                                          const std::string& table) {
  std::vector<std::string> words{std::to_string(kConstructorCaller)};
  for (std::size_t i = 0; i < numbers.size(); ++i) {
    if (i == 2) words.insert(words.end(), {table, program.preferences});
    words.push_back(std::to_string(numbers[i]));
  }
  std::string line = "construct KnotDistance";
  for (const std::string& word : words)
    line += word.find_first_of(" \t;%>") == word.npos ? " " + word : " \"" + word + '"';
  line += " % " + name;
  if (name[0] == 'C' && ravelix_uses_programs()) remember_request(line, words);
  output_textf("%c: %s\n", name[0], line.c_str());
  if (!ravelix_uses_programs()) output_text(line + "\n");
  return words;
}

/// The outside program answers with command lines.
bool ask_outside(const std::string& name, const std::vector<int>& numbers, const std::string& table) {
  return run_constructor("KnotDistance", announce_request(name, numbers, table));
}

/// Also of components to come.
std::vector<Colour> own_colours() {
  std::vector<Colour> colours;
  for (const ComponentRecord& c : link.component) colours.push_back({c.red, c.green, c.blue});
  return colours;
}

/// What the lines of a graph set for it.
struct GraphSettings {
  GraphSettings() { values.vscale = zoom_without_link(); }  // what is shown now may be a graph that is closed
  ParameterValues values = par;
  DrawLayers layers = knot_drawing_mode;
  int force = force_type, collision = collision_mode, bead_limit = relax_state.bead_limit;
  bool radii = component_radii, resolution = component_resolution, texture = texture_on;
  SpecialModes items = special_modes;
  Matrix4 rotation = view.rotation_matrix;
  std::vector<Colour> colours = own_colours();
  SavedMaterials materials = {};
  std::list<TxtObject> texts = txt_objects;
  TxtDefaults text_settings = txt_defaults;
  OptionsOverShow others = {};

  /// From these, which were in force. What the user has changed since stays, but for what makes a graph.
  void put_back(const GraphSettings& present) const {
    back_to_single_eye();
    param_give_back(values, present.values);
    others.put_back(present.others);
    knot_drawing_mode = layers;
    force_type = force, collision_mode = collision, relax_state.bead_limit = bead_limit;
    component_radii |= radii, component_resolution |= resolution, texture_on |= texture;
    special_modes |= items;
    view.rotation_matrix = rotation;
    materials.put_back();
    txt_objects = texts, txt_defaults = text_settings;
    for (std::size_t k = 0; k < std::min(colours.size(), link.component.size()); ++k) {
      ComponentRecord& c = link.component[k];
      c.red = colours[k].red, c.green = colours[k].green, c.blue = colours[k].blue;
    }
    par.fixcofm = values.fixcofm, par.velforce = values.velforce, par.dstep = values.dstep;
    par.cyl_rad = values.cyl_rad, par.cradius = values.cradius, par.sradius = values.sradius;
    par.cluster_radius = values.cluster_radius, par.vscale = values.vscale;
    par.scmode = values.scmode, par.ccmode = values.ccmode;
  }
};

/// The colours and the camera are those without the glasses, which come and go by themselves.
GraphSettings present_settings() {
  const WithoutGlasses colours;
  back_to_single_eye();
  return {};
}

struct PathGraph {
  GraphSettings before, settings = present_settings();
  std::vector<SelectionAction> actions = selection_actions;
  std::string images = {};  ///< the lines behind its button "load images", which count its edges
  int edges = 0;
};
std::shared_ptr<PathGraph> shown_graph;
std::shared_ptr<PathGraph> path_graph;  ///< the link is one, whoever has the view now; all its copies share it
int graph_number = 0;                   ///< `link_number` since then; no other link is shown as a graph

/// The look and the forces are the graph's, also where they were changed while it was shown.
void close_graph() {
  if (interaction_mode() == kRelaxing) set_interaction_mode(kViewing);
  txt_reset();
  for (const char* command : {"select init", "scenery off"}) execute_command(command);
  {
    const WithoutGlasses colours;
    const double zoom = zoom_without_link();
    const unsigned background = par.background;
    const Matrix4 rotation = view.rotation_matrix;
    GraphSettings& settings = shown_graph->settings;
    give_back_users_colours();  // those that "load images" has noted are the graph's
    shown_graph->before.put_back(settings);
    // When it is shown again, it is seen as now.
    settings.values.vscale = zoom, settings.values.background = background, settings.rotation = rotation;
  }
  if (anaglyph_mode() && par.scmode == kOwnColours) par.scmode = kMaterialColour;
  constexpr double kSeen = 4;
  zoom_out_to_link(kSeen);  // the graph stays until there is another link
}

/// All graphs have this file, also those of other programs that run.
std::string images_file() {
  return text_printf("&__3drpImages%02d.vxc", _3drpath_pref_index);
}
std::string written_images() {
  return read_whole_file(find_file_path(images_file())).value_or("");
}
void write_its_images() {
  constexpr char kEdgesMissing[] =
      "echo *** Edges of this graph were deleted, so images would show the wrong knots: `undo' brings them back\n";
  const std::string lines = link.component_count < shown_graph->edges ? kEdgesMissing : shown_graph->images;
  if (shown_graph->images.empty() || lines == written_images()) return;
  const Kept noclobber(par.noclobber, 0);  // the file is the program's own
  write_whole_file(images_file(), lines);
}

constexpr Borrower kPathGraph{
    .give_back = close_graph, .ends_at = kNewLink, .text_button_pressed = write_its_images, .outlasts_undo = true};
void graph_is_shown(const GraphSettings& before, const std::shared_ptr<PathGraph>& again = nullptr) {
  if (!borrow_scene(kPathGraph)) return;
  shown_graph = again ? again : std::make_shared<PathGraph>();
  *shown_graph = {.before = before, .images = shown_graph->images, .edges = shown_graph->edges};
  path_graph = shown_graph;
  graph_number = link_number;
}

/// The solution of an edge, a zoo or `undo` has taken the view from a graph that is the link again.
void show_graph_again() {
  if (scene_borrower() == &kPathGraph) path_graph = shown_graph, graph_number = link_number;  // a button may load it
  if (!path_graph || graph_number != link_number || scene_borrower()) return;
  if (!mouse_turns_view() || interaction_mode() == kEditing) return;  // the Edit page takes it for any link
  const std::shared_ptr<PathGraph> graph = path_graph;
  give_back_users_colours();
  GraphSettings users = present_settings();
  const std::vector<Colour>&before = graph->before.colours, &edges = graph->settings.colours;
  for (std::size_t k = 0; k < std::min({users.colours.size(), before.size(), edges.size()}); ++k)
    if (users.colours[k] == edges[k]) users.colours[k] = before[k];  // `undo` has brought those of the graph
  component_radii = component_resolution = texture_on = false;
  special_modes = 0;
  {
    const WithoutGlasses colours;
    graph->settings.put_back(graph->before);
  }
  selection_actions = graph->actions;
  for (TxtObject& text : txt_objects) text.action.revive();
  for (SelectionAction& action : selection_actions) action.command.revive();
  execute_command("select on");
  graph_is_shown(users, graph);
}

/// A file whose lines make its components clickable is a graph, however it is loaded.
std::optional<GraphSettings> before_file;
void note_settings_before_file() {
  before_file.reset();
  if (!in_own_work() && select_state() != kSelectionActions) before_file = present_settings();
}
void take_file_as_graph() {
  if (before_file && select_state() == kSelectionActions) graph_is_shown(*before_file);
}

}  // namespace

void show_path_graph(const std::function<void()>& lines) {
  end_borrowing();
  undo_checkpoint();
  const std::shared_ptr<PathGraph> replaced = graph_number == link_number ? path_graph : nullptr;
  tell_borrower(kNewLink);           // the lines don't, being the program's own
  execute_command("fly follow -1");  // the camera to come back to is the one from before a flight
  const GraphSettings before = present_settings();
  {
    const OwnWork own;
    param_put_back({});  // the lines save files of their own
    component_radii = false;
    lines();
  }
  if (select_state() != kSelectionActions) {  // there is none, after a message
    const WithoutGlasses colours;
    return before.put_back({});
  }
  const ParameterValues& users = before.values;
  par.noclobber = users.noclobber, par.sview = users.sview, par.svdate = users.svdate, par.itsave = users.itsave;
  par.new_link = users.new_link, par.verbose = users.verbose;
  graph_is_shown(before);
  shown_graph->images = written_images();
  shown_graph->edges = link.component_count;
  if (!replaced || replaced->images != shown_graph->images) ++belonging_edits;  // it may look like the old link
}

void findDistanceFile2021() {
  static bool found = false;
  if (found) return;
  const std::string path = find_file_path(kPackedTableFile, FileUse::Own);
  found = !path.empty();
  if (found) output_textf("\nfound `%s'\n", path.c_str());
}

std::vector<Fraction> knots_one_step_from(int p, int q, std::optional<int> most_crossings) {
  const std::string table = tsolver_find_distances_file();
  if (table.empty()) return {};
  if (most_crossings)
    announce_request("B", {p, q, common_flags() | 1, *most_crossings}, table);
  else
    announce_request("A", {p, q, common_flags()}, table);
  if (!KnotDistance::Main({p, q, common_flags()}, table, program.preferences)) {
    report_message("!" + knot_distance_error_text);
    return {};
  }
  const int slot = check_for_rational(p, q);
  if (slot < 0) {
    report_messagef("!rational knot %d/%d not found in database", p, q);
    return std::vector<Fraction>{};
  }
  std::vector<Fraction> found;
  for (int k : KnotDistance::neighbours_of_slot(slot)) {
    const KnotSlot& knot = RationalKnotList()[k];
    if (!most_crossings || knot.crossings <= *most_crossings) found.emplace_back(knot.p, knot.q);
  }
  return found;
}

bool ask_for_children(int p, int q, int most_crossings) {
  const std::string table = tsolver_find_distances_file();
  return !table.empty() && ask_outside("B", {p, q, common_flags() | 1, most_crossings}, table);
}

bool tsolver_load_zoo_dist1() {
  const RavelixState& r = tangle_solver;
  if (std::gcd(long(r.A), long(r.B)) != 1) return report_failure("!A and B must be co-prime");
  if (r.A % 2 == 0) return report_failure("!A must be odd");
  const std::string table = tsolver_find_distances_file();
  if (table.empty()) return false;
  if (distZoo.centre == Fraction{r.A, r.B}) return true;
  distZoo = {};
  if (ravelix_uses_programs())
    ask_outside("A", {r.A, r.B, common_flags()}, table);
  else
    distZoo.fractions = knots_one_step_from(r.A, r.B, std::nullopt);
  if (distZoo.fractions.empty()) return false;
  distZoo.centre = {r.A, r.B};
  return true;
}

void make_3drpath(const CommandWords& line) {
  const std::string table = tsolver_find_distances_file();
  if (table.empty()) return report_message("!no way!");
  int flags = common_flags() | KnotDistance::kFindPaths | (tsolver_distance_graph == 1 ? KnotDistance::kFlat : 0);
  std::vector<int> numbers;
  const char* name = "C1";
  if (line.count() <= 3) {
    numbers = {whole_number(line, 2), whole_number(line, 3), flags};
  } else if (match_abbrev(line.word(2), "neighbours")) {
    name = "C2";
    numbers = {whole_number(line, 3), whole_number(line, 4), flags | KnotDistance::kNeighbours};
  } else if (match_abbrev(line.word(2), "shortest")) {
    name = "C3";
    flags |= KnotDistance::kShortest | (line.count() == 4 ? KnotDistance::kSlotNumbers : 0);
    numbers = {whole_number(line, 3), whole_number(line, 4), flags,
               whole_number(line, 5), whole_number(line, 6), _3drpath_pref_index};
  } else {
    return;
  }
  if (!ravelix_uses_programs()) announce_request(name, numbers, table);
  // Asked first in any case: a request that is refused leaves what is shown.
  const bool good = KnotDistance::Main(numbers, table, program.preferences);
  if (good && interaction_mode() != kViewing) set_interaction_mode(kViewing);
  const std::vector<std::string> script = knot_distance_script;
  const auto lines = [&] {
    if (ravelix_uses_programs())
      ask_outside(name, numbers, table);
    else
      for (const std::string& command : script) execute_command(command);
    if (good && flags & KnotDistance::kFlat && flags & KnotDistance::kShortest)
      zoom_out_for_link(0.71, 0.9);  // the labels lie in the window, between its titles and buttons
  };
  good ? show_path_graph(lines) : lines();
  if (!ravelix_uses_programs() && !knot_distance_error_text.empty()) report_message("!" + knot_distance_error_text);
  if (!good && ravelix_uses_programs()) execute_command("history delete last");  // which has noted the request
}

void tsolver_reaction_path() {
  tangle_solver.Z = tangle_solver.V = 1;
  set_tangle_solver2_button();
  execute_commandf("rave 3dr short %d %d 1 1", tangle_solver.A, tangle_solver.B);
}

void memorize_previous_rpath(const KnotPair& pair) {
  if (std::ranges::find(previous_rpath_new, pair) != previous_rpath_new.end()) return;
  if (previous_rpath_new.size() == kMostPairs) previous_rpath_new.erase(previous_rpath_new.begin());
  previous_rpath_new.push_back(pair);
  update_control_panel();
}
void load_previous_rpath_new(int k) {
  if (k < 0 || k >= std::ssize(previous_rpath_new)) return;
  const auto [A, B, Z, V] = previous_rpath_new[k];
  execute_commandf("ravelix 3drp short %d %d %d %d", A, B, Z, V);
}

void choose_distance_table(const CommandWords& line) {
  if (match_abbrev(line.word(2), "comp"))
    table_kind = kPackedTable;
  else if (match_abbrev(line.word(2), "uncomp"))
    table_kind = kPlainTable;
  else
    report_message("!Unknown option, use one of: comp  uncomp");
}

void register_path_graph_files() {
  construct_something_else = construct_path_graph;
  before_load_hooks.add(0, note_settings_before_file);
  after_load_hooks.add(0, take_file_as_graph);
  scene_settled.add(0, [] {
    show_graph_again();
    show_tangle_again();
  });
  add_reset_hook(ResetStep::Others, [] {
    if (reset_is_users()) path_graph = nullptr;
  });
  register_belonging({.forget = [] { path_graph = nullptr; },
                      .copy = [] { return path_graph ? std::any(path_graph) : std::any(); },
                      .add =
                          [](const std::any& copy, int first_bead) {
                            if (first_bead > 0) return;
                            path_graph = std::any_cast<std::shared_ptr<PathGraph>>(copy);
                            graph_number = link_number;
                          }});
}

}  // namespace vortikal
