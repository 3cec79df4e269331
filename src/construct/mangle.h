#pragma once

#include <string_view>

namespace vortikal {

/// A crankshaft move: an arc of a random component turns about the line between its ends, by at most this angle in
/// radians. Takes no undo step.
void mangle_knot_once(double most);

/// Lays the link into the xy plane and lifts the strands at its crossings: over for each 'o' in the word, under for
/// other letters, and in turn once the word is used up. False after a message.
bool alternate_crossings(std::string_view word);

/// `mangle` and `alternate`.
void register_mangle_commands();

}  // namespace vortikal
