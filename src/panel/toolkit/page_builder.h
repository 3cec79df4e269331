#pragma once

#include <functional>
#include <initializer_list>
#include <string_view>

#include "panel/toolkit/panel_objects.h"

namespace vortikal {

/// Puts objects on a page in few words. Sliders lie, and buttons have the usual colour.
struct PageBuilder {
  unsigned panels, subpanels = 1;

  PanelObject* label(std::string_view text, double x, double y, double height = 10) const;
  struct Text {
    std::string_view text;
    double x, y;
  };
  void labels(std::initializer_list<Text> texts) const;
  PanelObject* button(std::string_view text, void (*run)(int), int argument, double x, double y, double width = 22,
                      double height = 10) const;
  PanelObject* button(std::string_view text, std::function<void()> run, double x, double y, double width = 22,
                      double height = 10) const;
  /// Two labels for the two states.
  PanelObject* toggle(int& state, std::string_view on, std::string_view off, void (*run)(int), double x, double y,
                      double width, double height = 10) const;
  PanelObject* slider(int flags, double& value, std::string_view label, void (*callback)(), double x, double y,
                      double width, double min, double max) const;
  PanelObject* slider(int flags, int& value, std::string_view label, void (*callback)(), double x, double y,
                      double width, double min, double max) const;
  struct SliderRow {
    double& value;
    std::string_view label;
    int mapping;
    double min, max, y;
  };
  void sliders(double x, double width, std::initializer_list<SliderRow> rows) const;
  /// One of them, and any of them. The height is that of the whole group.
  PanelObject* choice(int& mask, std::string_view labels, void (*callback)(int, int*), double x, double y,
                      double height) const;
  PanelObject* boxes(int& mask, std::string_view labels, void (*callback)(int, int*), double x, double y,
                     double height = 8) const;
};

}  // namespace vortikal
