#pragma once

#include <string_view>

#include "command/command.h"
#include "core/files.h"

namespace vortikal {

/// A setting of the interface that outlives the program. `guipref WORD ...` sets it; at the exit `write` adds the line
/// that brings it back, or nothing for the start value.
struct InterfacePreference {
  std::string_view word;
  void (*set)(const CommandWords& line) = nullptr;  ///< word(1) is the word
  void (*write)(std::string& lines) = nullptr;
};
void register_interface_preference(const InterfacePreference& preference);

/// Makes the preferences folder and the user's start-up file where they are missing.
void open_preferences_folder();
/// Runs the start-up files of the installation, the user and the current folder.
void run_startup_files();
/// Runs what the user's preferences folder remembers about the windows.
/// The layout and the panel's memo are left out unless all windows are there.
void run_interface_preferences(bool all_windows);
/// True while these lines run.
bool restoring_preferences();
void register_preference_commands();

}  // namespace vortikal
