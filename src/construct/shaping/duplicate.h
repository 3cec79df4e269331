#pragma once

namespace vortikal {

/// `duplicate` copies components with everything that belongs to them, moved by `dofx`, `dofy` and `dofz`.
void register_duplicate();

}  // namespace vortikal
