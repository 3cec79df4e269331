#pragma once

#include <string>

#include "core/hooks.h"
#include "panel/toolkit/panel_objects.h"

namespace vortikal {

/// What the mouse holds, or the slider into which the user types.
struct PanelGrab {
  enum Kind { None, Slider, Button, Radio, Typing } kind = None;
  PanelObject* object = nullptr;
  double last_x = 0;      ///< of a dragged slider
  bool inside = false;    ///< the pointer is over the pressed button
  int item = -1;          ///< of a group; -1: the press missed the marks
  std::string text = {};  ///< typed so far
  std::string text_before = {};
  std::size_t cursor = 0;
};

/// The parts of a slider from left to right: track with its knob, value, label.
struct SliderLayout {
  double track_x, track_width, knob;  ///< the knob is a square
  double value_x, value_width, label_x;
  double travel() const { return track_width - knob; }
  double knob_x(double fraction) const { return track_x + fraction * travel(); }
};
SliderLayout slider_layout(const PanelObject& object);
/// With four digits, but for whole sliders.
std::string format_slider_value(double value);

/// The sliders, buttons and boxes alone, in panel units, wherever they shall be seen. Letters are of the size that
/// fits; without a number that in the panel's window.
void draw_panel_objects(unsigned panel, const PanelGrab& grab, double pixels_per_unit = 0);
/// Paints the page in the current window.
void draw_panel_page(unsigned panel, bool on, double angle, const PanelGrab& grab);
/// Live views of the link that stand on a page; the last part of the drawing in the panel's window.
extern Slot<void(unsigned panel)> draw_panel_portals;

/// The panel is also drawn over the view, and works there.
extern bool panel_in_view;

}  // namespace vortikal
