#pragma once

namespace vortikal {

/// Raises `dirty` when a setting of the drawing has changed since the last look. True when a redraw is due.
bool check_for_dirt();

/// The look of the scene, kept once for everybody: 0 saves it, 1 brings it back.
void save_restore_draw_params(int mode);
/// Brings the look back when it ends, and leaves alone what is kept for everybody.
class KeptLook {
 public:
  KeptLook();
  ~KeptLook();
  KeptLook(const KeptLook&) = delete;
  KeptLook& operator=(const KeptLook&) = delete;
};

void register_draw_params();

}  // namespace vortikal
