#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace vortikal {

/// Makes a file with the help of an outside program. That writes into the scratch folder, so an old file stays until
/// the new one is whole, and the user's name is never read as a pattern. `convert` gets the path that the result shall
/// have; more files may begin with that path. A good result is not empty and begins with `magic`. False after a
/// message.
bool write_converted_file(const std::string& name, const char* kind, std::string_view magic,
                          const std::function<bool(const std::string& scratch)>& convert);

}  // namespace vortikal
