#include "knotio/files/read_knot.h"

#include <algorithm>
#include <optional>
#include <tuple>
#include <utility>

#include "command/command.h"
#include "command/meta.h"
#include "command/parameters.h"
#include "command/trust.h"
#include "construct/growth/graph.h"
#include "construct/shaping/fitting.h"
#include "construct/shaping/transform.h"
#include "core/belongings.h"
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
#include "render/draw/draw_function.h"
#include "render/specials/coloured_beads.h"

namespace vortikal {

namespace {

bool reading = false;

enum class Way { Replace, Combine, Sum };

// What happens to the link once the file is read.

/// The marks of glued beads count from the first bead of the file, their clusters from the last one that was there.
bool mark_clusters() {
  const int old_count = link.cluster_count;
  for (const auto& [offset, mark] : load_state.clusters) {
    const int bead = load_state.first_bead + offset;
    if (!valid_bead(bead))
      return report_failure(text_printf("offset (%d) greater than maximum allowed (%d)\n", offset,
                                        link.bead_count - load_state.first_bead - 1));
    const int cluster = mark < 0 ? mark - old_count : mark > 0 ? mark + old_count : 0;
    if (std::abs(cluster) > 127) return report_failure("!too many clusters, at most 127 are possible");
    link.cluster[bead] = (signed char)cluster;
    link.cluster_count = std::max(link.cluster_count, std::abs(cluster));
  }
  return true;
}

void take_twists() {
  if (par.aftwist) return compute_twists(par.twdefault);
  par.itw = load_state.twists;
  if (!load_state.twists) par.twist = 0;
}

/// Reads into the link behind what is there. False leaves a part of the file there.
bool read_content(std::string_view content) {
  if (content.starts_with(kKnotFileMagic)) return read_sections(content);
  if (par.verbose >= 2) output_text("Loading ascii coord data.\n");
  return read_ascii_coordinates(content);
}

/// False after a message: the link is as it was then.
bool read_into_link(std::string_view content, Way way, const KeptLink& before) {
  tell_borrower(kNewLink);
  if (way == Way::Replace) clear_link();
  link.name.clear();
  meta_clear();
  if (!link_is_set_aside()) before_load_hooks.run();
  load_state = {};
  load_state.first_bead = link.bead_count;
  load_state.first_component = link.component_count;

  bool good = false;
  {
    const Kept busy(reading, true);
    run_guarded("load", [&] { good = read_content(content) && read_coordinates_are_sound() && mark_clusters(); });
  }
  if (good && (way != Way::Sum || sum_side_by_side())) return true;
  if (!good) report_message("!aborting load");
  before.put_back();
  if (!link_is_set_aside()) failed_load_hooks.run();
  return false;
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

bool load_content(std::string_view content, Way way, bool reflect, const std::string& told_name) {
  if (!free_to_read()) return false;
  tell_borrower(kNewLink);
  const std::tuple look(knot_drawing_mode, par.cyl_rad, par.cradius, par.sradius);
  if (knot_drawing_mode == kFourDLayer && !link_is_set_aside()) {
    knot_drawing_mode = kCylinderLayer | kBeadLayer;
    const double tubes = par.sradius;  // thin cylinders between beads; smooth tubes would be hairs
    param_set("cyl-rad", par.cthin);
    par.sradius = tubes;
  }
  const KeptLink before;
  before.store_as_undo_step();
  if (!read_into_link(content, way, before)) {
    std::tie(knot_drawing_mode, par.cyl_rad, par.cradius, par.sradius) = look;
    return false;
  }
  {
    const ManyChanges one_refresh;
    load_timer.restart();
    if (par.verbose && par.memolast && !told_name.empty()) {
      output_textf("%s loaded from `%s'", knot_or_link_word().c_str(), told_name.c_str());
      if (reflect)
        output_textf(" (actually, `%s' reflected in z-direction)", told_name.substr(0, told_name.size() - 1).c_str());
      output_text("\n");
    }
    if (reflect) reflect_link("z");
    if (par.afflag) fit_link_to_size(par.afsize);
    if (par.afcentre) centre_link();
    recolour_after_load();
    run_guarded("twfix", take_twists);
    refresh_loaded_link();
  }
  if (par.verbose && !link.name.empty()) output_text(link.name + "\n");
  take_fraction();
  if (load_state.denominator) output_textf("Rational knot with fraction %d/%d.\n", link.numerator, link.denominator);
  tell_of_unused_sections();
  if (!link_is_set_aside()) after_load_hooks.run();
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

bool load_snapshot(std::string_view name, bool merge) {
  if (!free_to_read()) return false;
  if (snapshot_exists(name)) {
    undo_checkpoint();
    link.name.clear();
    meta_clear();
  }
  return snapshot_restore(name, merge);
}

/// The command that reads a file of a foreign kind, which its first letters tell; empty for other files.
std::vector<std::string> sniff_foreign_file(std::string_view content, const std::string& path) {
  if (content.starts_with("Wexa")) return {"sequence", "open", path};
  // A path may have less than four steps.
  const std::string_view letters = content.substr(0, content.find_last_not_of("\r\n") + 1).substr(0, 4);
  const bool steps = !letters.empty() && letters.find_first_not_of("NEWSUDnewsud") == letters.npos;
  return steps ? std::vector<std::string>{"newsud", path} : std::vector<std::string>();
}

/// Such a command replaces the link, so for an addition the old one is put in front again.
bool load_by_command(std::vector<std::string> words, Way way) {
  if (!free_to_read()) return false;
  const KeptLink before;
  const ErrorWatch errors;
  run_command(CommandWords(std::move(words)));
  if (errors.failed()) return false;
  if (way == Way::Replace) return true;
  const Knot added = knot_from_scene();
  before.put_back();
  if (!append_to_scene(added)) return false;
  if (way == Way::Sum && !sum_side_by_side()) {
    before.put_back();
    return false;
  }
  recolour_after_load();
  return true;
}

bool load_file(std::string name, Way way) {
  if (name.starts_with('&') && !expand_prefs_path(name)) return false;
  if (!replace_star_name(name)) return false;
  if (name.starts_with('/') && name.size() < 5) name = lettered_name(name.substr(1));
  const bool reflect = name.ends_with('*');
  const FileUse use = running_own_lines() ? FileUse::Own : FileUse::Read;
  const std::string path = find_file_or_complain(reflect ? name.substr(0, name.size() - 1) : name, use);
  const std::optional<std::string> content = read_whole_file(path);
  const bool remembered = par.memolast && secure_level() < 2;  // `save *` writes there
  if (remembered) last_loaded_name = name;
  if (content && par.HVA && !content->starts_with(kKnotFileMagic)) return graph_load(path);
  if (auto words = sniff_foreign_file(content ? *content : std::string_view(), path); !words.empty()) {
    if (!load_by_command(std::move(words), way)) return false;
    link_file_name = name;
    return true;
  }
  if (content && content->size() < kKnotFileMagic.size())
    return report_failure(text_printf("!error reading file header from `%s'", name.c_str()));
  if (content && way == Way::Replace && has_extension(".afm", path) && !content->starts_with(kKnotFileMagic)) {
    if (!afm_read(path)) return false;
    execute_command("mode p");
    return true;
  }
  if (content && load_content(*content, way, reflect, name)) {
    link_file_name = name;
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
  if (take_snapshot_name(snapshot)) return load_snapshot(snapshot, *way != Way::Replace);
  return load_file(name, *way);
}
bool load_knot_text(std::string_view content, std::string_view option) {
  const std::optional<Way> way = chosen_way(option);
  return way && load_content(content, *way, false, "");
}
bool show_knot_file(std::string_view content, bool combine) {
  if (!free_to_read() || !read_into_link(content, combine ? Way::Combine : Way::Replace, KeptLink())) return false;
  if (load_state.twists) par.itw = 1;
  refresh_loaded_link();
  recolour_after_load();
  take_fraction();
  return true;
}

void register_load() {
  register_command("load,laod", route_load_command, harmless_load);
  register_belonging({.forget = [] { link_file_name.clear(); }});  // copies of the link hold it by themselves
}

}  // namespace vortikal
