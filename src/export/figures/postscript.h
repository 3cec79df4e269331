#pragma once

#include <string>

#include "command/command.h"

namespace vortikal {

/// Writes the present view as one page of Encapsulated PostScript. The mode word "broken" asks for a broken surface;
/// while beads or cylinders are shown it is the length into which cylinders are cut. A label is printed on every shaded
/// patch. True when the file stands; else there was a message.
bool psout(const std::string& name, const std::string& mode_word = {}, const std::string& label = {});
void psout_command(const CommandWords& line);

}  // namespace vortikal
