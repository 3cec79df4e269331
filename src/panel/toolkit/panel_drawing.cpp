/*
 * Draws the sliders, buttons and radio groups of a panel with plain OpenGL, in panel units with y
 * upwards. draw_panel_page sets up projection, paper and turn for the panel's window and then
 * calls draw_panel_objects, which can also be called alone. That one first works out the size of a
 * pixel and the font, which the helpers read from variables of the namespace, and then picks a
 * helper by the kind of the object. The grab tells which object is held or typed into and so looks
 * different.
 */
#include "panel/toolkit/panel_drawing.h"

#include <algorithm>
#include <cmath>

#include <GL/freeglut.h>

#include "app/shell/text_switch.h"
#include "app/shell/windows.h"
#include "core/numbers.h"
#include "core/output.h"
#include "panel/toolkit/panel_letters.h"
#include "panel/toolkit/panel_window.h"

namespace vortikal {

Slot<void(unsigned)> draw_panel_portals;
bool panel_in_view = false;

namespace {

// Room for the number between the track and the label, in panel units.
constexpr double kValueWidth = 20;

bool dimmed = false;
void* font = GLUT_BITMAP_HELVETICA_12;

void set_colour(PackedColour colour) {
  // Halves red, green and blue at once. The shift pushes the lowest bit of each byte into the byte
  // below, and the mask removes it: 0xff804020 becomes 0xff402010. Alpha becomes full, whatever it
  // was.
  if (dimmed) colour = (colour >> 1 & 0x7f7f7f) | 0xff000000;
  // Red is the lowest byte and alpha the highest, so 0xff0000ff is a full red.
  glColor4ub(colour & 255, colour >> 8 & 255, colour >> 16 & 255, colour >> 24);
}

// Set by draw_panel_objects before it draws; texts, outlines and the typing cursor measure with
// it.
double pixel = 0.4;  // panel units
/// Where there are fewer pixels for a unit than the smallest font needs, letters shrink with the page.
constexpr double kLargestPixel = 160.0 / 355;
constexpr double kSmallLetter = 0.25;  // a pixel of the 18 pixel font, in panel units
constexpr double kCapital = 14;        // pixels of that font

const unsigned char* bytes(const std::string& text) {
  return reinterpret_cast<const unsigned char*>(text.c_str());
}
/// Bitmaps can be neither shrunk nor turned.
bool painted_letters() {
  // At 2 pixels for a unit a pixel is 0.5 units, more than 160 / 355 = 0.45, so letters are
  // painted. At 3 it is 0.33, and a bitmap font serves while the page is upright.
  return pixel > kLargestPixel || panel_angle() != 0;
}
double width_of(const std::string& text) {
  // This choice must be the same as in draw_row_text, or centred texts and the cursor would be out
  // of place.
  if (painted_letters()) return glutBitmapLength(GLUT_BITMAP_HELVETICA_18, bytes(text)) * kSmallLetter;
  return glutBitmapLength(font, bytes(text)) * pixel;
}
/// A text whose letters stand in the middle of a row.
void draw_row_text(const std::string& text, double x, double y, double height) {
  if (bitmap_text_off()) return;
  // Capitals are 14 * 0.25 = 3.5 units high, so in a row of 10 they begin 3.25 above its bottom.
  if (painted_letters()) return draw_small_letters(text, x, y + (height - kCapital * kSmallLetter) / 2, kSmallLetter);
  const double letter_height = 0.72 * glutBitmapHeight(font) * 0.8 * pixel;
  // The raster position takes the current colour with it, so the colour must be set before this.
  glRasterPos2d(x, y + (height - letter_height) / 2);
  glutBitmapString(font, bytes(text));
}

/// In the middle of a button; a text too long for it gets smaller letters.
void draw_centred_text(const std::string& text, const PanelObject& object) {
  if (bitmap_text_off()) return;
  // One unit stays free at either side.
  const double width = width_of(text), room = object.width - 2;
  if (width <= room) return draw_row_text(text, object.x + (object.width - width) / 2, object.y, object.height);
  // Makes the text just as wide as the room: 100 pixels in 20 units give 0.2 units for a pixel.
  const double letter = room / glutBitmapLength(GLUT_BITMAP_HELVETICA_18, bytes(text));
  draw_small_letters(text, object.x + 1, object.y + (object.height - kCapital * letter) / 2, letter);
}

void fill(double x, double y, double width, double height) {
  glRectd(x, y, x + width, y + height);
}
/// Four sides on whole pixels: a smoothed line that runs between two rows of them may vanish.
void outline(double x, double y, double width, double height) {
  const auto snap = [](double place) { return std::round(place / pixel) * pixel; };
  // With a pixel of 0.4, an edge at 10.1 goes to 10. Edges are rounded one by one, not the width,
  // so two boxes that share an edge agree on it.
  const double left = snap(x), bottom = snap(y), right = snap(x + width), top = snap(y + height);
  // The top and right sides are drawn inwards, so that the box doesn't grow by a pixel.
  for (const double side : {bottom, top - pixel}) fill(left, side, right - left, pixel);
  for (const double side : {left, right - pixel}) fill(side, bottom, pixel, top - bottom);
}

/// A ridged wheel seen from the side, which turns under the pointer.
void draw_wheel(double x, double y, double width, double height, double angle) {
  constexpr int kRidges = 22;
  constexpr double kStep = 2 * kPi / kRidges, kRidge = 0.3 * kStep;
  for (int i = 0; i < kRidges; ++i) {
    const double begin = angle + i * kStep, end = begin + kRidge;
    // Only the near half of the wheel is seen. A ridge with one end past the rim is left out, as
    // the sine turns back there.
    if (std::cos(begin) <= 0 || std::cos(end) <= 0) continue;
    // The sine lays the angle flat: 0 is the middle of the width, a quarter turn its right end.
    const double left = x + width / 2 * (1 + std::sin(begin)), right = x + width / 2 * (1 + std::sin(end));
    fill(left, y, right - left, height);
  }
}

void draw_typing(const SliderLayout& layout, const PanelObject& object, const PanelGrab& grab) {
  set_colour(0xffffffff);
  fill(layout.value_x, object.y + 1, layout.value_width, object.height - 2);
  set_colour(0xff000000);
  draw_row_text(grab.text, layout.value_x + 1, object.y, object.height);
  // The cursor stands behind the bytes before it, so its place is the width of these alone.
  const double cursor = layout.value_x + 1 + width_of(grab.text.substr(0, grab.cursor));
  set_colour(0xff0000ff);
  fill(cursor, object.y + 2, 2 * pixel, object.height - 4);
}

void draw_slider(const PanelObject& object, const PanelSlider& slider, const PanelGrab& grab) {
  const SliderLayout layout = slider_layout(object);
  const bool held = grab.object == &object && grab.kind == PanelGrab::Slider;
  auto ink = [&](PackedColour colour) { set_colour(object.enabled ? colour : panel_colours.ghost); };
  ink(held ? panel_colours.grab : panel_colours.sbutton);
  // Without bounds a knob would have no ends to run between, so a wheel turns instead, by 102.2
  // degrees for a fraction of 1.
  if (slider.flags & kUnbounded)
    draw_wheel(layout.track_x, object.y + 1, layout.track_width, layout.knob, 102.2 * kDegree * slider.fraction);
  else
    fill(layout.knob_x(slider.fraction), object.y + 1, layout.knob, layout.knob);

  if (grab.object == &object && grab.kind == PanelGrab::Typing) {
    draw_typing(layout, object, grab);
  } else {
    ink(panel_colours.svalue);
    // Whole values are tested first and keep all their digits. Others get an exponent from a
    // million on, or they would outgrow their room: 1234567 is shown as 1.23e+06.
    const std::string text = slider.whole()         ? text_printf("%d", round_to_int(*slider.value))
                             : *slider.value >= 1e6 ? text_printf("%.3g", *slider.value)
                                                    : format_slider_value(*slider.value);
    const double x = slider.whole() ? layout.value_x + (layout.value_width - width_of(text)) / 2 : layout.value_x;
    draw_row_text(text, x, object.y, object.height);
  }
  ink(panel_colours.label);
  draw_row_text(slider.label, layout.label_x, object.y, object.height);
  ink(panel_colours.sbox);
  outline(object.x, object.y, object.width, object.height);
}

void draw_tab(const PanelObject& object, bool current) {
  const double x = object.x, y = object.y, w = object.width, h = object.height;
  // The points run from the lower right corner over the top to the lower left one. A strip leaves
  // out the bottom, so the current tab is open there, and the loop closes the others.
  glBegin(current ? GL_LINE_STRIP : GL_LINE_LOOP);
  glVertex2d(x + w, y), glVertex2d(x + 0.9 * w, y + 0.9 * h), glVertex2d(x + 0.1 * w, y + 0.9 * h), glVertex2d(x, y);
  glEnd();
}

void draw_button(const PanelObject& object, const PanelButton& button, const PanelGrab& grab, unsigned panel) {
  const bool on = button.state && *button.state;
  const bool pressed = grab.object == &object && grab.kind == PanelGrab::Button && grab.inside;
  // The argument of a tab is the bit of its panel; a tab whose panel has no content looks
  // disabled.
  const bool usable = object.enabled && (!button.tab || panel_has_content(bit_index(unsigned(button.argument))));
  if (!button.label_only && !button.tab) {
    set_colour(!usable   ? panel_colours.ghost
               : pressed ? panel_colours.press
               : on      ? button.on_colour
                         : button.off_colour);
    fill(object.x, object.y, object.width, object.height);
  }
  // A button that can't be used shows its off label, even while its state is on.
  const std::string& label = on && usable ? button.on_label : button.off_label;
  if (button.label_only || button.tab)
    set_colour(usable ? button.off_label_colour : panel_colours.ghost);
  else
    set_colour(!usable ? 0xff999999 : on ? button.on_label_colour : button.off_label_colour);
  if (button.label_only)
    draw_row_text(label, object.x, object.y, object.height);
  else
    draw_centred_text(label, object);
  if (button.tab) draw_tab(object, unsigned(button.argument) == panel);
}

void draw_radio(const PanelObject& object, const PanelRadio& radio) {
  auto ink = [&](PackedColour colour) { set_colour(object.enabled ? colour : panel_colours.ghost); };
  const int count = int(radio.labels.size());
  const double step = object.height / count, x = object.x + step / 2;
  for (int i = 0; i < count; ++i) {
    // The first label belongs at the top, but y grows upwards: three labels in a height of 24 have
    // their bottoms at 16, 8 and 0.
    const double bottom = object.y + step * (count - 1 - i), y = bottom + step / 2;
    // Diamonds for one choice, squares for many.
    const auto mark = [&](bool filled, double half) {
      if (radio.style != 0) return (filled ? fill : outline)(x - half, y - half, 2 * half, 2 * half);
      glBegin(filled ? GL_POLYGON : GL_LINE_LOOP);
      glVertex2d(x - half, y), glVertex2d(x, y - half), glVertex2d(x + half, y), glVertex2d(x, y + half);
      glEnd();
    };
    ink(panel_colours.rbborder);
    mark(false, 0.45 * step);
    ink(panel_colours.rbfill);
    // A little smaller than the border, which thus stays visible around it.
    if (*radio.mask & radio.bit(i)) mark(true, 0.4 * step);
    ink(panel_colours.label);
    draw_row_text(radio.labels[i], object.x + step, bottom, step);
  }
}

}  // namespace

std::string format_slider_value(double v) {
  // Fewer decimals for larger numbers: 12.34 has the logarithm 1.09, plus 2 and cut gives 3, so
  // one decimal is left, 12.3. In the same way 0.5 gets three and 0.05 four. Zero is set apart
  // because it has no finite logarithm.
  const int precision = v == 0 ? 4 : std::clamp(4 - int(std::log10(std::fabs(v)) + 2), 0, 4);
  // A negative number gets one column more, for its minus.
  return text_printf("  %*.*f", v < 0 ? 7 : 6, precision, v);
}

SliderLayout slider_layout(const PanelObject& object) {
  // The object must be a slider, or std::get throws.
  const double label_width = std::get<PanelSlider>(object.record).flags & kNarrow ? 10.2 : 23;
  // The 4 are gaps of one unit: at both ends and on either side of the value. A slider 80 wide
  // with a full label has a track of 80 - 4 - 20 - 23 = 33, its value at 35 and its label at 56.
  const double track = object.width - 4 - kValueWidth - label_width;
  return {object.x + 1,         track,       object.height - 2,
          object.x + 2 + track, kValueWidth, object.x + 3 + track + kValueWidth};
}

void draw_panel_objects(unsigned panel, const PanelGrab& grab, double pixels_per_unit) {
  if (pixels_per_unit <= 0) pixels_per_unit = windows[kPanelWindow].width / windows[kPanelWindow].max_x;
  // The lower limit keeps a tiny or zero scale from making the pixel infinite.
  pixel = 1 / std::max(pixels_per_unit, 0.01);
  const double width = 160 * pixels_per_unit;
  // The font follows the width in pixels of 160 units: 3 pixels for a unit make 480, which gets
  // the 12 pixel font.
  font = width < 410 ? GLUT_BITMAP_HELVETICA_10 : width < 590 ? GLUT_BITMAP_HELVETICA_12 : GLUT_BITMAP_HELVETICA_18;
  for (PanelObject* object : visible_panel_objects()) {
    if (object->hidden) continue;
    if (const PanelSlider* slider = object->slider())
      draw_slider(*object, *slider, grab);
    else if (const PanelButton* button = object->button())
      draw_button(*object, *button, grab, panel);
    else
      draw_radio(*object, *object->radio());
  }
}

void draw_panel_page(unsigned panel, bool on, double angle, const PanelGrab& grab) {
  const WindowRecord& window = windows[kPanelWindow];
  // Must come before the objects, whose colours depend on it. The paper below is not dimmed.
  dimmed = !on;
  glViewport(0, 0, window.width, window.height);
  glMatrixMode(GL_PROJECTION);
  glLoadIdentity();
  glOrtho(0, window.max_x, 0, window.max_y, -1, 1);
  glMatrixMode(GL_MODELVIEW);
  glLoadIdentity();
  glEnable(GL_BLEND);
  glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
  const PackedColour paper = panel_colours.bgcolour;
  glClearColor((paper & 255) / 255.f, (paper >> 8 & 255) / 255.f, (paper >> 16 & 255) / 255.f, 1);
  glClear(GL_COLOR_BUFFER_BIT);
  // Read from the last call to the first: the middle of the page goes to the origin, is turned
  // there and goes back. The angle comes in radians, and glRotated wants degrees.
  glTranslated(window.max_x / 2, window.max_y / 2, 0);
  glRotated(angle / kDegree, 0, 0, 1);
  glTranslated(-window.max_x / 2, -window.max_y / 2, 0);
  draw_panel_objects(panel, grab);
}

}  // namespace vortikal
