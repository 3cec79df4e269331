#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "render/appearance/colour.h"

namespace vortikal {

// What the control panel shows: sliders, buttons, groups of boxes to tick. Places are panel units: x from 0 to 160, y
// from the lower edge upwards. An object belongs to the panels and sub-panels whose bits its masks hold, and lives
// until the program ends; its owner keeps the pointer to switch it off or to change its label.

/// The mapping of a slider (one of the first three) and its variants.
enum SliderFlags {
  kExponential = 1,
  kLinear = 2,
  kPower = 4,
  kHorizontal = 128,
  kUnbounded = 0x100,  ///< a wheel in place of a knob; the value may leave the range
  kNarrow = 0x800      ///< a short field for the label
};
inline constexpr unsigned kEverySubpanel = ~0u;

struct PanelSlider {
  int flags;
  double* value;   ///< of a slider that was given only an int: its own
  int* int_value;  ///< or null
  std::string label;
  void (*callback)();
  double min, max;
  double fraction = 0;  ///< where the knob stands
  double initial = 0;   ///< comes back at a double click on the label
  double own_value = 0;
  int least = 0, most = 0;  ///< of an int, also for a typed one and for a wheel

  bool whole() const { return value == &own_value; }
  /// The value at a place of the knob, and the place for the bound value.
  double value_at(double f) const;
  void slider_sync_from_value();
  void store(double v);
};

struct PanelButton {
  int* state;  ///< null: none
  std::function<void(int argument)> callback;
  int argument;
  std::string on_label, off_label;
  PackedColour on_colour, off_colour, on_label_colour, off_label_colour;
  bool label_only = false, tab = false;
};

struct PanelRadio {
  int style;  ///< 0: one of them; 1: any
  int* mask;
  std::vector<std::string> labels;
  void (*callback)(int old_mask, int* mask) = nullptr;
  std::vector<int> bits = {};  ///< of the items; empty: bit 0, bit 1 and so on

  int bit(int item) const { return bits.empty() ? 1 << item : bits[item]; }
};

struct PanelObject {
  unsigned panels, subpanels;
  double x, y, width, height;
  std::variant<PanelSlider, PanelButton, PanelRadio> record;
  bool enabled = true, hidden = false;

  PanelSlider* slider() { return std::get_if<PanelSlider>(&record); }
  PanelButton* button() { return std::get_if<PanelButton>(&record); }
  PanelRadio* radio() { return std::get_if<PanelRadio>(&record); }
  /// For a slider of an int, which else may reach a thousand times its range.
  void bound_count(int least, int most) { slider()->least = least, slider()->most = most; }
  bool shows_in(unsigned panel, unsigned subpanel) const { return (panels & panel) && (subpanels & subpanel); }
  bool contains(double px, double py) const { return px > x && px < x + width && py > y && py < y + height; }
};
const std::vector<std::unique_ptr<PanelObject>>& panel_objects();

/// At least one of the two pointers; with both, the int is the master.
PanelObject* new_slider(int flags, double* value, int* int_value, std::string_view label, void (*callback)(),
                        unsigned panels, double x, double y, double height, double width, double min, double max,
                        unsigned subpanels = 1);
PanelObject* new_button(int* state, std::function<void(int)> callback, int argument, std::string_view on_label,
                        std::string_view off_label, PackedColour on_colour, PackedColour off_colour, unsigned panels,
                        double x, double y, double width, double height, unsigned subpanels = 1);
PanelObject* new_label(std::string_view text, unsigned panels, double x, double y, double width, double height,
                       unsigned subpanels = 1);
PanelObject* new_tab_button(void (*callback)(int), int argument, std::string_view label, unsigned panels, double x,
                            double y, double width, double height);
/// The labels stand in one text with '|' between them.
PanelObject* new_radio(int style, int* mask, std::string_view labels, void (*callback)(int, int*), unsigned panels,
                       double x, double y, double width, double height, unsigned subpanels = 1);
void set_button_label(PanelObject* object, std::string_view text);

struct PanelColours {
  PackedColour svalue = 0xff0088ee, sbox = 0xff0033cc, sbutton = 0xffbb7700, label = 0xff0099ff, rbfill = 0xff0099ff,
               rbborder = 0xff0033cc, press = 0xffb0b0b0, high = 0xff33ff44, highlab = 0xff000000, lowlab = 0xff000000,
               ghost = 0x88777777, bgcolour = 0xff330000, grab = 0xffffbb44,
               default_button = 0xff778899;  ///< of buttons that are off or have no state; `low' in commands
};
extern PanelColours panel_colours;

}  // namespace vortikal
