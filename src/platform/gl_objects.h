#pragma once

#include <functional>
#include <map>

namespace vortikal {

/// A display list or a texture in one window.
struct WindowObject {
  unsigned id = 0, version = 0;
};

/// A display list that exists once for each window, since every window has a GL context of its own. `draw` records it
/// anew where it is missing or out of date.
class WindowDisplayList {
 public:
  void draw(const std::function<void()>& record);
  /// All windows record again at their next draw.
  void invalidate() { ++wanted_; }

 private:
  std::map<int, WindowObject> lists_;  ///< by GLUT window
  unsigned wanted_ = 1;
};

/// A texture that exists once for each window. `bind` calls `load` (glTexImage2D and parameters) where it is missing.
class WindowTexture {
 public:
  explicit WindowTexture(unsigned target = 0x0DE1) : target_(target) {}  ///< GL_TEXTURE_2D
  void bind(const std::function<void()>& load);
  void invalidate() { ++wanted_; }
  /// Gives its memory back in all windows; not after the last one has been closed.
  void release();

 private:
  unsigned target_;
  std::map<int, WindowObject> textures_;
  unsigned wanted_ = 1;
};

}  // namespace vortikal
