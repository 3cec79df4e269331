#pragma once

namespace vortikal {

/// While it lives, lines have this width, at least one pixel, and shine through by their alpha; the picture of
/// `texture` leaves them alone. Lines and points have smooth edges where `3dop` has switched that on, else hard ones.
/// Only with graphics.
class LinePen {
 public:
  /// In the width of `3dop line width`.
  LinePen();
  explicit LinePen(double width);
  ~LinePen();
  LinePen(const LinePen&) = delete;
  LinePen& operator=(const LinePen&) = delete;

 private:
  bool textured_;
};

}  // namespace vortikal
