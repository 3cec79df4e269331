#pragma once

#include <optional>
#include <string>

namespace vortikal {

struct WavSound {
  std::string samples;  ///< 16 bits each, least significant byte first
  int rate = 0;         ///< Hz
};
/// Reads a sound of one channel in 16-bit PCM; nothing after a message.
std::optional<WavSound> wav_read(const std::string& name);

/// The command `oal`: sounds that stand in the scene or ride on beads, heard from where the listener is.
void register_oal_commands();

}  // namespace vortikal
