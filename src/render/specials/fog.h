#pragma once

namespace vortikal {

/// While it lives, the eye stands `now` units in front of the scene's middle, and the same parts of the scene fade away
/// as from the distance `before`.
class FogFromElsewhere {
 public:
  FogFromElsewhere(double before, double now);
  ~FogFromElsewhere();
  FogFromElsewhere(const FogFromElsewhere&) = delete;
  FogFromElsewhere& operator=(const FogFromElsewhere&) = delete;

 private:
  bool on_;
  float start_ = 0, end_ = 0, density_ = 0;
};

/// Registers `fog`, in which the far parts of the scene fade away.
void register_fog();

}  // namespace vortikal
