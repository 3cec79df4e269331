/*
 * Creates, places and stores the texts, and merges texts or settings that were changed in two
 * ways. txt_create fills an object from txt_defaults, measures it, finds its position with place_x
 * and place_y and appends it to txt_objects. What `previous` holds passes from one window text to
 * the next, so the order of creation decides where texts with relative places stand. Both merged
 * functions compare two states with an earlier one, and the one for lists pairs texts by serial.
 */
#include "panel/text/txt_objects.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <unordered_map>

#include "app/shell/shell_options.h"
#include "app/shell/windows.h"
#include "command/trust.h"
#include "core/link.h"
#include "core/output.h"
#include "core/time.h"
#include "panel/toolkit/panel_drawing.h"
#include "render/view/stereo.h"

namespace vortikal {

TxtDefaults txt_defaults;
// A list keeps its elements where they are when others come or go, so the pointer that txt_create
// returns lasts until that very text is removed.
std::list<TxtObject> txt_objects;

namespace {

int last_id = 0;

/// The text of the window before, for places beside it.
struct Previous {
  double x = 0, y = 0, x_fraction = 0, y_fraction = 0, width = 0;
  // Set by txt_set_next_y; the next place word with the letter a takes it instead of counting
  // lines, and uses it up.
  std::optional<double> next_y;
};
Previous previous;

// The word must not be empty, which both callers test first. "c-40" gives -40, and a letter alone
// gives 0.
double number_behind_letter(const std::string& word) {
  return std::strtod(word.c_str() + 1, nullptr);
}

void place_x(TxtObject& object, const std::string& word) {
  const char letter = word.empty() ? ' ' : char(word[0] | 0x20);
  double& x = object.position.x;
  if (letter == 'c') {
    object.x_fraction = 0.5;
    x = number_behind_letter(word);
  } else if (letter == 'r' || letter == 'l') {
    // For right-aligned texts x is the right end, so the new text's own width counts when it goes
    // to the right and the width of the one before when it goes to the left. With gap 12, a
    // left-aligned text right of one at 10 that is 50 wide gets x 72.
    const double gap = 2 * object.margin + txt_defaults.hspace;
    const bool right_aligned = object.alignment == TxtAlignment::Right;
    if (object.alignment == TxtAlignment::Centre)
      report_messagef("!option `%c' not available for centre aligned txt objects", letter);
    else if (letter == 'r')
      x = previous.x + (right_aligned ? object.width : previous.width) + gap;
    else
      x = previous.x - (right_aligned ? previous.width : object.width) - gap;
    if (object.alignment != TxtAlignment::Centre) object.x_fraction = previous.x_fraction;
  }
  // A negative x counts from the far edge: -20 is placed 20 before it. Texts centred by the letter
  // c keep the middle, where a negative number means left of it.
  if (object.is(kTxtWindow) && letter != 'c' && object.x_fraction == 0 && x < 0) object.x_fraction = 1;
  previous.x = x;
  previous.x_fraction = object.x_fraction;
  previous.width = object.width;
}

void place_y(TxtObject& object, const std::string& word) {
  const char letter = word.empty() ? ' ' : char(word[0] | 0x20);
  double& y = object.position.y;
  if (letter == 'a') {
    const double lines = word.size() > 1 ? number_behind_letter(word) : 1;
    // "a" goes one line up and "a2" two; with a lineskip of 14 and the last text at 30 they give
    // 44 below zero direction reversed, that is 16 and 2.
    y = previous.next_y ? *previous.next_y : previous.y - lines * txt_defaults.lineskip;
    previous.next_y.reset();
    object.y_fraction = previous.y_fraction;
  } else if (letter == 'k') {
    const auto by_height = [](const TxtObject& a, const TxtObject& b) { return a.position.y < b.position.y; };
    const auto [low, high] = std::ranges::minmax_element(txt_objects, by_height);
    // The empty list is tested first, because low and high then point to no text. A new text goes
    // 25 above the highest, or to 30 when there is none or all lie above 50.
    y = txt_objects.empty() || low->position.y > 50 ? 30 : high->position.y + 25;
  } else if (letter == 'c') {
    object.y_fraction = 0.5;
    y = number_behind_letter(word);
  }
  if (object.is(kTxtWindow) && object.y_fraction == 0 && y < 0) object.y_fraction = 1;
  previous.y = y;
  previous.y_fraction = object.y_fraction;
}

/// False after a message. Beads and components that don't exist yet are fine.
bool set_index(TxtObject& object, double index) {
  const bool bead = object.is(kTxtBead);
  if (!bead && !object.is(kTxtBegin | kTxtEnd)) return true;
  // Capacity itself is allowed as an index, and without a link 0 and 1 still are.
  const int capacity = bead ? std::max(link.bead_capacity, 1) : std::max(link.component_capacity, 1);
  // Written as a negated range so that a NaN is refused too.
  if (!(index >= 0 && index <= capacity))
    return report_failure(text_printf("!illegal value for %s number", bead ? "bead" : "component"));
  if (bead)
    object.point = KeptPoint(index);
  else
    object.component = int(index);
  return true;
}

}  // namespace

void TxtObject::set_text(std::string_view new_text) {
  text = new_text;
  // A fixed width holds whatever the text is, cut to whole pixels: 80.6 gives 80. Otherwise the
  // width follows the text and the font, which must be set before.
  width = fixed_width > 0 ? std::floor(fixed_width) : text_width(font, text);
}

void TxtObject::set_lasting_text(std::string_view new_text) {
  flags &= ~kTxtLive;
  set_text(new_text);
}

TxtObject* txt_create(TxtFlags kind, double index, std::string text, const std::string& action, const TxtPlace& place) {
  const TxtDefaults& s = txt_defaults;
  const double now = elapsed_seconds();
  TxtObject object;
  const auto flag = [](bool on, unsigned bit) { return on ? bit : 0u; };
  object.flags = s.flags | kind | flag(s.fill, kTxtFill) | flag(s.select, kTxtSelect) | flag(s.silent, kTxtSilent);
  // A refused index returns before an id is used up or `previous` changes.
  if (!set_index(object, index)) return nullptr;
  if (text == "TIMER") object.flags |= kTxtTimer;
  if (s.space) std::ranges::replace(text, s.space, ' ');

  if (!txt_objects.empty()) last_id = std::max(last_id, txt_objects.back().id);  // they may have been put back
  object.id = ++last_id;
  // Unlike the ids, serials don't start again in txt_reset, so merged can tell a new text from an
  // old one with the same id.
  static long texts_made = 0;
  object.serial = ++texts_made;
  object.group = s.group;
  // An action of a single character counts as none.
  object.action = StoredLine(action.size() > 1 ? action : "");
  object.lift = s.lift;
  object.colour = s.colour, object.fill_colour = s.fill_colour;
  object.selected_colour = s.selected_colour, object.selected_fill_colour = s.selected_fill_colour;
  object.font = s.font;
  object.alignment = s.alignment;
  object.fixed_width = s.fixed_width;
  // Font, fixed width, alignment and margin must be in place before the text is measured and
  // positioned, since set_text and place_x read them.
  object.margin = text_width(s.font, "M") / 2.0;
  object.set_text(text);
  object.position = place.position;
  const Previous before = previous;
  place_x(object, place.x_word);
  place_y(object, place.y_word);
  // Only window texts serve as a neighbour for the next one. After any other kind the old values
  // return, including a next_y that place_y has just used up.
  if (!object.is(kTxtWindow)) previous = before;

  object.started = now;
  object.expiry = now + s.expire;
  // With awake_after_timer the delay counts from the start of the timer: if that reads 4 seconds
  // and the delay is 10, the text appears in 6.
  object.awake = now - (s.awake_after_timer ? user_timer.seconds() : 0) + s.awake_delay;
  object.hide_delay = s.hide_delay;
  if (s.clobber) {
    // Compared after placing, so it is the final position that counts. The first match is removed
    // and the new text goes to the end of the list under its own id.
    const auto same = std::ranges::find_if(txt_objects, [&](const TxtObject& other) {
      return other.flags == object.flags && vec_is_zero(other.position - object.position) &&
             other.point.bead() == object.point.bead() && other.point.fraction() == object.point.fraction() &&
             other.component.number() == object.component.number();
    });
    if (same != txt_objects.end()) txt_objects.erase(same);
  }
  txt_objects.push_back(std::move(object));
  return &txt_objects.back();
}

Colour txt_colour(const Colour& colour) {
  if (!anaglyph_mode()) return colour;
  // The mean of the three, so (1, 0.5, 0) becomes 0.5 grey; alpha stays.
  const double grey = (colour.red + colour.green + colour.blue) / 3;
  return {grey, grey, grey, colour.alpha};
}

void txt_delete_group(std::string_view group) {
  txt_objects.remove_if([group](const TxtObject& object) { return object.group == group; });
}
void txt_unselect_group(std::string_view group) {
  for (TxtObject& object : txt_objects)
    if (object.group == group) object.flags &= ~kTxtSelected;
}
void txt_set_next_y(double y) {
  previous.next_y = y;
  // 1 for a negative y, which then counts from the top edge; place_y copies it along with next_y.
  previous.y_fraction = y < 0;
}

TxtDefaults merged(const TxtDefaults& now, const TxtDefaults& before, const TxtDefaults& other) {
  // Starts from other and puts over it what now has changed since before, so now wins where both
  // changed. A lineskip of 14 that became 20 in now is 20 in the result, beside a font changed in
  // other. A member missing from the list below would lose its change in now.
  TxtDefaults result = other;
  const auto keep_changed = [&](auto... members) {
    ((now.*members != before.*members ? void(result.*members = now.*members) : void()), ...);
  };
  using T = TxtDefaults;
  keep_changed(&T::colour, &T::fill_colour, &T::selected_colour, &T::selected_fill_colour, &T::border_colour, &T::alpha,
               &T::fill, &T::select, &T::silent, &T::border, &T::clobber, &T::shown, &T::xing_labels, &T::autohide,
               &T::flags, &T::group, &T::alignment, &T::font, &T::lineskip, &T::fixed_width, &T::lift, &T::depth,
               &T::hspace, &T::space, &T::expire, &T::hide_delay, &T::awake_delay, &T::awake_after_timer);
  return result;
}
std::list<TxtObject> merged(const std::list<TxtObject>& now, const std::list<TxtObject>& before,
                            const std::list<TxtObject>& other) {
  const auto by_serial = [](const std::list<TxtObject>& texts) {
    std::unordered_map<long, const TxtObject*> found;  // null for others
    for (const TxtObject& text : texts) found[text.serial] = &text;
    return found;
  };
  auto olds = by_serial(before), presents = by_serial(now), others = by_serial(other);
  std::list<TxtObject> result;
  for (const TxtObject& text : other) {
    const TxtObject *const old = olds[text.serial], *const present = presents[text.serial];
    // A text known before stays only if now still has it. If other left it unchanged, the version
    // in now is taken; if other changed it, that version wins, unlike with the settings.
    if (!old || present) result.push_back(old && text == *old ? *present : text);
  }
  // Adds the texts made only in now. One that was there before and is gone from other was deleted
  // there and stays away.
  for (const TxtObject& text : now)
    if (!olds[text.serial] && !others[text.serial]) result.push_back(text);
  return result;
}

void txt_reset() {
  txt_objects.clear();
  txt_defaults = {};
  // The default fills are set directly, so they are turned grey here when the view is an anaglyph.
  for (Colour* fill : {&txt_defaults.fill_colour, &txt_defaults.selected_fill_colour}) *fill = txt_colour(*fill);
  if (shell_options.exhibit) panel_in_view = false;
  last_id = 0;
  previous = {};
}

}  // namespace vortikal
