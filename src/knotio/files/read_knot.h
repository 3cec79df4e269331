#pragma once

#include <string>
#include <string_view>

namespace vortikal {

/// The body of the command `load`, with its name forms. Options: "combine" adds to the link, "osum" then joins two
/// components to their sum. False after a message: the link is empty then and a step of `undo` away, or with an option
/// it is as it was.
bool load_knot_file(const std::string& name, std::string_view option = "");
/// The same for what a file would hold.
bool load_knot_text(std::string_view content, std::string_view option = "");
/// For one knot of many: all that the file holds comes into the link, but there is no step of `undo`, no message of
/// success and no fitting.
bool show_knot_file(std::string_view content, bool combine = false);

void register_load();

}  // namespace vortikal
