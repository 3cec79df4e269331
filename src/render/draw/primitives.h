#pragma once

#include "core/vector.h"

namespace vortikal {

/// The functions through which tube and surface geometry is emitted: OpenGL calls by default, replaced by exporters and
/// drawing functions. Without graphics the defaults do nothing, and no GL call is made.
struct PrimitiveTable {
  void (*normal)(const Vector3&) = nullptr;
  void (*vertex)(const Vector3&) = nullptr;
  void (*begin_polygon)() = nullptr;
  void (*end_polygon)() = nullptr;
  void (*begin_quad)() = nullptr;
  void (*end_quad)() = nullptr;
  void (*begin_lines)() = nullptr;
  void (*end_lines)() = nullptr;
  void (*begin_closedline)() = nullptr;
  void (*end_closedline)() = nullptr;
  bool operator==(const PrimitiveTable&) const = default;
};
/// The hooks in use, and the ones that never change.
extern PrimitiveTable pfun;
const PrimitiveTable& default_primitives();
/// Hooks that emit nothing.
const PrimitiveTable& no_primitives();

/// A straight line, on the screen or wherever the hooks send it.
void emit_line(const Vector3& a, const Vector3& b);

void do_nothing();
void do_nothing_with_vect(const Vector3&);

}  // namespace vortikal
