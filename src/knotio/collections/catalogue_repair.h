#pragma once

namespace vortikal {

/// `cat fix`: finds out by trying which mirror images and reversals bring an entry of the knot table into its standard
/// form, and keeps them in a small file of the folder op.
void register_cat_commands();

}  // namespace vortikal
