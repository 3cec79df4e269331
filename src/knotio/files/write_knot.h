#pragma once

#include <string>
#include <string_view>

namespace vortikal {

/// The body of the command `save`, with its name forms. The format is one of its words or numbers; empty: the name's
/// extension decides, or else the parameter `sformat`. False after a message, and an old file is as it was.
bool save_knot_file(const std::string& name, std::string_view format = "", bool append = false);

void register_save();

}  // namespace vortikal
