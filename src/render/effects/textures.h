#pragma once

namespace vortikal {

/// While it lives, surfaces show the picture of `texture`, when it is on. For the drawing of the link.
class TexturedSurfaces {
 public:
  TexturedSurfaces();
  ~TexturedSurfaces();
  TexturedSurfaces(const TexturedSurfaces&) = delete;
  TexturedSurfaces& operator=(const TexturedSurfaces&) = delete;

 private:
  bool on_, laid_along_;
};
/// How often the picture repeats around and along every component. -1: once for each side or path point; 0: around four
/// times, along so that it isn't stretched.
void texture_set_repeats(int around, int along);

void register_textures();

}  // namespace vortikal
