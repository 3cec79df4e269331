#pragma once

namespace vortikal {

/// Starts the synthesiser anew; without it, notes are silent.
void midi_init();
void midi_close();
/// Sounds until the same note comes again; a velocity of 0 ends it.
void midi_note(int note, int velocity);
/// The note that tells of a success.
void midi_note_default();

void register_play_commands();

}  // namespace vortikal
