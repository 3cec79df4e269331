#pragma once

#include <memory>

namespace vortikal {

/// The look of the scene, kept once for everybody: 0 saves it, 1 brings it back.
void save_restore_draw_params(int mode);
/// The look as it is now, for one owner: what is kept for everybody is left alone.
class SavedLook {
 public:
  SavedLook();
  void put_back() const;

 private:
  struct DrawParams;
  std::shared_ptr<const DrawParams> values_;
};
/// Brings the look back when it ends.
class KeptLook {
 public:
  KeptLook() = default;
  ~KeptLook() { look_.put_back(); }
  KeptLook(const KeptLook&) = delete;
  KeptLook& operator=(const KeptLook&) = delete;

 private:
  SavedLook look_;
};

void register_draw_params();

}  // namespace vortikal
