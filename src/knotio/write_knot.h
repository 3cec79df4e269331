#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace vortikal {

/// The body of the command `save`, with its name forms. The format is one of its words or numbers; empty: the name's
/// extension decides, or else the parameter `sformat`. False after a message, and an old file is as it was.
bool save_knot_file(const std::string& name, std::string_view format = "", bool append = false);
/// What the file would hold: the link in a format of sections; nothing after a message.
std::optional<std::string> knot_file_content(int format);

void register_save();

}  // namespace vortikal
