#pragma once

#include <cstdint>
#include <string_view>

#include "core/vector.h"

namespace vortikal {

/// What is shown around the link: a bit for each item. The comment gives its word for `show`.
using SpecialModes = std::uint32_t;
enum SpecialItem : SpecialModes {
  kSpecialLabels = 1u << 0,         // labels
  kSpecialAxes = 1u << 1,           // axes
  kSpecialGrid = 1u << 2,           // grid
  kSpecialOrientation = 1u << 3,    // orientation
  kSpecialTangleHolders = 1u << 5,  // tholders
  kSpecialEnergy = 1u << 6,         // energy
  kSpecialEuler = 1u << 7,          // euler
  kSpecialCrossings = 1u << 8,      // acn, swrithe
  kSpecialRog = 1u << 9,            // rog
  kSpecialSphere = 1u << 10,        // sphere
  kSpecialBackdrop = 1u << 11,      // backdrop
  kSpecialAttitude = 1u << 12,      // attitude
  kSpecialImage = 1u << 13,         // bgimage
  kSpecialClipPlane = 1u << 14,     // clipplane
  kSpecialFrameAxes = 1u << 15,     // faxes
  kSpecialLengthRatio = 1u << 16,   // lenrat
  kSpecialSpinPlane = 1u << 17,     // spin
  kSpecialCentre = 1u << 18,        // cofmass
  kSpecialFrameRate = 1u << 19,     // frames, fps
  kSpecialStepRate = 1u << 20,      // iters, ips
  kSpecialPanel = 1u << 21,         // cpanel
  kSpecialSkybox = 1u << 22,        // skybox
  kSpecialLength = 1u << 24,        // the page of lattice knots only
  kSpecialSplines = 1u << 25,       // splines
  kSpecialStlBounds = 1u << 26,     // buttons of the control panel only
  kSpecialCaptions = 1u << 27,      // the zoo only
  kSpecialWorms = 1u << 28,         // worms
  kSpecialRotors = 1u << 29,        // rotors
  kSpecialLatticeSites = 1u << 30,  // bfacf
};
extern SpecialModes special_modes;
/// "axes" shows this item alone, "+axes", "-axes" and "~axes" switch it on, off or over. An unknown word without a
/// sign, or none, hides all. `Debug` shows the word and the number of arguments that it was one of.
void set_special_mode(std::string_view word, int arguments = 1);

/// The module of an item draws it in every frame while it is shown, in the coordinates of the link. Lit items come in a
/// material, flat ones in plain colours.
enum class ItemLight { Lit, Flat };
void register_special_item(SpecialItem item, ItemLight light, void (*draw)());
/// Draws the items of the scene. The view's matrix is on.
void draw_special_items();

// Frames for whatever is drawn along the link.

/// The x, y and z axis of what follows point along u, v and w.
void gl_mult_frame(const Vector3& u, const Vector3& v, const Vector3& w);
/// y follows the strand at a bead; z points to the viewer as far as it can, to the top of the window, or along z.
void gl_mult_tangent_frame_eye(int bead);
void gl_mult_tangent_frame_up(int bead);
void gl_mult_tangent_frame_z(int bead);
/// Sends the direction to the viewer as the normal of what is drawn next through `pfun`.
void emit_view_normal();

void register_specials_commands();

}  // namespace vortikal
