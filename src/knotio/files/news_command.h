#pragma once

namespace vortikal {

/// `getnews`: the steps of a lattice knot as letters.
void register_news_command();

}  // namespace vortikal
