#pragma once

namespace vortikal {

inline constexpr int kMostConePieces = 500;  ///< slices, and stacks

// The model of DNA loops in the view: exit points, directions and what a search may draw, around the utility sphere.

inline constexpr unsigned kDnaSearchSubpanel = 2, kDnaDisplaySubpanel = 4;

enum DnaDrawMask {
  kDrawArcs = 1,  ///< the link itself
  kDrawPoints = 2,
  kDrawVectors = 4,
  kDrawCones = 8,
  kDrawFans = 16,
  kDrawZones = 32,
  kDrawText = 256
};
struct DnaLook {
  int mask = kDrawArcs;
  double cone_height = 1, fan_height = 1;  ///< all sizes in radii of the sphere
  int cone_slices = 16, cone_stacks = 10;
  double label_offset = 0.7, vector_scale = 1;
  int font = 1;  ///< 1 Helvetica, 2 small, 4 Times, 8 another
};
extern DnaLook dna_look;

void set_dna_draw_mask(int mask);
/// A mask that an earlier run has left waits until the user turns to DNA again: it would hide every other link.
void take_up_dna_mask();
/// So it waits while another page is shown with another link than loops.
void put_dna_mask_aside();
/// To be called after a change of the closest distance or of the angles that the search allows.
void dna_set_closest();
void dna_set_intangle_window();
/// The line of text that tells what kind of loops there are.
void ldna_update_title();

void register_dna_view();

}  // namespace vortikal
