/*
 * Makes the objects of the panel and keeps them in one list. The new_ functions fill a record for
 * a slider, a button or a radio group, and add puts it on the list with its place and pages;
 * labels and tabs are buttons with other marks. A slider has a value and a fraction for its knob:
 * value_at leads from fraction to value, slider_sync_from_value back, and store takes a new value.
 * Variables of the caller are used through pointers and must outlive the objects.
 */
#include "panel/toolkit/panel_objects.h"

#include <algorithm>
#include <cmath>

#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"

namespace vortikal {

PanelColours panel_colours;

namespace {

// Held by pointer, so that the addresses given out stay good while the list grows.
std::vector<std::unique_ptr<PanelObject>> objects;

template <class Record>
PanelObject* add(unsigned panels, unsigned subpanels, double x, double y, double width, double height, Record record) {
  objects.push_back(
      std::make_unique<PanelObject>(PanelObject{panels, subpanels, x, y, width, height, std::move(record)}));
  return objects.back().get();
}

/// On this scale of the values, equal steps of the knob are equal.
struct Mapping {
  // The two functions undo each other, which value_at needs to meet min and max at its ends.
  double (*scale)(double value);
  double (*value_of)(double scaled);
};
Mapping mapping(int flags) {
  // With both flags set, the exponential scale wins.
  if (flags & kExponential) return {std::log, std::exp};
  if (flags & kPower) return {std::sqrt, [](double x) { return x * x; }};
  return {[](double x) { return x; }, [](double x) { return x; }};
}

}  // namespace

const std::vector<std::unique_ptr<PanelObject>>& panel_objects() {
  return objects;
}

double PanelSlider::value_at(double f) const {
  const auto [scale, value_of] = mapping(flags);
  // Halfway from 1 to 100 is 10 on the exponential scale; halfway from 0 to 100 is 25 on the power
  // scale.
  return value_of(scale(min) + f * (scale(max) - scale(min)));
}
void PanelSlider::slider_sync_from_value() {
  // The int leads where there is one, as the program may have changed it.
  if (int_value) *value = *int_value;
  const auto scale = mapping(flags).scale;
  // Not clamped: a value outside min and max gives a fraction outside 0 to 1. Equal ends give 0 /
  // 0, which the next line also turns into 0.
  const double f = (scale(*value) - scale(min)) / (scale(max) - scale(min));
  fraction = std::isfinite(f) ? f : 0;  // the logarithm of 0 or less
}
void PanelSlider::store(double v) {
  // Infinities and NaN leave the old value as it is.
  if (!std::isfinite(v)) return;
  // Clamped before it is rounded, so that the int can hold the result.
  if (int_value) v = std::clamp<double>(v, least, most);
  if (whole()) v = round_to_int(v);
  *value = v;
  if (int_value) *int_value = round_to_int(v);
}

PanelObject* new_slider(int flags, double* value, int* int_value, std::string_view label, void (*callback)(),
                        unsigned panels, double x, double y, double height, double width, double min, double max,
                        unsigned subpanels) {
  if (!value && !int_value) {
    report_message("!Error: Can't have both data and int_data NULL!");
    return nullptr;
  }
  // The height comes before the width in this function's parameters, but after it in add.
  PanelObject* object = add(panels, subpanels, x, y, width, height,
                            PanelSlider{flags, value, int_value, std::string(label), callback, min, max});
  PanelSlider& slider = *object->slider();
  // Only now, as the record was moved into the object: a pointer to its own double set earlier
  // would point into the temporary.
  if (!value) slider.value = &slider.own_value;
  // A thousand times the end farther from zero: for 0 to 10 the limits are -10000 and 10000.
  const int reach = round_to_int(1000 * std::max(std::fabs(min), std::fabs(max)));
  object->bound_count(-reach, reach);
  slider.slider_sync_from_value();
  // After the sync, which first copies an int into the double.
  slider.initial = *slider.value;
  return object;
}

PanelObject* new_button(int* state, std::function<void(int)> callback, int argument, std::string_view on_label,
                        std::string_view off_label, PackedColour on_colour, PackedColour off_colour, unsigned panels,
                        double x, double y, double width, double height, unsigned subpanels) {
  // Without a state the button counts as off when it is drawn, so the on label and colour are put
  // in both places.
  PanelButton button{state,
                     std::move(callback),
                     argument,
                     std::string(on_label),
                     std::string(state ? off_label : on_label),
                     on_colour,
                     state ? off_colour : on_colour,
                     panel_colours.lowlab,
                     panel_colours.lowlab};
  return add(panels, subpanels, x, y, width, height, std::move(button));
}

PanelObject* new_label(std::string_view text, unsigned panels, double x, double y, double width, double height,
                       unsigned subpanels) {
  // No state and no callback, and the colour of the paper.
  PanelObject* object = new_button(nullptr, nullptr, 0, text, text, panel_colours.bgcolour, panel_colours.bgcolour,
                                   panels, x, y, width, height, subpanels);
  PanelButton& button = *object->button();
  button.on_label_colour = button.off_label_colour = panel_colours.label;
  button.label_only = true;
  return object;
}

PanelObject* new_tab_button(void (*callback)(int), int argument, std::string_view label, unsigned panels, double x,
                            double y, double width, double height) {
  // Starts as a label to get its text colour, and stands on every subpanel, so that the tabs stay
  // while these change.
  PanelObject* object = new_label(label, panels, x, y, width, height, kEverySubpanel);
  PanelButton& button = *object->button();
  button.callback = callback;
  button.argument = argument;
  button.label_only = false;
  button.tab = true;
  return object;
}

PanelObject* new_radio(int style, int* mask, std::string_view labels, void (*callback)(int, int*), unsigned panels,
                       double x, double y, double width, double height, unsigned subpanels) {
  return add(panels, subpanels, x, y, width, height,
             PanelRadio{style, mask, string_split(labels, "|", false), callback});
}

void set_button_label(PanelObject* object, std::string_view text) {
  // Null and objects of other kinds are passed over.
  if (!object || !object->button()) return;
  // Both labels, so that the text shows in either state.
  object->button()->on_label = object->button()->off_label = text;
}

}  // namespace vortikal
