#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace vortikal {

/// What the drawing of the link paints: bit n is layer n. The comment gives the letter of the command `mode`.
using DrawLayers = std::uint32_t;
enum DrawLayer : DrawLayers {
  kTubeLayer = 1u << 0,      // s
  kCylinderLayer = 1u << 1,  // c
  kMitredLayer = 1u << 2,    // V
  kLineLayer = 1u << 3,      // l
  kBeadLayer = 1u << 4,      // b, B
  kPointLayer = 1u << 5,     // p
  kForceLayer = 1u << 6,     // f
  kClusterLayer = 1u << 7,   // C
  kShapeLayer = 1u << 8,     // t, z
  kPathTubeLayer = 1u << 9,
  kFourDLayer = 1u << 11,        // h
  kAnchorLayer = 1u << 14,       // a
  kLightLayer = 1u << 15,        // L, which draws nothing
  kBrushLayer = 1u << 16,        // q
  kTessellatedLayer = 1u << 17,  // E
  kArrowLayer = 1u << 18,        // A
  kFieldLayer = 1u << 19,        // F
  kWavefrontLayer = 1u << 20,    // w
  kEndLayer = 1u << 21,          // k
  kTriadLayer = 1u << 22,        // T
  kTubeMeshLayer = 1u << 23,     // x
  kVelocityLayers = 3u << 24,
  kBrushListLayer = 1u << 26,  // u
  kWorkbenchLayer = 1u << 28,  // n
  kDelaunayLayer = 1u << 29,   // D
  kShadowLayer = 1u << 30,     // S
};
extern DrawLayers knot_drawing_mode;
/// The layers as letters for the command `mode`; only s c b p l C D S E q.
std::string format_knot_drawing_mode();

/// Every line width is multiplied by it; above 1 only while a picture is drawn in tiles.
extern double line_width_scale;

// State of GL in the view window. Without windows nothing happens.

/// Factors by name, such as "sa" and "msa"; "off" as source ends blending.
void set_blend_function(std::string_view source, std::string_view destination = {});
void set_depth_test(bool on);
void set_backface_culling(bool on);
/// How often somebody has chosen whether back faces are drawn.
int culling_choices();
/// Black lines around the outline of the scene.
void set_silhouette(bool on);
bool silhouette_on();
void set_flat_shading(bool on);

void register_render_state_commands();

}  // namespace vortikal
