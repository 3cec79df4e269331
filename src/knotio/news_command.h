#pragma once

#include <string>
#include <string_view>

namespace vortikal {

/// The smallest of all texts that a lattice knot gives: turned in every way, read in both directions, from every bead.
std::string smallest_news(std::string_view news, bool closed);

/// `getnews`: the steps of a lattice knot as letters.
void register_news_command();

}  // namespace vortikal
