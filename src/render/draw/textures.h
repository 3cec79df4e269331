#pragma once

#include <optional>

#include "core/kept.h"
#include "render/draw/primitives.h"

namespace vortikal {

/// Surfaces of the link show the picture of `texture`, once there is one.
extern bool texture_on;

/// While it lives, surfaces show the picture of `texture`, when it is on. For the drawing of the link.
class TexturedSurfaces {
 public:
  TexturedSurfaces();
  ~TexturedSurfaces();
  TexturedSurfaces(const TexturedSurfaces&) = delete;
  TexturedSurfaces& operator=(const TexturedSurfaces&) = delete;
  /// Draws what has no length that a picture could be laid along.
  void draw_without_length(void (*draw)()) const;

 private:
  bool on_;
  std::optional<Kept<PrimitiveTable>> hooks_;
};

void register_textures();

}  // namespace vortikal
