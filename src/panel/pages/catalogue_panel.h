#pragma once

namespace vortikal {

/// The page of knots with many beads. It stays empty where their files are not installed.
void register_catalogue_panel();

}  // namespace vortikal
