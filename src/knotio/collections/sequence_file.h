#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/bytes.h"
#include "knotio/objects/knot.h"

namespace vortikal {

/// A file that holds many knots one behind the other, in one of six formats. Their components have no colours.
class SequenceFile {
 public:
  /// Finds the format out.
  explicit SequenceFile(std::string content);
  SequenceFile(const SequenceFile&) = delete;
  SequenceFile& operator=(const SequenceFile&) = delete;

  std::string_view format() const;  ///< "text cubic lattice sequence"
  bool on_lattice() const;
  bool holds_short_paths() const;
  /// Nothing at the end, where it says so, and after a message for damaged data. What then follows can be tried unless
  /// the sequence has ended.
  std::optional<Knot> next();
  /// The next two knots as one link, the second one first.
  std::optional<Knot> next_pair();
  /// Whole knot files hold more than a `Knot` does, so they can be had as they are.
  bool holds_knot_files() const;
  std::optional<std::string_view> next_knot_file();
  /// Ends the sequence with a message, for one of them that can't be read.
  std::nullopt_t bad_knot_file();
  bool ended() const { return ended_; }

 private:
  struct Format;
  static const Format kFormats[];
  const Format* find_format() const;

  std::optional<Knot> sequence_read_cube();
  std::optional<Knot> sequence_read_native();
  std::optional<Knot> sequence_read_3d();
  std::optional<Knot> sequence_read_wexa();
  std::optional<Knot> sequence_read_short_path();
  std::optional<Knot> sequence_read_lattice_text();
  std::nullopt_t end();
  std::nullopt_t end_silently();
  std::nullopt_t damaged(const std::string& message, bool ends = true);
  std::string_view word();  ///< up to the next blank; empty at the end
  std::string_view line();
  std::optional<int> whole_number();  ///< ends the sequence when none follows

  std::string content_;
  ByteReader in_;
  const Format* format_;
  bool ended_ = false;
};

/// How many numbers a line of a text may have.
extern int sequence_value_limit;

}  // namespace vortikal
