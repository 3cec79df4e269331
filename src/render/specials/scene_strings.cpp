#include "render/specials/scene_strings.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <string>
#include <utility>

#include <GL/freeglut.h>

#include "app/shell/display.h"
#include "app/shell/modes.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/lending.h"
#include "command/reset.h"
#include "command/trust.h"
#include "core/output.h"
#include "core/program.h"
#include "render/camera/camera.h"
#include "render/camera/trackball.h"
#include "render/draw/draw_knot.h"
#include "render/specials/special_options.h"

namespace vortikal {

namespace {

struct SceneString {
  std::string text = {};
  StoredLine command = {};  ///< runs at a click on the box around the text; without one there is no box
  bool shown = false;
  int group = 0, font = 0;
  Vector3 position = {};       ///< of group 0, in coordinates of the look-at
  std::string x = {}, y = {};  ///< of group 1
  bool operator==(const SceneString&) const = default;
};
using SceneStrings = std::array<SceneString, 20>;
SceneStrings strings;
char blank = '\0';  ///< stands for a blank in texts of `nstring`

/// Each is lent by itself. One of the link's that the user has only hidden or deleted makes way for his own.
SceneStrings merged(const SceneStrings& now, const SceneStrings& before, const SceneStrings& other) {
  SceneStrings result = other;
  for (std::size_t i = 0; i < result.size(); ++i) {
    const bool rewritten = now[i].text != before[i].text && !now[i].text.empty();
    if (now[i] != before[i] && (before[i] == other[i] || rewritten)) result[i] = now[i];
  }
  return result;
}

SceneString* under_mouse = nullptr;
SceneString* pressed = nullptr;

struct Box {
  int left, bottom, right, top;
  bool holds(int x, int y) const { return left < x && x < right && bottom < y && y < top; }
};
constexpr int kMargin = 10, kHeight = 20;  // pixels around and above the lower edge of the text

int width_of(const SceneString& s) {
  return s.font ? text_width(s.font, s.text) : text_width_current(s.text);
}
Vector3 text_place(const SceneString& s) {
  const StringPosition x = parse_string_position(s.x, windows[kViewWindow].mouse_width);
  const int behind = x.anchor == 'c' ? width_of(s) / 2 : x.anchor == 'r' ? width_of(s) : 0;
  // GL draws nothing of a text that begins outside, so a long one begins at the edge.
  return {double(behind ? std::max(x.at - behind, 0) : x.at),
          double(parse_string_position(s.y, windows[kViewWindow].height).at), 0.5};
}
Box box_of(const SceneString& s) {
  const Vector3 at = text_place(s);
  const int x = int(at.x), y = int(at.y);
  return {x - kMargin, y - kMargin, x + width_of(s) + kMargin, y + kHeight};
}

void draw_box(const SceneString& s) {
  if (&s != under_mouse)
    glColor3d(0.1, 0.7, 0.3);
  else if (&s == pressed)
    glColor3d(0.1, 0.3, 0.7);
  else
    glColor3d(0.7, 0.1, 0.3);
  const Box box = box_of(s);
  constexpr double kBehindText = 0.6;
  const auto corner = [&](int x, int y) { return view_unproject_base({double(x), double(y), kBehindText}); };
  const Vector3 corners[] = {corner(box.left, box.bottom), corner(box.right, box.bottom), corner(box.right, box.top),
                             corner(box.left, box.top)};
  glBegin(GL_POLYGON);
  for (const Vector3& c : corners) glVertex3d(c.x, c.y, c.z);
  glEnd();
}

// The mouse.

/// Takes a place as GLUT gives it. Of several boxes the last one is on top.
SceneString* scene_string_at(int x, int y) {
  if (mode_has_own_picture() && interaction_mode() != kQuadrants) return nullptr;  // which shows no strings
  x = within_half(x);
  for (auto s = strings.rbegin(); s != strings.rend(); ++s)
    if (s->shown && !s->command.empty() && box_of(*s).holds(x, windows[kViewWindow].height - y)) return &*s;
  return nullptr;
}

void follow_mouse(int x, int y) {
  SceneString* const now = scene_string_at(x, y);
  if (now != std::exchange(under_mouse, now)) redisplay_view();
}

bool press_or_release(const MouseEvent& event) {
  if (event.button != GLUT_LEFT_BUTTON) return false;
  follow_mouse(event.x, event.y);
  if (event.state == GLUT_DOWN) {
    pressed = under_mouse;
    return pressed;
  }
  SceneString* const released = std::exchange(pressed, nullptr);
  if (!released) return false;
  if (released == under_mouse) {
    const StoredLine command = released->command;  // it may clear the strings
    command.run_at_click();
  }
  return true;
}

// The commands.

void clear_scene_strings() {
  strings = {};
  under_mouse = pressed = nullptr;
}

SceneString* string_number(int index) {
  if (index >= 0 && index < int(strings.size())) return &strings[index];
  report_message("!Parameter out of bounds.");
  return nullptr;
}

/// A text that is too long leaves the old one.
void set_text(SceneString& s, const std::string& text) {
  if (text.size() > 198) return report_message("!text is too long");
  s.text = text;
}

/// string N; string N TEXT; string N X Y Z [FONT [TEXT]]
void string_command(const CommandWords& line) {
  if (line.count() == 0) return clear_scene_strings();
  SceneString* const s = string_number(line.integer(1));
  if (!s) return;
  if (line.count() == 1) {
    s->shown = !s->shown;
    return;
  }
  const int font = line.count() >= 5 ? line.integer(5) : s->font;
  if (line.count() >= 4) {
    s->position = line.vector(2);
    s->shown = true;
    s->group = 0;
    s->command = {};
  }
  s->font = font;
  set_text(*s, line.count() == 2 ? line.word(2) : line.word(6));
}

/// nstring X Y TEXT N [COMMAND]
void nstring_command(const CommandWords& line) {
  if (line.count() == 0) return clear_scene_strings();
  if (line.count() == 2 && line.word(1) == "blank") {
    blank = line.word(2).empty() ? '\0' : line.word(2)[0];
    return;
  }
  if (line.count() < 3) return;
  SceneString* const s = string_number(line.integer(4));
  if (!s) return;
  std::string text = line.word(3);
  if (blank) std::replace(text.begin(), text.end(), blank, ' ');
  *s = {.text = s->text,
        .command = line.count() >= 5 ? StoredLine(line.word(5)) : StoredLine(),
        .shown = true,
        .group = 1,
        .x = line.word(1),
        .y = line.word(2)};
  set_text(*s, text);
}

}  // namespace

StringPosition parse_string_position(std::string_view word, int size) {
  StringPosition position;
  int base = 0, sign = 1;
  const int middle = size / 2;
  for (std::size_t i = 0; i < word.size(); ++i) {
    switch (word[i]) {
      case 'm':
        base = middle, sign = 1;
        break;
      case '+':
        sign = 1;
        if (base != middle) base = 0;
        break;
      case '-':
        sign = -1;
        if (base != middle) base = size;
        break;
      case 'l':
      case 'c':
      case 'r':
        position.anchor = word[i];
        break;
      case 'f':
        break;
      default: {
        int number = 0;
        std::from_chars(word.data() + i, word.data() + word.size(), number);
        position.at = base + sign * std::clamp(number, 0, 100'000);
        return position;
      }
    }
  }
  position.at = base;
  return position;
}

void draw_scene_strings(int group) {
  if (!program.graphics) return;
  glPushAttrib(GL_ENABLE_BIT | GL_CURRENT_BIT);
  glDisable(GL_LIGHTING);
  glDisable(GL_DEPTH_TEST);  // or the link would hide a text
  for (const SceneString& s : strings) {
    if (!s.shown || s.group != group) continue;
    if (!s.command.empty()) draw_box(s);
    // A button has a ground of its own.
    s.command.empty() ? gl_text_colour(special_colours.colt) : gl_colour_packed(special_colours.colt);
    const Vector3 at = group ? view_unproject_base(text_place(s)) : s.position;
    s.font ? draw_text_font(s.font, s.text, at) : draw_text(s.text, at);
  }
  glPopAttrib();
}

void register_scene_strings() {
  register_command("string", string_command);
  register_command("nstring", nstring_command);
  on_draw(DrawStep::Texts, [] { draw_scene_strings(0), draw_scene_strings(1); });
  on_mouse(InputStep::TextButtons, press_or_release);
  on_motion(InputStep::TextButtons, [](int x, int y) {
    if (pressed) follow_mouse(x, y);
    return pressed != nullptr;
  });
  on_passive_motion(follow_mouse);
  lend_with_link([] { return strings; },
                 [](const auto& other) {
                   clear_scene_strings();
                   strings = other;
                   for (SceneString& string : strings) string.command.revive();
                 });
  add_reset_hook(ResetStep::Readouts, [] { blank = '\0'; });
  add_reset_hook(ResetStep::Collections, clear_scene_strings);
  for (SceneString& string : strings) off_in_shows(string.shown);
}

}  // namespace vortikal
