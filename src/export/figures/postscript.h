#pragma once

#include <string>

#include "command/command.h"

namespace vortikal {

/// Writes the present view as one page of Encapsulated PostScript. The mode word "broken" asks for a broken surface;
/// while beads or cylinders are shown it is the length into which cylinders are cut. A label is printed on every shaded
/// patch. True when the file stands; else there was a message.
bool psout(const std::string& name, const std::string& mode_word = {}, const std::string& label = {});
void psout_command(const CommandWords& line);

/// The label of knot tables that is printed with figures; its numbers are the parameters nmnum, nmsp and nmsb. With n =
/// 0 off, n = 2 crossings and lower number, n = 3 crossings, upper and lower number.
void set_knot_number_label(int a, int b, int c, int n);

}  // namespace vortikal
