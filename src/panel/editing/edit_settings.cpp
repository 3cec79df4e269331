/*
 * Holds the settings of mouse editing and lets command lines change them: `edit` sets switches by
 * name, and the interface preference `edit` sets what is shown about the item under the mouse.
 */
#include "panel/editing/edit_settings.h"

#include <string>

#include "app/shell/preferences.h"
#include "command/command.h"
#include "command/options.h"
#include "core/output.h"
#include "core/strings.h"

namespace vortikal {

EditSettings edit_settings;

namespace {

const OptionWord<int EditSettings::*> kSwitches[] = {{"prohibit", &EditSettings::prohibit_unsafe},
                                                     {"join", &EditSettings::join_open_ends}};

void edit_command(const CommandWords& line) {
  // Works on a copy, so that a line with an unknown name or a missing value changes nothing, even
  // if its earlier pairs were right.
  EditSettings wanted = edit_settings;
  // Names stand at the odd words, each with its value behind it: `edit prohibit 0 join 1` is read
  // at 1 and 3.
  for (int at = 1; at <= line.count(); at += 2) {
    const std::string& word = line.word(at);
    const auto* setting = find_option(kSwitches, word, match_abbrev_nocase);
    if (!setting) return report_messagef("!unknown option `%s'", word.c_str());
    if (at == line.count()) return report_messagef("!`%s' needs 0 or 1", word.c_str());
    wanted.** setting = line.integer(at + 1) != 0;
  }
  edit_settings = wanted;
}

}  // namespace

void register_edit_commands() {
  register_command("edit", edit_command);
  register_interface_preference({"edit",
                                 [](const CommandWords& line) {
                                   if (!line.numeric(2)) return report_message("!expecting a number");
                                   // Keeps the six bits of `SelectOverlayFlags`; 65 becomes 1.
                                   edit_settings.show = line.integer(2) & 63;
                                 },
                                 [](std::string& lines) {
                                   // A line is written only for a choice other than the default,
                                   // which is 15.
                                   if (edit_settings.show != EditSettings().show)
                                     lines += text_printf("guipref edit %d\n", edit_settings.show);
                                 }});
}

}  // namespace vortikal
