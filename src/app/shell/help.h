#pragma once

#include <string>

namespace vortikal {

/// Shows what the installation's help texts say about a command, a parameter or another subject; for an empty word the
/// list of all subjects.
void show_help_topic(const std::string& word);
/// Shows what a page of the control panel does, and what all pages have.
void show_cpanel_help(const std::string& page);
/// Whether the help texts name this word as a subject.
bool has_help_topic(const std::string& name);
void register_help_command();

}  // namespace vortikal
