/*
 * Shortens the calls that make panel objects: the builder holds the panels and subpanels, and its
 * methods add the usual colours, sizes and flags before they pass on to the new_ functions. What
 * comes back is the pointer that those return. States, values and masks are handed on by address,
 * so the variables must live as long as their objects.
 */
#include "panel/toolkit/page_builder.h"

#include <algorithm>
#include <utility>

namespace vortikal {

namespace {

/// The marks are as high as their rows; the mouse needs room for nothing else.
double mark_size(std::string_view labels, double height) {
  // One row more than there are bars: three labels in a height of 24 get marks of 8. An empty text
  // still counts as one row, so nothing is divided by zero.
  return height / double(std::ranges::count(labels, '|') + 1);
}

}  // namespace

PanelObject* PageBuilder::label(std::string_view text, double x, double y, double height) const {
  return new_label(text, panels, x, y, 40, height, subpanels);
}
void PageBuilder::labels(std::initializer_list<Text> texts) const {
  for (const auto& [text, x, y] : texts) label(text, x, y);
}
PanelObject* PageBuilder::button(std::string_view text, void (*run)(int), int argument, double x, double y,
                                 double width, double height) const {
  // Without a state there is only one look, so text and colour are given twice.
  const PackedColour colour = panel_colours.default_button;
  return new_button(nullptr, run, argument, text, text, colour, colour, panels, x, y, width, height, subpanels);
}
PanelObject* PageBuilder::button(std::string_view text, std::function<void()> run, double x, double y, double width,
                                 double height) const {
  const PackedColour colour = panel_colours.default_button;
  // Callbacks of buttons take an int. The lambda drops it, and the 0 is there only to fill the
  // place.
  return new_button(
      nullptr, [run = std::move(run)](int) { run(); }, 0, text, text, colour, colour, panels, x, y, width, height,
      subpanels);
}
PanelObject* PageBuilder::toggle(int& state, std::string_view on, std::string_view off, void (*run)(int), double x,
                                 double y, double width, double height) const {
  // Any state but 0 shows the first label and the high colour.
  return new_button(&state, run, 0, on, off, panel_colours.high, panel_colours.default_button, panels, x, y, width,
                    height, subpanels);
}
PanelObject* PageBuilder::slider(int flags, double& value, std::string_view label, void (*callback)(), double x,
                                 double y, double width, double min, double max) const {
  // Just one of the two value pointers is set. Here the thickness of 10 comes before the width,
  // while buttons take the width first.
  return new_slider(flags | kHorizontal, &value, nullptr, label, callback, panels, x, y, 10, width, min, max,
                    subpanels);
}
PanelObject* PageBuilder::slider(int flags, int& value, std::string_view label, void (*callback)(), double x, double y,
                                 double width, double min, double max) const {
  // With the int alone, new_slider lets the slider work on a double of its own.
  return new_slider(flags | kHorizontal, nullptr, &value, label, callback, panels, x, y, 10, width, min, max,
                    subpanels);
}
void PageBuilder::sliders(double x, double width, std::initializer_list<SliderRow> rows) const {
  // Rows share x and width but bring their own y, and they have no callback.
  for (const auto& [value, label, mapping, min, max, y] : rows)
    slider(mapping, value, label, nullptr, x, y, width, min, max);
}
PanelObject* PageBuilder::choice(int& mask, std::string_view labels, void (*callback)(int, int*), double x, double y,
                                 double height) const {
  // Style 0 is drawn as diamonds, the 1 of boxes as squares.
  return new_radio(0, &mask, labels, callback, panels, x, y, mark_size(labels, height), height, subpanels);
}
PanelObject* PageBuilder::boxes(int& mask, std::string_view labels, void (*callback)(int, int*), double x, double y,
                                double height) const {
  return new_radio(1, &mask, labels, callback, panels, x, y, mark_size(labels, height), height, subpanels);
}

}  // namespace vortikal
