#pragma once

namespace vortikal {

/// Registers `exhibit`, for shows that run by themselves until a visitor moves the mouse, and `abcd`.
void register_exhibit_commands();

}  // namespace vortikal
