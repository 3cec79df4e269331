#pragma once

namespace vortikal {

/// Which windings count as inside the flat, filled picture behind the link: 0 odd, 1 not 0, 2 positive, 3 negative,
/// 4 two or more.
void set_tessellation_mode(int rule);

/// The filled picture (`mode E`), anchors (a), ends of open components (k) and clusters (C); the special item
/// `cofmass`.
void register_marker_layers();

}  // namespace vortikal
