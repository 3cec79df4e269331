#pragma once

#include "core/vector.h"

namespace vortikal {

/// The functions through which tube and surface geometry is emitted: OpenGL calls by default, replaced by exporters and
/// drawing functions. Without graphics the defaults do nothing, and no GL call is made.
struct PrimitiveTable {
  void (*normal)(const Vector3&);
  void (*vertex)(const Vector3&);
  void (*begin_polygon)();
  void (*end_polygon)();
  void (*begin_quad)();
  void (*end_quad)();
  void (*begin_lines)();
  void (*end_lines)();
  void (*begin_closedline)();
  void (*end_closedline)();
};
/// The hooks in use, and the ones that never change.
extern PrimitiveTable pfun;
const PrimitiveTable& default_primitives();

void do_nothing();
void do_nothing_with_vect(const Vector3&);

}  // namespace vortikal
