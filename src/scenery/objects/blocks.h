#pragma once

#include <string>

#include "core/vector.h"
#include "render/appearance/colour.h"

namespace vortikal {

/// A coloured box beside the link, such as an obstacle or a marker.
struct SceneBlock {
  std::string name;
  Vector3 position, size;  ///< of the middle; along the axes
  Colour colour;
};
void block_add(const SceneBlock& block);
void block_clear();

/// Registers `block` and the section of knot files that keeps the blocks.
void register_block_commands();

}  // namespace vortikal
