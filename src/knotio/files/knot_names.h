#pragma once

namespace vortikal {

/// The command `name`, for the link and its components, and `nload`.
void register_name_commands();

}  // namespace vortikal
