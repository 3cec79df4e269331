#pragma once

#include "command/command.h"

namespace vortikal {

// Trials of links as values and of their files. word(0) is the word of the trial.

/// "a" and "b" keep the link as start and end; a number, or two for a fraction, loads the state between them.
void tween_test(const CommandWords& line);
/// Opens two rings of a Brunnian link, writes it with notes to a file and empties the link.
void save_knot_test();
/// Loads that file.
void bknot_test();
/// Shows open pieces with their labels and tries whether they can be joined; the link stays in pieces.
void join_pieces_test();

}  // namespace vortikal
