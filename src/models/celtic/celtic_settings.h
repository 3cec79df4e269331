#pragma once

#include "render/appearance/colour.h"

namespace vortikal {

/// The layers of the Celtic window, as bits and as the letters of `celtic show`.
enum CelticLayer {
  kPrimaryGrid = 1,     ///< p: the sides of the cells
  kSecondaryGrid = 2,   ///< s: lines between the centres of neighbours
  kTertiaryGrid = 4,    ///< t: where strands can run
  kBreaklines = 8,      ///< b
  kPathLines = 16,      ///< i: the strands as thin lines, unfinished ones too
  kInterlace = 32,      ///< k: the knot
  kNugatoryPoints = 64  ///< n
};

/// What the `celtic` command and the Celtic page of the control panel set.
struct CelticSettings {
  int auto_complete = 1;       ///< every edit traces the knot anew
  int smallest = 0;            ///< knots with a component of fewer points aren't copied
  bool no_nugatories = false;  ///< knots with a nugatory crossing aren't copied
  int after_copy = 3;          ///< bit 0: thin tubes, bit 1: twice the size, bit 2: 15 steps of relaxation
  bool legacy = false;         ///< meshes come from an outside constructor
  bool debug = false;          ///< clicks print their place
  int show = kPrimaryGrid | kSecondaryGrid | kBreaklines | kInterlace;

  // Of the page. A slider makes a new grid at once while its `auto` is on.
  int regular_auto = 1, circular_auto = 1;
  int columns = 4, rows = 2;
  int around = 12, rings = 3;
  double inner_radius = 3;
};
extern CelticSettings celtic_settings;

struct CelticColours {
  Colour primary{0, 0.4, 0.4}, primary_hover{0, 1, 1}, primary_break{1, 0.6, 0};
  Colour secondary{0.2, 0.2, 0.2}, secondary_hover{1, 1, 1}, secondary_break{1, 0, 0};
  Colour tertiary{0, 0.5, 0};
  Colour path{1, 1, 1};  ///< of all strands; white: each has its own
  Colour background{0.2667, 0.2667, 0.2667};
};
extern CelticColours celtic_colours;

}  // namespace vortikal
