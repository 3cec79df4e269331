#pragma once

#include <string>

namespace vortikal {

/// Writes the present view as one page of Encapsulated PostScript. The mode word "broken" asks for the broken surface, a
/// label is drawn on every patch. True when the file stands; else there was a message.
bool psout(const std::string& name, const std::string& mode_word = {}, const std::string& label = {});

}  // namespace vortikal
