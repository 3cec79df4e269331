/*
 * Gives names to the link and its components, and labels and draws the link for a second command.
 * The number of words after `name` picks the action: none lists, one names the link or clears all
 * names, two name one component or all of them. Component names are held to a length and tested
 * before they are stored in the link. A completed change of component names ends with one run of
 * the Rows step of the change hooks.
 */
#include "knotio/files/knot_names.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <string>

#include "command/command.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"
#include "export/figures/postscript.h"

namespace vortikal {

namespace {

constexpr int kLongestName = 20;

char picture_letter = 'a';  ///< name of the next picture of `nload`

/// Names are shown in the panel and saved with the link.
void names_changed() {
  knot_changed_hooks.run_step(KnotChangedStep::Rows);
}

void set_knot_name(std::string_view name) {
  link.name = name;
}

/// False after a message for what would read as a number, an expression or nothing.
bool is_plain_word(const std::string& name) {
  if (parse_value(name).kind == kWord) return true;
  return report_failure(text_printf("!name `%s' is not alphabetic, please choose another name", name.c_str()));
}

void forget_names() {
  set_knot_name("");
  for (int k = 0; k < link.component_count; ++k) link.component[k].name.clear();
  names_changed();
}
void list_names() {
  output_text(link.name.empty() ? "knot is not named\n" : link.name + "\n");
  for (int k = 0; k < link.component_count; ++k)
    if (!link.component[k].name.empty()) output_textf("%d: %s\n", k, link.component[k].name.c_str());
}
void store_name(int component, const std::string& name) {
  link.component[component].name = name;
  output_textf("component #%d named `%s'\n", component, name.c_str());
}

/// `name auto PREFIX`: comp0, comp1 and so on, or by a format with one whole number.
void name_all(const std::string& prefix) {
  // A prefix without a percent sign gets the number at its end: comp becomes comp%d, and component
  // 3 is comp3. One with it is the format itself, so k%02d gives k03. The user's text serves
  // text_printf as its format, so it must first pass the check for a single integer conversion.
  const std::string format = prefix.find('%') == prefix.npos ? prefix + "%d" : prefix;
  if (!format_has_one_conversion(format, "dixXou"))
    return report_messagef("!bad format `%s' for names, it takes one integer", prefix.c_str());
  for (int k = 0; k < link.component_count; ++k) {
    const std::string name = text_printf(format.c_str(), k).substr(0, kLongestName);
    if (!is_plain_word(name)) return;
    store_name(k, name);
  }
  names_changed();
}

void name_component(const std::string& number, const std::string& name) {
  // strtol stops at the limits of long, and the clamp brings its result into the range of int
  // before the cast. Without it 4294967296 could wrap to 0 and name the first component.
  const int component = int(std::clamp<long>(std::strtol(number.c_str(), nullptr, 10), INT_MIN, INT_MAX));
  if (!valid_component(component)) return report_messagef("!bad value (%d) for component number", component);
  if (int(name.size()) > kLongestName)
    return report_messagef("!name `%s' is too long (%d), maximum length is %d", name.c_str(), int(name.size()),
                           kLongestName);
  // The reader of NAMC sections applies the same test and the same limit of 20 characters, so the
  // two must stay in step.
  if (is_selector_word(name))
    return report_messagef("!name `%s' is reserved, please choose another name", name.c_str());
  // A single dot removes the name. It is handled before the word test and prints nothing.
  if (name == ".")
    link.component[component].name.clear();
  else if (is_plain_word(name))
    store_name(component, name);
  else
    return;
  names_changed();
}

void name_command(const CommandWords& line) {
  if (link.component_count == 0) return;
  const std::string &first = line.word(1), &second = line.word(2);
  switch (line.count()) {
    case 0:
      return list_names();
    case 1:
      // These words clear the component names too, so neither can become the link's own name here.
      if (match_abbrev(first, "reset") || match_abbrev(first, "init")) return forget_names();
      return set_knot_name(string_replace_all(first, "\\n", "\n"));
    case 2:
      // Tested before the first word, so `name 0 auto` shows the help instead of naming a
      // component auto.
      if (second == "auto")
        return output_text(
            "Usage:\nname auto PREFIX\nwhere PREFIX can be a simple string, or a string with printf-style format\n");
      return first == "auto" ? name_all(second) : name_component(first, second);
    default:
      output_text("usage:\nname KNOT-NAME\nname COMPONENT-NUMBER COMPONENT-NAME\n");
  }
}

/// Formerly it loaded a knot by its numbers. It still labels the link and draws it.
void nload_command(const CommandWords& line) {
  if (match_abbrev(line.word(1), "new")) {
    picture_letter = 'a';
    return;
  }
  report_message("!command has been removed");
  execute_command("twfix");
  set_knot_number_label(line.integer(1), line.integer(2), line.integer(3), line.count());
  psout(std::string(1, picture_letter));
  // Runs from a through z and on to ~, 30 names in all, then starts again at a.
  picture_letter = picture_letter < '~' ? char(picture_letter + 1) : 'a';
}

}  // namespace

void register_name_commands() {
  register_command("name", name_command, kHarmless);
  register_command("nload", nload_command);
}

}  // namespace vortikal
