#pragma once

namespace vortikal {

/// Registers `fog`, in which the far parts of the scene fade away.
void register_fog();

}  // namespace vortikal
