#pragma once

#include <string>
#include <string_view>

#include "command/command.h"

namespace vortikal {

// What `load` and `save` have in common.

/// "knot" or "link" for messages; empty without components.
std::string knot_or_link_word();
/// "&NAME" becomes the path in the preferences folder; false after a message.
bool expand_prefs_path(std::string& name);
/// A name like "frame%04d.raw" gets the iteration count; false after a message.
bool fill_in_iteration(std::string& name);

/// The names of the last ten saves, 0 for the newest; empty when there was none.
std::string recent_saved_name(int n);
void remember_saved_name(const std::string& name);
/// Empty while there is none.
extern std::string last_loaded_name;
/// Where the link came from; empty when it was made in another way.
extern std::string link_file_name;
/// After an edit that may have made another knot: "7.4" isn't its name any longer, while the user's own one stays.
void forget_knot_type();
/// What says which knot the link is. It goes with the shape when the link takes another one.
struct KnotTitle {
  std::string name, file;
  int numerator = 0, denominator = 0;  ///< of a rational knot
  bool operator==(const KnotTitle&) const = default;
};
KnotTitle knot_title();
void set_knot_title(const KnotTitle& title);

/// Names that begin with '-', '\', '|' or a single '.' mean copies in memory, unless `load internal 0` said no. Takes
/// that letter off. "./" begins a path.
bool take_snapshot_name(std::string_view& name);
/// Carries out `load internal N` and `save internal N`; false for another line.
bool internal_switch(const CommandWords& line);

}  // namespace vortikal
