#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "command/command.h"
#include "render/draw/kept_geometry.h"
#include "render/draw/primitives.h"

namespace vortikal {

/// Whether geometry that a way has sent to the screen can be drawn again from memory: when all of it goes through the
/// screen's primitives and depends only on the link, on parameters and on `breakup`.
enum class KeptSurface { No, Loose, Whole };  ///< whole: closed tubes hide their inner side

/// A way to draw the surface of tubes: by other hooks in `pfun`.
struct DrawFunction {
  std::string_view name;
  PrimitiveTable hooks = {};     ///< empty members leave what was there
  std::string_view script = {};  ///< runs in place of all that follows
  bool writes_file = false;      ///< for exporters; `draw` doesn't know it
  bool broken = false;           ///< the quads stand apart
  KeptSurface kept = KeptSurface::No;
  void (*on_select)() = nullptr;  ///< further effects, once the hooks are in
  /// Takes the further words of `draw NAME ...`, which follow from word 2 on.
  void (*options)(const CommandWords& line) = nullptr;
};
/// Names are tried in the order of the list in draw_function.cpp, whoever registers first; the user may abbreviate
/// them.
void register_draw_function(const DrawFunction& function);
/// The hooks of a mode that does all its work in `end_quad`, where it finds the whole `tube_quad`.
PrimitiveTable quad_hooks(void (*end_quad)());

/// Selects a way by name, file-writing ones too.
void set_draw_function(std::string_view name);
/// The name as it was given.
const std::string& last_drawing_function();
bool drawing_function_is_broken();
/// Of the hooks that are in use at this moment; no while an exporter has put in its own, and without graphics.
KeptSurface present_surface();
/// Whether these are the hooks of the way that the user has chosen, and not those of an exporter.
bool draws_chosen_way();
/// Adds what the surface depends on beside the link.
void add_drawing_way(Fingerprint& fingerprint);
/// 0 remembers the present way, 1 selects it again. An exporter does both, with its own way between them.
void save_restore_draw_function(int mode);

/// Measures the twist that closes each closed component without a seam, starting from the parameter `twist`.
void compute_twists();
void compute_twists(double start);
/// While an exporter holds one, the twists are the measured ones, unless `smart` is off. With align the ring points of
/// `twalign` count.
class SmartTwists {
 public:
  explicit SmartTwists(bool align);
  ~SmartTwists();
  SmartTwists(const SmartTwists&) = delete;
  SmartTwists& operator=(const SmartTwists&) = delete;

 private:
  SmartTwists();  // so that the other one, too, gives back what it has taken when it is stopped
  double twist_, test_twist_, best_twist_;
  int itw_;
  std::vector<double> of_components_;
};

void register_draw_commands();

}  // namespace vortikal
