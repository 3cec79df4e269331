/*
 * Carries out the `txt` command, which puts texts and buttons on the view and changes them.
 * txt_command looks for an option in kOptions first; a line that is no option, or has the wrong
 * arguments for one that checks them, is read as a label with its place. Options work either on
 * the defaults in `s` or on the objects in txt_objects, and some pairs differ only in that.
 * Actions of buttons are stored lines that run on a click. The registration at the end ties this
 * state to resets, shows and borrowed links.
 */
#include "panel/text/txt_command.h"

#include <algorithm>
#include <cctype>
#include <vector>

#include "app/shell/shell_options.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "command/trust.h"
#include "core/files.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "dynamics/measures/crossings.h"
#include "dynamics/measures/linking.h"
#include "knotio/objects/file_names.h"
#include "panel/text/txt_drawing.h"
#include "panel/text/txt_objects.h"
#include "panel/text/txt_xing_labels.h"
#include "panel/toolkit/panel_drawing.h"

namespace vortikal {

namespace {

// A reference, so the options below change the shared defaults themselves.
TxtDefaults& s = txt_defaults;

using Line = const CommandWords&;

// Options.

template <class Matches>
TxtObject* find_object(Matches matches) {
  // The first match in the list wins, so a later text with the same label is not reached. The
  // pointer holds until that object is erased.
  const auto found = std::ranges::find_if(txt_objects, matches);
  return found == txt_objects.end() ? nullptr : &*found;
}

/// Single quotes around a text belong to the line, not to the text.
std::string label_text(std::string text) {
  // At least one letter must stand between the quotes: 'a' becomes a, while two quotes alone stay
  // as they are.
  if (text.size() >= 3 && text.front() == '\'' && text.back() == '\'') std::erase(text, '\'');
  return text;
}

// The words after the option are a number, the text and the action. No place is given, since the
// kind says what the text is attached to.
template <TxtFlags kind>
void attached_option(Line line) {
  txt_create(kind, line.real(2), label_text(line.word(3)), line.word(4), {});
}

// The count includes the option word. Two or three words are a colour specification without or
// with an alpha, four or five are red, green and blue without or with one. Where no alpha is
// given, the default of `txt alpha` is taken.
void colour_option(Line line) {
  const int count = line.count();
  if (count < 2 || count > 5) return report_message("!wrong number of arguments");
  Colour colour;
  if (count < 4) {
    const auto spec = parse_colour_spec(line.word(2));
    if (!spec) return;
    colour = spec->colour;
  } else {
    colour = {line.real(2), line.real(3), line.real(4)};
  }
  colour.alpha = count == 3 ? line.real(3) : count == 5 ? line.real(5) : s.alpha;
  // The first letters tell the options apart: bcolour, colour, fcolour, sfcolour and scolour. The
  // second letter can be read because match_beginning has already matched the first four.
  const std::string& option = line.word(1);
  (option[0] == 'b'   ? s.border_colour
   : option[0] == 'c' ? s.colour.emplace()
   : option[0] == 'f' ? s.fill_colour
   : option[1] == 'f' ? s.selected_fill_colour
                      : s.selected_colour) = txt_colour(colour);
}
// Only texts that exist are changed, and they become opaque; the default colour stays. A colour
// that cannot be read changes nothing.
void txt_recolour_all(Line line) {
  const auto spec = parse_colour_spec(line.word(2));
  if (!spec) return;
  for (TxtObject& object : txt_objects)
    object.colour = txt_colour({spec->colour.red, spec->colour.green, spec->colour.blue, 1});
}

void txt_replace_button(Line line) {
  const std::string &old = line.word(2), &text = line.word(3), &action = line.word(4);
  if (par.verbose >= 2)
    output_textf("replacing `%s' button with `%s' with action `%s'\n", old.c_str(), text.c_str(), action.c_str());
  // The old label must match exactly, case included, and only the first such button is replaced.
  TxtObject* object = find_object([&](const TxtObject& o) { return o.text == old; });
  if (!object) return output_textf("no button found with label `%s'\n", old.c_str());
  object->set_lasting_text(text);
  object->action = StoredLine(action);
}

// The word is looked at only if it is the single one after the option. A word that is none of the
// three leaves the flag alone, but the texts are woken all the same.
void turn_switch(bool& flag, Line line) {
  const std::string word = line.count() == 2 ? line.word(2) : "";
  if (word == "on")
    flag = true;
  else if (word == "off")
    flag = false;
  else if (match_abbrev(word, "toggle"))
    flag = !flag;
  txt_wake();
}
// The flag is a pointer to a member of the defaults, so one function serves every switch of this
// kind.
template <auto flag>
void switch_option(Line line) {
  turn_switch(s.*flag, line);
}

void txt_random_hide_delays(Line line) {
  // With one number or none the range is a single point, so all texts get the same delay: 5.2, or
  // the number given. With two numbers each text gets its own random delay between them.
  const double low = line.count() >= 2 ? line.real(2) : 5.2, high = line.count() >= 3 ? line.real(3) : low;
  for (TxtObject& object : txt_objects) object.hide_delay = random_real_range(low, high);
}
// Only four letters are compared when options are looked up, so `hideall` arrives here too and is
// told apart by the whole word. It changes the existing texts, `hide` the default.
void hide_option(Line line) {
  if (line.word(1) == "hideall")
    txt_random_hide_delays(line);
  else if (line.count() > 1)
    s.hide_delay = line.real(2);
  txt_wake();
}
void awake_option(Line line) {
  // A letter at the start means that the word says from when to count, a number is the delay
  // itself; setting both takes two commands. The cast is needed because isalpha is undefined for
  // negative characters.
  if (line.count() == 2 && std::isalpha((unsigned char)line.word(2)[0])) {
    const bool timer = match_abbrev(line.word(2), "timer");
    if (!timer && !match_abbrev(line.word(2), "create"))
      return report_messagef("!unknown option `%s'", line.word(2).c_str());
    s.awake_after_timer = timer;
  } else if (line.count() > 1) {
    s.awake_delay = line.real(2);
  }
  if (par.verbose)
    output_textf("awake time is %.1f seconds after %s\n", s.awake_delay, s.awake_after_timer ? "timer" : "create");
}

void hspace_option(Line line) {
  if (line.count() > 1) s.hspace = line.real(2);
  output_textf("hspace is %f\n", s.hspace);
}
void lineskip_option(Line line) {
  if (line.count() == 2)
    s.lineskip = line.real(2);
  else
    output_textf("lineskip is %f\n", s.lineskip);
}
// Three numbers are required but only the third is used: `txt voffset 0 0 5` lifts by 5.
void voffset_option(Line line) {
  s.lift = line.real(4);
  s.flags |= kTxtLifted;
}
void expire_option(Line line) {
  if (line.count() > 1) s.expire = line.real(2);
  if (par.verbose >= 2) output_textf("txt objects expire %s after creation\n", format_duration(s.expire).c_str());
}

/// The linking number of a two-component link and the writhe of its first component.
void linking_label(Line) {
  std::string text = "must have two components";
  if (link.component_count == 2 && xing_check_link()) {
    const std::optional<XingList> list = link_diagram();
    if (!list) return;
    // Entry 0 belongs to the first component with itself and entry 1 to the two components with
    // each other. The linking number is half the sum of signs between them, so two positive
    // crossings give 2 / 2 = 1.
    const std::vector<int> signs = linking_matrix(*list);
    text = text_printf("Lk = %d, Tw = ?, Wr = %d", signs[1] / 2, signs[0]);
  }
  txt_create(kTxtWindow, 0, text, "", {"c", "60", {0, 60, s.depth}});
}

void txt_list(Line) {
  for (const TxtObject& o : txt_objects)
    output_textf("%d/%s: >%s< (%f, %f, %f) %u %.0f %.2f >%s<\n", o.id, o.group.c_str(), o.text.c_str(), o.position.x,
                 o.position.y, o.position.z, o.flags, o.width, o.y_fraction, o.action.text().c_str());
}
void txt_list_buttons(Line) {
  for (const TxtObject& o : txt_objects)
    if (!o.action.empty()) output_textf("%s|%s\n", o.text.c_str(), o.action.text().c_str());
}

// Deletes only the first text that begins this way.
void txt_delete_by_prefix(const std::string& prefix) {
  const auto found = std::ranges::find_if(txt_objects, [&](auto& o) { return o.text.starts_with(prefix); });
  if (found != txt_objects.end()) txt_objects.erase(found);
}
// names_texts lets through one word, or `group` or `match` with a second one. A single word that
// abbreviates all, first or last is not taken as a label, so such a text needs `txt delete match`.
void delete_option(Line line) {
  const std::string &what = line.word(2), &which = line.word(3);
  if (line.count() == 3)
    match_abbrev(what, "match") ? txt_delete_by_prefix(which) : txt_delete_group(which);
  else if (match_abbrev(what, "all"))
    txt_objects.clear();
  else if (!match_abbrev(what, "first") && !match_abbrev(what, "last"))
    txt_delete_by_prefix(what);
  else if (!txt_objects.empty())
    txt_objects.erase(match_abbrev(what, "first") ? txt_objects.begin() : std::prev(txt_objects.end()));
}

// A stack: the style pushed last is popped first.
std::vector<TxtState> kept_styles;

void txt_state_push(Line) {
  kept_styles.push_back(s);
}
void txt_state_pop(Line) {
  if (kept_styles.empty()) return report_message("nothing to pop");
  // Only the TxtState part of the defaults was pushed and only that part is put back; the other
  // defaults stay as they are now.
  static_cast<TxtState&>(s) = kept_styles.back();
  kept_styles.pop_back();
}

bool same_text(std::string_view a, std::string_view b) {
  return string_to_lower(a) == string_to_lower(b);
}
void txt_click_by_label(Line line) {
  // A backslash with an underscore stands for a space, so a label of several words can be given as
  // one word.
  const std::string label = string_replace_all(line.word(2), "\\_", " ");
  const std::string& group = line.word(3);
  const bool any_group = line.count() == 2;
  if (!any_group && par.verbose >= 3) output_textf(">>%s<< is the group! \n", group.c_str());
  const TxtObject* object =
      find_object([&](const TxtObject& o) { return same_text(o.text, label) && (any_group || o.group == group); });
  if (!object) return report_messagef("!no button with label `%s' in group %s", label.c_str(), group.c_str());
  // This comes before the action, so that whatever the action selects in the group stays selected.
  if (!any_group) txt_unselect_group(group);
  txt_run_action(*object);
}
// Unlike `click`, this compares label and group exactly, leaves the selection alone and says
// nothing when there is no such button.
void txt_exec_by_label(Line line) {
  if (line.count() < 2) return report_message("!wrong number of arguments");
  const TxtObject* object =
      find_object([&](const TxtObject& o) { return o.text == line.word(2) && o.group == line.word(3); });
  if (object) txt_run_action(*object);
}

// This changes the texts that exist; the options `fill` and `select` change the default.
template <bool on>
void txt_enable_disable(Line line) {
  const unsigned flag = match_abbrev(line.word(2), "fill")     ? kTxtFill
                        : match_abbrev(line.word(2), "select") ? kTxtSelect
                                                               : 0u;
  if (!flag) return report_messagef("!unknown option `%s'", line.word(2).c_str());
  for (TxtObject& object : txt_objects) object.flags = on ? object.flags | flag : object.flags & ~flag;
}

void txt_set_font_number(Line line) {
  // Times 10 and 24, Helvetica 10, 12 and 18, 8 x 13 and 9 x 15, as `draw_text_font` numbers them.
  constexpr int kFonts[] = {4, 3, 10, 1, 2, 0, 5};
  if (line.count() < 2) return;
  // The number is an index into the table: `txt font 1` sets font 3, Times 24. The limits in the
  // message must follow the size of the table.
  const int number = line.integer(2);
  if (number < 0 || number >= std::ssize(kFonts)) return report_message("!invalid number, use from 0 to 6");
  s.font = kFonts[number];
}

// Any word other than "on" or an abbreviation of "toggle" switches the group off.
void txt_group_switch(const std::string& name, const std::string& how) {
  const bool all = match_abbrev(name, "all");
  for (TxtObject& object : txt_objects) {
    if (!all && object.group != name) continue;
    if (how == "on")
      object.flags &= ~kTxtOff;
    else if (match_abbrev(how, "toggle"))
      object.flags ^= kTxtOff;
    else
      object.flags |= kTxtOff;
  }
}
// Without an argument the group is printed, with one it becomes the default, and with two the
// texts of that group are switched.
void group_option(Line line) {
  if (line.count() == 1)
    output_textf("group %s\n", s.group.c_str());
  else if (line.count() == 2)
    s.group = line.word(2);
  else
    txt_group_switch(line.word(2), line.word(3));
}

void show_name(TxtObject& object, const std::string& name) {
  if (name.empty()) return report_message("!knot is not named");
  object.set_lasting_text(name);
}
// Works on the last text in the list. A text that is to show crossing information or a Dowker code
// first loses the other live kinds, so that only one of them is set.
void txt_set_last(Line line) {
  const std::string& what = line.word(2);
  // This is for the next text, so it must come before the test for an empty list.
  if (match_abbrev(what, "ypos")) return txt_set_next_y(line.real(3));
  const bool code = match_abbrev(what, "xinginfo") || match_abbrev(what, "dowker");
  // back() on an empty list is undefined, so nothing below may run without a text. Only the two
  // code options report it.
  if (txt_objects.empty()) {
    if (code) report_message("!no txt objects to set");
    return;
  }
  TxtObject& object = txt_objects.back();
  if (match_abbrev(what, "name"))
    show_name(object, link.name);
  else if (match_abbrev(what, "lastloaded"))
    show_name(object, last_loaded_name);
  else if (match_abbrev(what, "selected"))
    object.flags |= kTxtSelected;
  else if (match_abbrev(what, "VXbuild"))
    object.set_lasting_text(text_printf("Vortikal Version %.4f (build %d)", program.version, program.build));
  else if (code)
    object.flags = (object.flags & ~kTxtLive) | (match_abbrev(what, "xinginfo") ? kTxtXingInfo : kTxtDowker);
}

// Without an argument the setting stays. Whenever it is off afterwards, the labels already on the
// view are deleted as well.
void xing_labels_option(Line line) {
  if (match_abbrev(line.word(2), "toggle"))
    s.xing_labels = !s.xing_labels;
  else if (line.count() > 1)
    s.xing_labels = line.integer(2) != 0;
  if (!s.xing_labels) txt_delete_xing_labels();
}
void txt_phantom_width(Line line) {
  // The width is measured in the current default font, so `txt font` has to come first. With a
  // question mark it is printed and not stored.
  const int width = text_width(s.font, line.word(2));
  if (line.count() == 3 && line.word(3) == "?")
    output_textf("%f\n", double(width));
  else
    s.fixed_width = width;
}

// With other arguments than these, a line with such an option word is a label.

template <int fewest, int most = fewest>
bool has_arguments(Line line) {
  // The option word counts too, so has_arguments<4> asks for three words after it.
  return line.count() >= fewest && line.count() <= most;
}
bool names_group(Line line) {
  return line.count() == 3 && match_abbrev(line.word(2), "group");
}
// One word of any kind, or two of which the first abbreviates "group" or "match".
bool names_texts(Line line) {
  return line.count() == 2 || names_group(line) || (line.count() == 3 && match_abbrev(line.word(2), "match"));
}

/// Only the first four letters count.
bool match_beginning(std::string_view typed, std::string_view word) {
  // `colo` and `colourful` both mean `colour`, but `col` does not. Two options must therefore
  // differ within their first four letters.
  return typed.substr(0, 4) == word.substr(0, 4);
}
// Without `is_meant` the option takes any arguments. If `is_meant` refuses, the line may still be
// a label; if a number is missing, the line ends there.
struct TxtOption {
  CommandHandler run;
  bool (*is_meant)(Line line) = nullptr;
  std::string_view numbers = {};  ///< those that must follow
};
const OptionWord<TxtOption> kOptions[] = {
    {"init", {[](Line) { txt_reset(); }, has_arguments<1>}},
    {"bcomp", {attached_option<kTxtBegin>}},
    {"ecomp", {attached_option<kTxtEnd>}},
    {"bead", {attached_option<kTxtBead>}},
    {"colour", {colour_option}},
    {"bcolour", {colour_option}},
    {"fcolour", {colour_option}},
    {"scolour", {colour_option}},
    {"sfcolour", {colour_option}},
    {"recolour", {txt_recolour_all}},
    {"replace", {txt_replace_button, has_arguments<4>}},
    {"border", {switch_option<&TxtDefaults::border>}},
    {"fill", {switch_option<&TxtDefaults::fill>}},
    {"select", {switch_option<&TxtDefaults::select>}},
    {"subwindows", {[](Line line) { turn_switch(panel_in_view, line); }}},
    {"autohide", {switch_option<&TxtDefaults::autohide>}},
    {"hide", {hide_option}},
    {"awake", {awake_option}},
    {"hspace", {hspace_option}},
    {"voffset", {voffset_option, nullptr, "X Y Z"}},
    {"hack", {linking_label}},
    {"expire", {expire_option}},
    {"on", {[](Line) { s.shown = true; }}},
    {"off", {[](Line) { s.shown = false; }}},
    {"toggle", {[](Line) { s.shown = !s.shown; }}},
    {"right", {[](Line) { s.alignment = TxtAlignment::Right; }}},
    {"left", {[](Line) { s.alignment = TxtAlignment::Left; }}},
    {"centre", {[](Line) { s.alignment = TxtAlignment::Centre; }}},
    {"depth", {[](Line line) { s.depth = line.real(2); }, nullptr, "DEPTH"}},
    {"list", {txt_list}},
    {"buttons", {txt_list_buttons}},
    {"push", {txt_state_push}},
    {"pop", {txt_state_pop}},
    {"click", {txt_click_by_label, has_arguments<2, 3>}},
    {"delete", {delete_option, names_texts}},
    {"unselect", {[](Line line) { txt_unselect_group(line.word(3)); }, names_group}},
    {"enable", {txt_enable_disable<true>}},
    {"disable", {txt_enable_disable<false>}},
    {"font", {txt_set_font_number}},
    {"space", {[](Line line) { s.space = line.word(2)[0]; }, has_arguments<2>}},
    {"lineskip", {lineskip_option}},
    {"group", {group_option}},
    {"set", {txt_set_last}},
    {"clobber", {[](Line line) { s.clobber = line.integer(2) != 0; }}},
    {"silent", {[](Line line) { s.silent = line.integer(2) != 0; }}},
    {"xing", {xing_labels_option}},
    {"alpha", {[](Line line) { s.alpha = line.real(2); }, nullptr, "ALPHA"}},
    {"exec", {txt_exec_by_label}},
    {"phantom", {txt_phantom_width}}};

// Lines that begin with a place.

/// Where a letter stands for a number, it is read with the place.
TxtPlace place_argument(Line line) {
  // A word that is not a number counts as 0, and the word itself is passed along: c and 60 give
  // the words "c" and "60" and the point 0, 60 at the default depth.
  const auto number = [&](int n) { return line.numeric(n) ? line.real(n) : 0; };
  return {line.word(1), line.word(2), {number(1), number(2), s.depth}};
}

void label_file(Line line) {
  const auto text = read_whole_file(find_file_or_complain(line.word(4), FileUse::Text));
  if (!text) return;
  TxtPlace place = place_argument(line);
  std::vector<std::string> rows = string_split(*text, "\n", false);
  // A line break at the end of the file would otherwise make an empty label.
  if (rows.back().empty()) rows.pop_back();
  for (const std::string& row : rows) {
    txt_create(kTxtWindow, 0, row, "", place);
    // Only the first row stands at the height that was typed; the others get this word in its
    // place.
    place.y_word = "a";
  }
}

void window_label(Line line) {
  txt_create(kTxtWindow, 0, label_text(line.word(3)), line.word(4), place_argument(line));
}

void txt_command(Line line) {
  // Without graphics, or with the cursor hidden, the whole command is ignored without a message.
  if (!program.graphics || shell_options.hide_cursor) return;
  const TxtOption* option = find_option(kOptions, line.word(1), match_beginning);
  if (option && (!option->is_meant || option->is_meant(line))) {
    // An option that lacks its numbers is not tried as a label.
    if (numbers_follow(line, line.word(1), option->numbers)) option->run(line);
    return;
  }
  if (line.count() == 4 && line.word(3) == "file") {
    label_file(line);
  } else if (line.count() >= 4 && line.numeric(1, 3)) {
    // Three numbers and a text make a label in space. `txt 1 2 3 hello` puts hello at 1, 2, 3,
    // while `txt 1 2 hello` and `txt 1 2 3` are labels in the window, the latter with the text 3.
    txt_create(kTxtWorld, 0, label_text(line.word(4)), line.word(5), {"", "", line.vector(1)});
  } else if (line.count() >= 3) {
    window_label(line);
  } else {
    report_messagef("!unknown option `%s'", line.word(1).c_str());
  }
}

}  // namespace

// The defaults, the pushed styles, the switch for the panel and the texts are each lent with the
// link. The texts need functions of their own, because their actions have to be revived after the
// list is put back.
void register_txt_commands() {
  register_command("txt", txt_command, kHarmless);
  add_reset_hook(ResetStep::Collections, txt_reset);
  // A reset takes the panel out of the view only when the program runs as an exhibit.
  add_reset_hook(ResetStep::Editing, [] {
    if (shell_options.exhibit) panel_in_view = false;
  });
  off_in_shows(txt_defaults.shown);
  lend_with_link(txt_defaults);
  lend_with_link(kept_styles);
  lend_with_link(panel_in_view);
  lend_with_link([] { return txt_objects; },
                 [](const std::list<TxtObject>& texts) {
                   txt_objects = texts;
                   for (TxtObject& text : txt_objects) text.action.revive();
                 });
  // Texts whose action has outlived the link it came with are removed; the others stay.
  after_leaving_link.add(0, [] { std::erase_if(txt_objects, [](const TxtObject& o) { return o.action.outlived(); }); });
}

}  // namespace vortikal
