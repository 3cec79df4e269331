#pragma once

#include <string>

namespace vortikal {

/// Tells the user something that there is nothing to choose about: with the labels "OK" and another one as a plain
/// message (true), else as an alert.
bool alert_dialog(const std::string& text, const std::string& first_label, const std::string& second_label);

void register_panel_commands();

}  // namespace vortikal
