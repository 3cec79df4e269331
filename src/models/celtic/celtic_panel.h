#pragma once

namespace vortikal {

/// The page of the control panel beside the Celtic window.
void register_celtic_panel();

}  // namespace vortikal
