#pragma once

namespace vortikal {

/// Appends a copy of a component with everything that belongs to it, moved by `dofx`, `dofy` and `dofz`; false after a
/// message.
bool duplicate_component(int component);

void register_duplicate();

}  // namespace vortikal
