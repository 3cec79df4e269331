/*
 * Keeps the names that loading and saving share, and turns a typed name into the one to use. The
 * helpers that rewrite a name do so in place; the last saves and the switch for snapshot names
 * live in variables of this file.
 */
#include "knotio/objects/file_names.h"

#include <algorithm>
#include <array>

#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"

namespace vortikal {

std::string last_loaded_name, link_file_name;

namespace {

using RecentSaveRing = std::array<std::string, 10>;
RecentSaveRing saved_names;  // the newest first
bool snapshot_names = true;

}  // namespace

void forget_knot_type() {
  link_file_name.clear();
  // A name made up of digits, dots and stars alone counts as a knot type; one other character is
  // enough to keep it.
  if (link.name.find_first_not_of("0123456789.*") == link.name.npos) link.name.clear();
}

KnotTitle knot_title() {
  return {link.name, link_file_name, link.numerator, link.denominator};
}
void set_knot_title(const KnotTitle& title) {
  link.name = title.name;
  link_file_name = title.file;
  link.numerator = title.numerator, link.denominator = title.denominator;
}

std::string knot_or_link_word() {
  return link.component_count == 0 ? "" : link.component_count == 1 ? "knot" : "link";
}

bool expand_prefs_path(std::string& name) {
  if (program.preferences.empty()) return report_failure("!prefences folder not set");
  if (name.size() < 2) return report_failure("!no file name given");
  name = program.preferences + "/" + name.substr(1);
  return true;
}

bool fill_in_iteration(std::string& name) {
  // Without a '%' `find` gives `npos`, which passes this test as well, and so does a '%' at the
  // very end. The empty name goes first because its size less 1 would wrap around.
  if (name.empty() || name.find('%') >= name.size() - 1) return true;
  // The name serves as the format itself, so it must ask for exactly the one integer that is
  // passed.
  if (!format_has_one_conversion(name, "di"))
    return report_failure(text_printf("!bad name pattern `%s', it needs one number like %%d", name.c_str()));
  name = text_printf(name.c_str(), par.iteration);
  return true;
}

std::string recent_saved_name(int n) {
  return n >= 0 && n < std::ssize(saved_names) ? saved_names[n] : "";
}
void remember_saved_name(const std::string& name) {
  // The oldest name drops out, and the first place is free to be overwritten.
  std::shift_right(saved_names.begin(), saved_names.end(), 1);
  saved_names[0] = name;
}

bool take_snapshot_name(std::string_view& name) {
  if (!snapshot_names || name.empty() || std::string_view("-\\|.").find(name[0]) == std::string_view::npos)
    return false;
  if (name.starts_with("..") || name.starts_with("./")) return false;
  name.remove_prefix(1);
  return true;
}

bool internal_switch(const CommandWords& line) {
  if (line.word(1) != "internal") return false;
  if (line.count() >= 2) snapshot_names = line.integer(2) != 0;
  output_textf("saving / loading internal is %s\n", snapshot_names ? "enabled" : "disabled");
  return true;
}

}  // namespace vortikal
