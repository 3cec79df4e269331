#pragma once

#include <any>
#include <functional>
#include <vector>

namespace vortikal {

/// The steps of `reset all` in their order. A module fills a step with `add_reset_hook`; within a step the order is
/// that of registration.
enum class ResetStep {
  Borrowers,     ///< what gives back values of its own, which the next steps then replace
  Parameters,    ///< every parameter gets its start value
  DrawingMode,   ///< layers, colour cycle
  Materials,     ///< silhouette, blending, culling, depth test, materials
  DrawTables,    ///< arrows, tube tables, proportions, clear colour
  DrawSwitches,  ///< head mode, per-component resolution and radius, texture, fog
  DisplayFunction,
  ShadeModel,
  Readouts,   ///< labels, frame rate, background picture
  Specials,   ///< utility sphere, special items, lines, 3D options, scene strings
  Trackball,  ///< trackball, blinking, angle unit, flight
  Camera,     ///< left out after `reset keepview`
  Lights,
  Textures,     ///< accumulation buffer, shaders, textures
  Forces,       ///< forces, masses, jitter
  Crossings,    ///< projection, codes
  Collections,  ///< map, snapshots, field lines, data, plot, movies, zoos
  Constructions,
  Editing,  ///< drag mode, selection, texts
  FourD,
  Sketch,
  Exporters,
  DrawFunction,  ///< the drawing function "normal" or "nothing"
  Tangles,
  Models,  ///< Celtic knots, DNA, wave fronts
  Others,  ///< what belongs to no step
};

void add_reset_hook(ResetStep step, void (*function)());
void reset_all();
/// Whether the reset that runs is the user's own: typed, in a script of his, or behind a button that says so. Any other
/// keeps his collections and protections.
bool reset_is_users();
/// After `reset keepview` every reset leaves the camera alone.
bool reset_keeps_view();

/// Options that a show of the program's own resets for a while, as a graph of paths does, and that the user then finds
/// again.
class OptionsOverShow {
 public:
  OptionsOverShow();  ///< as they are now
  /// Those that have changed since `present` stay.
  void put_back(const OptionsOverShow& present) const;

 private:
  std::vector<std::any> values_;
};
struct OptionOverShow {
  std::function<std::any()> get;
  std::function<void(const std::any& old, const std::any& present)> put_back;
};
void add_option_over_show(OptionOverShow option);
/// `get` gives a value that can be compared, and `set` takes one.
template <class Get, class Set>
void keep_over_shows(Get get, Set set) {
  using Value = decltype(get());
  add_option_over_show({[get] { return std::any(get()); },
                        [get, set](const std::any& old, const std::any& present) {
                          const Value now = get(), &before = std::any_cast<const Value&>(old);
                          if (now == std::any_cast<const Value&>(present) && now != before) set(before);
                        }});
}
template <class T>
void keep_over_shows(T& option) {
  keep_over_shows([&option] { return option; }, [&option](const T& value) { option = value; });
}

}  // namespace vortikal
