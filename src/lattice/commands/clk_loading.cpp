// The settings, the way from the link into the engine and back.

#include <algorithm>

#include "app/shell/timers.h"
#include "construct/shaping/transform.h"
#include "core/bytes.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "dynamics/measures/shape_measures.h"
#include "dynamics/relax/collision.h"
#include "knotio/collections/sequence.h"
#include "knotio/files/cube_record.h"
#include "knotio/files/read_knot.h"
#include "knotio/objects/file_names.h"
#include "knotio/objects/scene.h"
#include "knotio/objects/snapshots.h"
#include "knotio/objects/undo.h"
#include "lattice/commands/clk_chances.h"
#include "lattice/commands/clk_options.h"
#include "lattice/commands/clk_reports.h"
#include "lattice/commands/lattice_panel.h"
#include "lattice/commands/settings.h"
#include "lattice/commands/shown_knot.h"
#include "lattice/engine/news.h"
#include "lattice/engine/recombination.h"
#include "lattice/engine/sites.h"
#include "render/draw/draw_knot.h"
#include "render/specials/special_items.h"

namespace vortikal {

LatticeSettings lattice;
// Not a member of the settings, so `init`, which resets those, leaves q as it is.
double lattice_q = 2;
// Null while nothing is loaded. Every load puts a new object here or refills this one, so no
// reference into it should be kept across commands.
std::unique_ptr<CubicLatticeKnot> main_engine;

bool lattice_is_empty() {
  if (!main_engine) report_message("!nuthin' loaded in BFACF engine");
  return !main_engine;
}
// When this answers false main_engine isn't null, and the callers use it without another check.
bool nuthin_loaded() {
  if (lattice_is_empty()) return true;
  if (lattice.method == kPivot && main_engine->components.size() > 1) {
    report_message("!pivot method is forbidden for links!");
    return true;
  }
  return false;
}
// main_engine is null afterwards, so a caller must not touch components or edges it still refers
// to.
void abandon_engine(const std::string& text) {
  main_engine.reset();
  report_message("!" + text + "; the BFACF engine is empty now");
}

void refill_knot_sites() {
  if (main_engine) {
    clk_mark_vertices(*main_engine, 1);
    main_engine->recentres = false;  // the obstacles stay where they are
  }
  // Cleared without an engine too, for then there are no marks that could be out of date.
  lattice.edited = false;
}
void refill_after_edits() {
  if (lattice.edited) refill_knot_sites();
}

namespace {

/// What follows every load.
void begin_with_engine() {
  lattice.target = 0;
  lattice.stopped_here = lattice.edited = false;
  main_engine->iterations = 0;
  forget_lengths();
  main_engine->energy_filtering = lattice.energy_filtering;
  // Derives the chances from z, so values set by `prob` don't outlast a load. This comes before
  // the output below, which shows the result.
  bfacf_init_values();
  if (par.verbose)
    output_textf("z = %f,  p(-2) = %.3f, p(0) = %.3f, p(+2) = %.3f\n", lattice.z, lattice.minus2, lattice.zero,
                 lattice.plus2);
  prepare_method();
  // The link has to hold the engine's knot before it can be jittered and centred; if it can't be
  // shown, both are left out.
  if (!clk_show_engine()) return;
  jitter_if_wanted();
  centre_if_wanted();
}

}  // namespace

bool load_engine_from_link() {
  // Frees the old engine before the new one is built, so the two never take up memory together.
  // The price is that after a failure the engine is empty.
  main_engine.reset();
  main_engine = bfacf_input_start_configuration_from_arena();
  if (!main_engine) return report_failure("!couldn't load from arena");
  ensure_default_draw_style();
  // Without a name of its own the link goes by the last part of its file's path: `mscl/3.1` gives
  // `3.1`. With no slash rfind returns npos, which plus 1 wraps to 0, so the whole name is taken.
  const std::string name = link.name.empty() ? link_file_name.substr(link_file_name.rfind('/') + 1) : link.name;
  if (!name.empty()) remember_knot_name(name);
  link_became_engines_knot();
  begin_with_engine();
  return true;
}

// Walks the letters from the origin and builds an engine from the corners. The old engine is
// replaced only at the end, so any failure on the way leaves it loaded, unlike in
// load_engine_from_link.
bool bfacf_load_news(std::string_view news) {
  std::vector<Vector3> points;
  IntVector3 place;
  for (const char c : news) {
    const std::size_t d = kDirectionLetters.find(c);
    if (d == news.npos) return report_failure("!not a NEWS string");
    // Stored before the step, so n letters give n points and the return to the start isn't a point
    // of its own. `NS` closes up but has only two points and is refused as too short.
    points.push_back(vec_from_ivec(place));
    place += kUnit[d];
  }
  if (place != IntVector3{}) return report_failure("!knot doesn't close up");
  if (points.size() <= 3) return report_failure("!too short of a NEWS string");
  std::unique_ptr<CubicLatticeKnot> engine;
  {
    // The link serves as a workbench for the construction, and the block limits that to these
    // lines. The engine is declared outside because it has to outlast it.
    const LinkSetAside users;
    if (!make_room_for_construction(long(points.size()), 1, true)) return false;
    clear_link();
    append_component(points, true);
    centre_link();
    // Has to follow the centring, which may leave the beads between the sites.
    translate_to_lattice();
    engine = bfacf_input_start_configuration_from_arena();
  }
  if (!engine) return report_failure("!couldn't load from arena");
  main_engine = std::move(engine);
  ensure_default_draw_style();
  begin_with_engine();
  return true;
}

namespace {

void clk_init(const CommandWords& line) {
  if (line.count() == 1 && match_abbrev(line.word(1), "knotmode")) return show_lattice_style();
  if (program.graphics) {
    set_idle_command("");
    reset_lattice_view();
  }
  // Everything goes back to its default, the chances included; the last call derives them again
  // from the default z. As the engine is gone by then, that call changes the settings only.
  lattice = {};
  main_engine.reset();
  forget_lengths();
  default_edge_limits = {};
  recombination_rules.least = recombination_rules.most = 0;
  bfacf_init_values();
}

void set_lattice_size(const CommandWords& line) {
  constexpr int kSmallest = 10;
  constexpr double kMostSites = 1e9;
  const int n = line.count();
  if (n != 0 && n != 1 && n != 3)
    return report_message(
        "!bad usage, use one of:\n     bfacf size SIZE\n     bfacf size XSIZE YSIZE ZSIZE\n     bfacf size");
  if (n) {
    // One number serves for all three directions: `size 50` means 50 by 50 by 50.
    const LatticeSize wanted{line.integer(1), line.integer(n == 1 ? 1 : 2), line.integer(n == 1 ? 1 : 3)};
    if (std::min({wanted.x, wanted.y, wanted.z}) < kSmallest)
      return report_message("!size of lattice too small in one direction");
    // Multiplied as doubles, since 2000 by 2000 by 2000 is 8e9 and would overflow an int before it
    // could be compared.
    if (double(wanted.x) * wanted.y * wanted.z > kMostSites) return report_message("!lattice too large!");
    lattice_size = wanted;
    // Drops the engine, which was made for the old size. lattice_size isn't among the settings and
    // so survives the reset.
    execute_command("bfacf init");
  }
  output_textf("lattice size: %d %d %d (%s)\n", lattice_size.x, lattice_size.y, lattice_size.z,
               format_memory_size(double(lattice_size.sites())).c_str());
}

void clk_load(const CommandWords& line) {
  if (line.count() == 1) {
    const std::string& name = line.word(1);
    // `load 3.1` reads `mscl/3.1`, while `./3.1` and `|name` are taken as they stand. If the file
    // can't be loaded the engine isn't touched.
    const bool own = name.find('/') != name.npos || name.starts_with('|');  // a file or a copy in memory
    const std::string path = own ? name : "mscl/" + name;
    if (!load_knot_file(path)) return report_messagef("!couldn't load from file `%s'", path.c_str());
  }
  load_engine_from_link();
}

void clk_copy(const CommandWords&) {
  refill_after_edits();
  if (clk_show_engine()) centre_if_wanted();
}

// Adds the link, or a file, to the engine's knot. Both have to be in the link at once, so the
// added part waits in a snapshot while the engine's knot is shown, and is then merged in.
void clk_combine(const CommandWords& line) {
  if (!main_engine) return report_message("!nothing in the BFACF engine to combine");
  const KeptLink link_before;
  if (line.count() && !load_knot_file(line.word(1))) return;
  if (link.component_count == 0) return report_message("!nothing in the arena to combine");
  translate_to_lattice();  // centring may have put it between the sites
  // Must come before clk_show_engine, which replaces the link by the engine's knot.
  snapshot_store(".combo");
  refill_after_edits();
  // Off during the steps below, because a centred link may lie between the sites, where the engine
  // couldn't take it.
  const Kept<bool> auto_centre(lattice.auto_centre, false);
  if (clk_show_engine()) {
    store_undo_step();  // an `undo` takes the added link out again, here and in the engine
    // The lattice is filled only if the merge worked; otherwise the engine would get its own knot
    // without the addition.
    if (snapshot_restore(".combo", true) && put_link_in_lattice(*main_engine)) {
      link_became_engines_knot();
      forget_knot_type();  // of one part only
      return begin_with_engine();
    }
    report_message("!couldn't load from arena");
  }
  link_before.put_back();
  engine_follows_link(false);
}

void clk_news_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  // A capital letter tells a NEWS string from the options, which are therefore matched in lower
  // case only.
  if (!word.empty() && word[0] >= 'A' && word[0] <= 'Z') {
    bfacf_load_news(word);
    return;
  }
  if (nuthin_loaded()) return;
  const auto any = [&](const char* a, const char* b) { return match_abbrev(word, a) || match_abbrev(word, b); };
  const bool achiral = any("acanonical", "astandard"), canonical = achiral || any("canonical", "standard");
  // The canonical form is made for a single component only; a link of several gets the plain
  // string even if the canonical one was asked for.
  const std::string text = canonical && main_engine->components.size() == 1
                               ? clk_canonical_news_string(*main_engine, achiral)
                               : clk_news_string(*main_engine);
  output_text(text + "\n");
  if (match_abbrev(line.word(2), "load")) bfacf_load_news(text);
}

/// Appends the engine's knot to the open sequence.
void clk_write(const CommandWords&) {
  if (nuthin_loaded()) return;
  // All components are gathered first and handed over together, so a failure in one of them leaves
  // no partial record in the sequence.
  ByteWriter records;
  for (const LatticeComponent& c : main_engine->components)
    if (!cube_write(records, clk_component_to_beads(*main_engine, c, true), c.open)) return;
  sequence_write(records.bytes());
}

constexpr OptionWord<> kOptions[] = {
    {"init", clk_init},
    {"size", set_lattice_size},
    {"load", clk_load},
    {"copy", clk_copy},
    {"combine", clk_combine},
    {"news", clk_news_command},
    {"write", clk_write},
    {"canload", [](const CommandWords&) { output_text(is_safe() ? "true\n" : "false\n"); }},
    {"centre", [](const CommandWords& line) { set_bool_switch(lattice.auto_centre, line, 1, "auto-centering"); }},
    {"center", [](const CommandWords& line) { set_bool_switch(lattice.auto_centre, line, 1, "auto-centering"); }},
    {"equilateral", [](const CommandWords& line) { set_bool_switch(lattice.equilateral, line, 1, "equilateral"); }},
    {"jitter",
     [](const CommandWords& line) {
       if (line.count()) lattice.jitter = line.real(1);
       output_textf("jitter set to %f\n", lattice.jitter);
       // Neighbouring strands are 1 apart, so two that move towards each other by 0.5 meet. The
       // value is kept in spite of the message.
       if (lattice.jitter >= 0.5) report_message("!strands can pass each other then: the link may be another knot");
     }},
    {"zoik", [](const CommandWords&) {}},
    {"sequence", [](const CommandWords&) {}},
};

}  // namespace

ClkOptions clk_loading_options() {
  return kOptions;
}

}  // namespace vortikal
