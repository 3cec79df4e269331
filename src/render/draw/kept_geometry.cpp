#include "render/draw/kept_geometry.h"

#include <algorithm>

#include "core/program.h"
#include "render/draw/primitives.h"

namespace vortikal {

void KeptGeometry::draw(int component, const Fingerprint& fingerprint, const std::function<void()>& emit) {
  if (!program.graphics || !(pfun == default_primitives())) return emit();
  if (component >= int(pieces_.size())) pieces_.resize(component + 1);
  used_ = std::max(used_, component + 1);
  Piece& piece = pieces_[component];
  if (piece.fingerprint == fingerprint.value()) return piece.list.draw(emit);
  piece.fingerprint = fingerprint.value();
  piece.list.invalidate();
  emit();
}

void KeptGeometry::trim(int components) {
  for (; used_ > components; --used_) {
    Piece& piece = pieces_[used_ - 1];
    piece.fingerprint = 0;
    piece.list.invalidate();
    piece.list.draw([] {});
  }
}

}  // namespace vortikal
