#pragma once

#include <string>
#include <string_view>

namespace vortikal {

/// What follows this option of this command is never shown or kept.
void register_secret_option(std::string_view command, std::string_view option);
/// A typed line as it may be shown and kept.
std::string without_secrets(std::string_view line);

}  // namespace vortikal
