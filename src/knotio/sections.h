#pragma once

#include <string_view>

#include "core/bytes.h"

namespace vortikal {

/// One kind of section of a knot file that belongs to another module. The reader gets just the payload and answers
/// false to make the load fail. The writer writes whole sections, tag and length included, through `begin_section`, or
/// nothing.
struct KnotSection {
  std::string_view tag;  ///< four letters
  bool (*read)(ByteReader& payload) = nullptr;
  void (*write)(ByteWriter& out) = nullptr;
};
/// Sections are written in the order of `place`: below 100 before the components, from 100 on behind them.
void register_knot_section(const KnotSection& section, int place);
void write_section(ByteWriter& out, std::string_view tag, std::string_view payload);

}  // namespace vortikal
