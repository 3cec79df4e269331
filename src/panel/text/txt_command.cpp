#include "panel/text/txt_command.h"

#include <algorithm>
#include <cctype>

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

TxtDefaults& s = txt_defaults;

// Options. Each gives false when it isn't meant after all, and the line is read as a label.

template <class Function>
void for_all(Function function) {
  for (TxtObject& object : txt_objects) function(object);
}
template <class Matches>
TxtObject* find_object(Matches matches) {
  const auto found = std::find_if(txt_objects.begin(), txt_objects.end(), matches);
  return found == txt_objects.end() ? nullptr : &*found;
}

bool init_option(const CommandWords& line) {
  if (line.count() != 1) return false;
  txt_reset();
  return true;
}

template <TxtFlags kind>
bool attached_option(const CommandWords& line) {
  txt_create(kind, line.real(2), line.word(3), line.word(4), {});
  return true;
}

bool colour_option(const CommandWords& line) {
  const int count = line.count();
  if (count < 2 || count > 5) {
    report_message("!wrong number of arguments");
    return true;
  }
  Colour colour;
  if (count < 4) {
    const auto spec = parse_colour_spec(line.word(2));
    if (!spec) return true;
    colour = spec->colour;
  } else {
    colour = {line.real(2), line.real(3), line.real(4)};
  }
  colour.alpha = count == 3 ? line.real(3) : count == 5 ? line.real(5) : s.alpha;
  const std::string& option = line.word(1);
  (option[0] == 'b'   ? s.border_colour
   : option[0] == 'c' ? s.colour.emplace()
   : option[0] == 'f' ? s.fill_colour
   : option[1] == 'f' ? s.selected_fill_colour
                      : s.selected_colour) = txt_colour(colour);
  return true;
}
bool txt_recolour_all(const CommandWords& line) {
  const auto spec = parse_colour_spec(line.word(2));
  if (!spec) return true;
  for_all([&](TxtObject& object) {
    object.colour = txt_colour({spec->colour.red, spec->colour.green, spec->colour.blue, 1});
  });
  return true;
}

bool txt_replace_button(const CommandWords& line) {
  if (line.count() != 4) return false;
  const std::string &old = line.word(2), &text = line.word(3), &action = line.word(4);
  if (par.verbose >= 2)
    output_textf("replacing `%s' button with `%s' with action `%s'\n", old.c_str(), text.c_str(), action.c_str());
  TxtObject* object = find_object([&](const TxtObject& o) { return o.text == old; });
  if (!object) {
    output_textf("no button found with label `%s'\n", old.c_str());
    return true;
  }
  object->set_lasting_text(text);
  object->action = StoredLine(action);
  return true;
}

bool turn_switch(bool& flag, const CommandWords& line) {
  const std::string word = line.count() == 2 ? line.word(2) : "";
  if (word == "on")
    flag = true;
  else if (word == "off")
    flag = false;
  else if (match_abbrev(word, "toggle"))
    flag = !flag;
  txt_wake();
  return true;
}
template <auto flag>
bool switch_option(const CommandWords& line) {
  return turn_switch(s.*flag, line);
}
bool subwindows_option(const CommandWords& line) {
  return turn_switch(panel_in_view, line);
}

void txt_random_hide_delays(const CommandWords& line) {
  const double low = line.count() >= 2 ? line.real(2) : 5.2, high = line.count() >= 3 ? line.real(3) : low;
  for_all([&](TxtObject& object) { object.hide_delay = random_real_range(low, high); });
}
bool hide_option(const CommandWords& line) {
  if (line.word(1) == "hideall")
    txt_random_hide_delays(line);
  else if (line.count() > 1)
    s.hide_delay = line.real(2);
  txt_wake();
  return true;
}
bool awake_option(const CommandWords& line) {
  if (line.count() == 2 && std::isalpha((unsigned char)line.word(2)[0])) {
    const bool timer = match_abbrev(line.word(2), "timer");
    if (!timer && !match_abbrev(line.word(2), "create")) {
      report_messagef("!unknown option `%s'", line.word(2).c_str());
      return true;
    }
    s.awake_after_timer = timer;
  } else if (line.count() > 1) {
    s.awake_delay = line.real(2);
  }
  if (par.verbose)
    output_textf("awake time is %.1f seconds after %s\n", s.awake_delay, s.awake_after_timer ? "timer" : "create");
  return true;
}

bool hspace_option(const CommandWords& line) {
  if (line.count() > 1) s.hspace = line.real(2);
  output_textf("hspace is %f\n", s.hspace);
  return true;
}
bool lineskip_option(const CommandWords& line) {
  if (line.count() == 2)
    s.lineskip = line.real(2);
  else
    output_textf("lineskip is %f\n", s.lineskip);
  return true;
}
bool voffset_option(const CommandWords& line) {
  s.lift = line.real(4);
  s.flags |= kTxtLifted;
  return true;
}
bool expire_option(const CommandWords& line) {
  if (line.count() > 1) s.expire = line.real(2);
  if (par.verbose >= 2) output_textf("txt objects expire %s after creation\n", format_duration(s.expire).c_str());
  return true;
}

/// The linking number of a two-component link and the writhe of its first component.
bool linking_label(const CommandWords&) {
  std::string text = "must have two components";
  if (link.component_count == 2 && xing_check_link()) {
    const std::optional<XingList> list = link_diagram();
    if (!list) return true;
    const std::vector<int> signs = linking_matrix(*list);
    text = text_printf("Lk = %d, Tw = ?, Wr = %d", signs[1] / 2, signs[0]);
  }
  txt_create(kTxtWindow, 0, text, "", {"c", "60", {0, 60, s.depth}});
  return true;
}

template <bool shown>
bool show_option(const CommandWords& line) {
  if (line.word(1) != (shown ? "on" : "off")) return false;
  s.shown = shown;
  return true;
}
bool toggle_option(const CommandWords&) {
  s.shown = !s.shown;
  return true;
}
template <TxtAlignment alignment>
bool align_option(const CommandWords&) {
  s.alignment = alignment;
  return true;
}
bool depth_option(const CommandWords& line) {
  s.depth = line.real(2);
  return true;
}

bool txt_list(const CommandWords&) {
  for_all([](const TxtObject& o) {
    output_textf("%d/%s: >%s< (%f, %f, %f) %u %.0f %.2f >%s<\n", o.id, o.group.c_str(), o.text.c_str(), o.position.x,
                 o.position.y, o.position.z, o.flags, o.width, o.y_fraction, o.action.text().c_str());
  });
  return true;
}
bool txt_list_buttons(const CommandWords&) {
  for_all([](const TxtObject& o) {
    if (!o.action.empty()) output_textf("%s|%s\n", o.text.c_str(), o.action.text().c_str());
  });
  return true;
}

bool push_option(const CommandWords&) {
  txt_state_push();
  return true;
}
bool pop_option(const CommandWords&) {
  txt_state_pop();
  return true;
}

void txt_delete_by_prefix(const std::string& prefix) {
  const auto found =
      std::find_if(txt_objects.begin(), txt_objects.end(), [&](auto& o) { return o.text.starts_with(prefix); });
  if (found != txt_objects.end()) txt_objects.erase(found);
}
bool delete_option(const CommandWords& line) {
  const std::string &what = line.word(2), &which = line.word(3);
  if (line.count() == 2) {
    if (match_abbrev(what, "all"))
      txt_objects.clear();
    else if (!match_abbrev(what, "first") && !match_abbrev(what, "last"))
      txt_delete_by_prefix(what);
    else if (!txt_objects.empty())
      txt_objects.erase(match_abbrev(what, "first") ? txt_objects.begin() : std::prev(txt_objects.end()));
  } else if (line.count() == 3 && match_abbrev(what, "match")) {
    txt_delete_by_prefix(which);
  } else if (line.count() == 3 && match_abbrev(what, "group")) {
    txt_delete_group(which);
  } else {
    return false;
  }
  return true;
}
bool unselect_option(const CommandWords& line) {
  if (line.count() != 3 || !match_abbrev(line.word(2), "group")) return false;
  txt_unselect_group(line.word(3));
  return true;
}

bool same_text(std::string_view a, std::string_view b) {
  return string_to_lower(a) == string_to_lower(b);
}
bool txt_click_by_label(const CommandWords& line) {
  if (line.count() != 2 && line.count() != 3) return false;
  const std::string label = string_replace_all(line.word(2), "\\_", " ");
  const std::string& group = line.word(3);
  const bool any_group = line.count() == 2;
  if (!any_group && par.verbose >= 3) output_textf(">>%s<< is the group! \n", group.c_str());
  const TxtObject* object =
      find_object([&](const TxtObject& o) { return same_text(o.text, label) && (any_group || o.group == group); });
  if (!object) {
    report_messagef("!no button with label `%s' in group %s", label.c_str(), group.c_str());
    return true;
  }
  if (!any_group) txt_unselect_group(group);
  txt_run_action(*object);
  return true;
}
bool txt_exec_by_label(const CommandWords& line) {
  if (line.count() < 2) {
    report_message("!wrong number of arguments");
    return true;
  }
  const TxtObject* object =
      find_object([&](const TxtObject& o) { return o.text == line.word(2) && o.group == line.word(3); });
  if (object) txt_run_action(*object);
  return true;
}

template <bool on>
bool txt_enable_disable(const CommandWords& line) {
  const unsigned flag = match_abbrev(line.word(2), "fill")     ? kTxtFill
                        : match_abbrev(line.word(2), "select") ? kTxtSelect
                                                               : 0u;
  if (!flag) {
    report_messagef("!unknown option `%s'", line.word(2).c_str());
    return true;
  }
  for_all([&](TxtObject& object) { object.flags = on ? object.flags | flag : object.flags & ~flag; });
  return true;
}

bool txt_set_font_number(const CommandWords& line) {
  // Times 10 and 24, Helvetica 10, 12 and 18, 8 x 13 and 9 x 15, as `draw_text_font` numbers them.
  constexpr int kFonts[] = {4, 3, 10, 1, 2, 0, 5};
  if (line.count() < 2) return true;
  const int number = line.integer(2);
  if (number < 0 || number >= std::ssize(kFonts)) {
    report_message("!invalid number, use from 0 to 6");
    return true;
  }
  s.font = kFonts[number];
  return true;
}
bool space_option(const CommandWords& line) {
  if (line.count() != 2) return false;
  s.space = line.word(2)[0];
  return true;
}

void txt_group_switch(const std::string& name, const std::string& how) {
  const bool all = match_abbrev(name, "all");
  for_all([&](TxtObject& object) {
    if (!all && object.group != name) return;
    if (how == "on")
      object.flags &= ~kTxtOff;
    else if (match_abbrev(how, "toggle"))
      object.flags ^= kTxtOff;
    else
      object.flags |= kTxtOff;
  });
}
bool group_option(const CommandWords& line) {
  if (line.count() == 1)
    output_textf("group %s\n", s.group.c_str());
  else if (line.count() == 2)
    s.group = line.word(2);
  else
    txt_group_switch(line.word(2), line.word(3));
  return true;
}

void show_name(TxtObject& object, const std::string& name) {
  if (name.empty()) return report_message("!knot is not named");
  object.set_lasting_text(name);
}
bool txt_set_last(const CommandWords& line) {
  const std::string& what = line.word(2);
  if (match_abbrev(what, "ypos")) {
    txt_set_next_y(line.real(3));
    return true;
  }
  const bool code = match_abbrev(what, "xinginfo") || match_abbrev(what, "dowker");
  if (txt_objects.empty()) {
    if (code) report_message("!no txt objects to set");
    return true;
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
  return true;
}

template <auto flag>
bool number_switch(const CommandWords& line) {
  s.*flag = line.integer(2) != 0;
  return true;
}
bool xing_labels_option(const CommandWords& line) {
  if (match_abbrev(line.word(2), "toggle"))
    s.xing_labels = !s.xing_labels;
  else if (line.count() > 1)
    s.xing_labels = line.integer(2) != 0;
  if (!s.xing_labels) txt_delete_xing_labels();
  return true;
}
bool alpha_option(const CommandWords& line) {
  s.alpha = line.real(2);
  return true;
}
bool txt_phantom_width(const CommandWords& line) {
  const int width = text_width(s.font, line.word(2));
  if (line.count() == 3 && line.word(3) == "?")
    output_textf("%f\n", double(width));
  else
    s.fixed_width = width;
  return true;
}

/// Only the first four letters count.
bool match_beginning(std::string_view typed, std::string_view word) {
  return typed.substr(0, 4) == word.substr(0, 4);
}
using TxtOption = bool (*)(const CommandWords& line);
const OptionWord<TxtOption> kOptions[] = {{"init", init_option},
                                          {"bcomp", attached_option<kTxtBegin>},
                                          {"ecomp", attached_option<kTxtEnd>},
                                          {"bead", attached_option<kTxtBead>},
                                          {"colour", colour_option},
                                          {"bcolour", colour_option},
                                          {"fcolour", colour_option},
                                          {"scolour", colour_option},
                                          {"sfcolour", colour_option},
                                          {"recolour", txt_recolour_all},
                                          {"replace", txt_replace_button},
                                          {"border", switch_option<&TxtDefaults::border>},
                                          {"fill", switch_option<&TxtDefaults::fill>},
                                          {"select", switch_option<&TxtDefaults::select>},
                                          {"subwindows", subwindows_option},
                                          {"autohide", switch_option<&TxtDefaults::autohide>},
                                          {"hide", hide_option},
                                          {"awake", awake_option},
                                          {"hspace", hspace_option},
                                          {"voffset", voffset_option},
                                          {"hack", linking_label},
                                          {"expire", expire_option},
                                          {"on", show_option<true>},
                                          {"off", show_option<false>},
                                          {"toggle", toggle_option},
                                          {"right", align_option<TxtAlignment::Right>},
                                          {"left", align_option<TxtAlignment::Left>},
                                          {"centre", align_option<TxtAlignment::Centre>},
                                          {"depth", depth_option},
                                          {"list", txt_list},
                                          {"buttons", txt_list_buttons},
                                          {"push", push_option},
                                          {"pop", pop_option},
                                          {"click", txt_click_by_label},
                                          {"delete", delete_option},
                                          {"unselect", unselect_option},
                                          {"enable", txt_enable_disable<true>},
                                          {"disable", txt_enable_disable<false>},
                                          {"font", txt_set_font_number},
                                          {"space", space_option},
                                          {"lineskip", lineskip_option},
                                          {"group", group_option},
                                          {"set", txt_set_last},
                                          {"clobber", number_switch<&TxtDefaults::clobber>},
                                          {"silent", number_switch<&TxtDefaults::silent>},
                                          {"xing", xing_labels_option},
                                          {"alpha", alpha_option},
                                          {"exec", txt_exec_by_label},
                                          {"phantom", txt_phantom_width}};

// Lines that begin with a place.

/// Where a letter stands for a number, it is read with the place.
TxtPlace place_argument(const CommandWords& line) {
  const auto number = [&](int n) { return line.numeric(n) ? line.real(n) : 0; };
  return {line.word(1), line.word(2), {number(1), number(2), s.depth}};
}

void label_file(const CommandWords& line) {
  const std::string path = find_file_or_complain(line.word(4), FileUse::Text);
  const auto text = path.empty() ? std::nullopt : read_whole_file(path);
  if (!text) return;
  TxtPlace place = place_argument(line);
  std::vector<std::string> rows = string_split(*text, "\n", false);
  if (rows.back().empty()) rows.pop_back();
  for (const std::string& row : rows) {
    txt_create(kTxtWindow, 0, row, "", place);
    place.y_word = "a";
  }
}

void window_label(const CommandWords& line) {
  std::string text = line.word(3);
  if (text.size() >= 3 && text.front() == '\'' && text.back() == '\'') std::erase(text, '\'');
  txt_create(kTxtWindow, 0, text, line.word(4), place_argument(line));
}

void txt_command(const CommandWords& line) {
  if (!program.graphics || shell_options.hide_cursor) return;
  const auto* option = find_option(kOptions, line.word(1), match_beginning);
  if (option && (*option)(line)) return;
  if (line.count() == 4 && line.word(3) == "file") {
    label_file(line);
  } else if (line.count() >= 4 && line.numeric(1, 3)) {
    txt_create(kTxtWorld, 0, line.word(4), line.word(5), {"", "", line.vector(1)});
  } else if (line.count() >= 3) {
    window_label(line);
  } else {
    report_messagef("!unknown option `%s'", line.word(1).c_str());
  }
}

}  // namespace

void register_txt_commands() {
  register_command("txt", txt_command, kHarmless);
  add_reset_hook(ResetStep::Editing, txt_reset);
  lend_to_files(txt_defaults);
  lend_to_files(txt_objects);
  after_leaving_link.add(0, [] { std::erase_if(txt_objects, [](const TxtObject& o) { return o.action.outlived(); }); });
}

}  // namespace vortikal
