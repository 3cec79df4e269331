#include "knotio/files/read_knot.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <tuple>
#include <utility>

#include "command/command.h"
#include "command/lending.h"
#include "command/meta.h"
#include "command/parameters.h"
#include "command/trust.h"
#include "construct/growth/graph.h"
#include "construct/shaping/fitting.h"
#include "construct/shaping/transform.h"
#include "core/belongings.h"
#include "core/borrowing.h"
#include "core/files.h"
#include "core/kept.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "core/time.h"
#include "dynamics/measures/shape_measures.h"
#include "dynamics/relax/masses.h"
#include "export/figures/postscript.h"
#include "knotio/files/afm_file.h"
#include "knotio/files/coordinate_text.h"
#include "knotio/files/direct_sum.h"
#include "knotio/files/letter_walk.h"
#include "knotio/files/read_sections.h"
#include "knotio/files/save_index.h"
#include "knotio/objects/file_names.h"
#include "knotio/objects/scene.h"
#include "knotio/objects/sections.h"
#include "knotio/objects/snapshots.h"
#include "render/appearance/component_colours.h"
#include "render/appearance/gl_options.h"
#include "render/camera/rotate.h"
#include "render/draw/draw_function.h"
#include "render/specials/coloured_beads.h"

namespace vortikal {

namespace {

bool reading = false;

enum class Way { Replace, Combine, Sum };

/// Makes the link anew from what it reads, and needs to know nothing of the one before. False after a message.
using Reader = std::function<bool()>;

/// The link that was read joins the one from before.
bool join(const KeptLink& before, Way way, bool as_copies) {
  const KeptLink added;
  const OwnWork unnoticed;  // what the file's lines have set stays
  const ManyChanges one_refresh;
  before.put_back();
  before.store_as_undo_step();
  link.name.clear();
  meta_clear();
  return added.add_to_link(as_copies) && (way != Way::Sum || sum_side_by_side());
}

/// The one door for whatever is loaded: it is read as a link of its own and mirrored, and only then stands alone or
/// joins the one from before. After a failure all is as it was.
bool bring_in(const Reader& read, Way way, bool reflect, bool as_copies = false) {
  tell_borrower(kNewLink);
  const KeptLink before;
  before.store_as_undo_step();
  load_state = {};
  load_state.joins = way != Way::Replace;
  bool good = false;
  run_guarded("load", [&] {
    if (!read()) return;
    if (reflect) reflect_link("z");
    good = way == Way::Replace || join(before, way, as_copies);
  });
  if (!good) before.put_back();
  settle_scene();  // a copy's settings are in force for the next command of the line
  return good;
}

// Files of points and sections.

/// The marks of glued beads.
bool mark_clusters() {
  for (const auto& [bead, mark] : load_state.clusters) {
    if (!valid_bead(bead))
      return report_failure(text_printf("offset (%d) greater than maximum allowed (%d)\n", bead, link.bead_count - 1));
    link.cluster[bead] = mark;
    link.cluster_count = std::max(link.cluster_count, std::abs(int(mark)));
  }
  return link.cluster_count <= kMostClusters || report_failure("!too many clusters, at most 127 are possible");
}

bool read_content(std::string_view content) {
  clear_link();
  before_load_hooks.run();
  const Kept busy(reading, true);
  bool good = false;
  run_guarded("load", [&] {
    if (!content.starts_with(kKnotFileMagic) && par.verbose >= 2) output_text("Loading ascii coord data.\n");
    good = (content.starts_with(kKnotFileMagic) ? read_sections(content) : read_ascii_coordinates(content)) &&
           read_coordinates_are_sound() && mark_clusters();
  });
  return good || report_failure("!aborting load");
}
/// In place of a picture of four dimensions.
bool read_for_view(std::string_view content) {
  if (knot_drawing_mode != kFourDLayer || link_is_set_aside) return read_content(content);
  const std::tuple look(knot_drawing_mode, par.cyl_rad, par.cradius, par.sradius);
  knot_drawing_mode = kCylinderLayer | kBeadLayer;
  const double tubes = par.sradius;  // thin cylinders between beads; smooth tubes would be hairs
  param_set("cyl-rad", par.cthin);
  par.sradius = tubes;
  if (read_content(content)) return true;
  std::tie(knot_drawing_mode, par.cyl_rad, par.cradius, par.sradius) = look;
  return false;
}
bool bring_in_content(std::string_view content, Way way, bool reflect, bool (*read)(std::string_view) = read_content) {
  if (bring_in([=] { return read(content); }, way, reflect)) return true;
  failed_load_hooks.run();
  return false;
}

void take_twists(Way way) {
  if (par.aftwist) return compute_twists(par.twdefault);
  if (load_state.twists) par.itw = 1;
  if (load_state.twists || way != Way::Replace) return;
  par.itw = 0;
  par.twist = 0;
}

/// The refresh behind a load, which keeps what the file has brought.
void refresh_loaded_link() {
  pending_iteration = load_state.iteration;
  knot_changed();
}
void take_fraction() {
  if (load_state.denominator) link.numerator = load_state.numerator, link.denominator = load_state.denominator;
}

/// Radii, masses and colours of beads count only while their switches are on, which a file leaves to the user.
void tell_of_unused_sections() {
  if (!par.verbose) return;
  if (load_state.radii && !component_radii)
    output_text("The components have radii of their own: `mcyl on' shows them and keeps them for `save'.\n");
  if (load_state.masses && !(mass_switches.on && mass_switches.save))
    output_text("The beads have masses: `rmass on' uses them, `rmass save 1' keeps them for `save'.\n");
  if (load_state.bead_colours && !beads_are_coloured())
    output_text("The beads have colours of their own: `cbc on' shows them and keeps them for `save'.\n");
}

bool free_to_read() {
  return !reading || report_failure("!a file is being read already");
}

void tell_source(const std::string& name, bool reflect) {
  if (!par.verbose || !par.memolast) return;
  output_textf("%s loaded from `%s'", knot_or_link_word().c_str(), name.c_str());
  if (reflect) output_textf(" (actually, `%s' reflected in z-direction)", name.substr(0, name.size() - 1).c_str());
  output_text("\n");
}

bool load_content(std::string_view content, Way way, bool reflect, const std::string& told_name) {
  if (!free_to_read()) return false;
  const bool alone = way == Way::Replace || link.component_count == 0;
  tell_borrower(kNewLink);
  if (!bring_in_content(content, way, reflect, read_for_view)) return false;
  if (reflect) load_state.numerator *= -1;
  {
    const ManyChanges one_refresh;
    load_timer.restart();
    if (!told_name.empty()) tell_source(told_name, reflect);
    if (par.afflag) fit_link_to_size(par.afsize);
    if (par.afcentre) centre_link();
    recolour_after_load();
    run_guarded("twfix", [way] { take_twists(way); });
    refresh_loaded_link();
  }
  if (par.verbose && !link.name.empty()) output_text(link.name + "\n");
  if (alone) take_fraction();
  if (link.denominator) output_textf("Rational knot with fraction %d/%d.\n", link.numerator, link.denominator);
  tell_of_unused_sections();
  after_load_hooks.run();
  return true;
}

// Names.

/// The names "*", "*l", "*s" and "*s3"; false after a message.
bool replace_star_name(std::string& name) {
  if (name == "*" || name == "*l") {
    name = last_loaded_name;
    return !name.empty() || report_failure("!no last file loaded");
  }
  if (!name.starts_with("*s")) return true;
  const std::string which = name.substr(2);
  if (which.size() > 1 || (which.size() == 1 && !std::isdigit((unsigned char)which[0])))
    return report_failure("!bad usage");
  const int back = which.empty() ? 0 : which[0] - '0';
  name = recent_saved_name(back);
  if (!name.empty()) return true;
  return which.empty() ? report_failure("!no last file saved")
                       : report_failure(text_printf("!nothing found looking back %d saves", back));
}

/// A star behind the name of a copy means its mirror image, as with files.
bool load_snapshot(const std::string& name, std::string copy, Way way) {
  if (!free_to_read()) return false;
  const bool reflect = copy.ends_with('*') && !snapshot_exists(copy);
  if (reflect) copy.pop_back();
  if (!snapshot_exists(copy)) return snapshot_restore(copy);  // which tells so
  std::string description;
  const Reader restore = [&] {
    if (!snapshot_restore(copy)) return false;
    if (par.verbose >= 2 && way != Way::Replace) description = knot_describe(knot_from_scene()) + "\n";
    return true;
  };
  if (!bring_in(restore, way, reflect, true)) return false;
  if (!description.empty()) output_text(knot_describe(knot_from_scene()) + "\n" + description);
  if (way != Way::Replace) spread_component_hues();
  if (reflect) tell_source(name, true);
  return true;
}

/// A command that reads a file of a foreign kind.
Reader reader_by_command(std::vector<std::string> words) {
  return [words = std::move(words)] {
    const ErrorWatch errors;
    run_command(CommandWords(words));
    return !errors.failed();
  };
}
/// Whoever reads a file of a foreign kind, which its first letters or its name tell; empty for other files.
Reader sniff_foreign_file(std::string_view content, const std::string& path) {
  if (content.starts_with(kKnotFileMagic)) return {};
  if (par.HVA) return [path] { return graph_load(path); };
  if (content.starts_with("Wexa")) return reader_by_command({"sequence", "open", path});
  // A path may have less than four steps.
  const std::string_view letters = content.substr(0, content.find_last_not_of("\r\n") + 1).substr(0, 4);
  const bool steps = !letters.empty() && letters.find_first_not_of("NEWSUDnewsud") == letters.npos;
  if (steps) return reader_by_command({"newsud", path});
  if (content.size() < kKnotFileMagic.size() || !has_extension(".afm", path)) return {};
  return [path] {
    if (!afm_read(path)) return false;
    const LinkSettings of_points;  // of the next link they would show next to nothing
    knot_drawing_mode = kPointLayer;
    return true;
  };
}

bool load_found_file(const std::string& name, const std::string& path, Way way, bool reflect) {
  const std::optional<std::string> content = read_whole_file(path);
  if (!content) return false;
  const Reader foreign = sniff_foreign_file(*content, path);
  if (!foreign && content->size() < kKnotFileMagic.size())
    return report_failure(text_printf("!error reading file header from `%s'", name.c_str()));
  if (!foreign) return load_content(*content, way, reflect, name);
  if (!free_to_read() || !bring_in(foreign, way, reflect)) return false;
  if (way != Way::Replace) recolour_after_load();
  if (reflect) tell_source(name, true);
  return true;
}

bool load_file(std::string name, Way way) {
  if (name.starts_with('&') && !expand_prefs_path(name)) return false;
  if (!replace_star_name(name)) return false;
  if (name.starts_with('/') && name.size() < 5) name = lettered_name(name.substr(1));
  const bool reflect = name.ends_with('*');
  const FileUse use = running_own_lines() ? FileUse::Own : FileUse::Read;
  const std::string path = find_file_or_complain(reflect ? name.substr(0, name.size() - 1) : name, use);
  const bool remembered = par.memolast && secure_level() < 2;  // `save *` writes there
  if (remembered) last_loaded_name = name;
  const bool alone = way == Way::Replace || link.component_count == 0;
  if (load_found_file(name, path, way, reflect)) {
    link_file_name = alone ? name : "";  // several files together have no name
    return true;
  }
  if (remembered) last_loaded_name.clear();
  return false;
}

std::optional<Way> chosen_way(std::string_view option) {
  if (option.empty()) return Way::Replace;
  if (match_abbrev(option, "combine")) return Way::Combine;
  if (match_abbrev(option, "osum")) return Way::Sum;
  report_messagef("!unknown option `%s' (2)", std::string(option).c_str());
  return {};
}

// The command.

constexpr char kUsage[] =
    "Usage:\n"
    "  load KNOT_FILE\n"
    "  load combine KNOT_FILE\n"
    "  load sum KNOT_FILE\n"
    "  where KNOT_FILE is one of several formats (binary, text, NEWSUD)\n";

void route_load_command(const CommandWords& line) {
  if (internal_switch(line)) return;
  if (line.count() == 0) return output_text(kUsage);
  if (line.word(1) == "sum") return void(direct_sum(line));
  if (match_abbrev(line.word(1), "chrom") && has_extension(".fa", line.word(2))) return void(sequence_walk_load(line));
  if (line.count() > 2) return report_messagef("!bad number (%d) of arguments", line.count());
  if (line.count() == 1)
    load_knot_file(line.word(1));
  else
    load_knot_file(line.word(2), line.word(1));
}

bool harmless_load(const CommandWords& line) {
  return line.word(1) != "internal";  // which decides what `save` takes for a file's name
}

}  // namespace

bool load_knot_file(const std::string& name, std::string_view option) {
  set_knot_number_label(0, 0, 0, 0);
  if (par.sformat == 11) {
    report_message("sformat 11 is obsolete, use something like `load |tmp'");
    return true;
  }
  const std::optional<Way> way = chosen_way(option);
  if (!way) return false;
  std::string_view snapshot = name;
  if (name.starts_with("--")) return load_file(name.substr(1), *way);
  if (take_snapshot_name(snapshot)) return load_snapshot(name, std::string(snapshot), *way);
  return load_file(name, *way);
}
bool load_knot_text(std::string_view content, std::string_view option) {
  const std::optional<Way> way = chosen_way(option);
  return way && load_content(content, *way, false, "");
}
bool show_knot_file(std::string_view content, bool combine) {
  const bool alone = !combine || link.component_count == 0;
  if (!free_to_read() || !bring_in_content(content, combine ? Way::Combine : Way::Replace, false)) return false;
  if (load_state.twists) par.itw = 1;
  refresh_loaded_link();
  recolour_after_load();
  if (alone) take_fraction();
  return true;
}

/// A star behind the name means the mirror image.
void mirror_file_name(const Frame& turn, int first, int last) {
  const bool mirrored = vec_dot(vec_cross(turn.u, turn.v), turn.w) < 0;
  if (!mirrored || first > 0 || last < link.bead_count - 1 || link_file_name.empty()) return;
  if (link_file_name.ends_with('*'))
    link_file_name.pop_back();
  else
    link_file_name += '*';
}

void register_load() {
  register_command("load,laod", route_load_command, harmless_load);
  register_belonging({.forget = [] { link_file_name.clear(); }});  // copies of the link hold it by themselves
  beads_turned_hooks.add(0, mirror_file_name);
}

}  // namespace vortikal
