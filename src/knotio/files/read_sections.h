#pragma once

#include <string_view>

#include "core/bytes.h"

namespace vortikal {

/// What a knot file begins with.
inline constexpr std::string_view kKnotFileMagic = "Vortikal 1.0";

/// Where the sections of a file go. This one passes over them all.
class SectionTarget {
 public:
  virtual ~SectionTarget() = default;
  /// Asked before the length of a section is read.
  virtual bool wants(std::string_view /*tag*/) { return false; }
  /// Gets the sections that it wants, and "endf" last. False makes the reading fail.
  virtual bool take(std::string_view /*tag*/, ByteReader& /*payload*/) { return true; }
  /// Why the file can't be cut into sections, as `report_message` takes it.
  virtual void complain(std::string_view message);
  /// Gets a reader of its own that stands before the next tag.
  virtual void look_ahead(ByteReader) {}
};

/// Reads a knot file from within its first line to right behind "endf".
bool read_sections(ByteReader& in, SectionTarget& target);
/// Appends what a knot file holds to the link and to `load_state`. False after a message; the link may then hold a
/// part.
bool read_sections(std::string_view file);

}  // namespace vortikal
