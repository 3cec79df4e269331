#pragma once

namespace vortikal {

/// The page beside the view while the user draws a link.
void register_sketch_page();

}  // namespace vortikal
