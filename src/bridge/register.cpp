/*
 * Gathers the registration functions of the bridge's command modules behind one call and runs them
 * in a fixed order; a further module joins by having its own function added to this list and its
 * header included.
 */
#include "app/modules.h"
#include "bridge/lua_hooks.h"
#include "bridge/midi.h"
#include "bridge/notify.h"
#include "bridge/osc.h"
#include "bridge/plugins.h"
#include "bridge/procomp.h"
#include "bridge/shared_memory.h"
#include "bridge/small_commands.h"
#include "bridge/sound.h"
#include "bridge/sound_sources.h"
#include "bridge/speech.h"

namespace vortikal {

void register_bridge_modules() {
  register_lua_commands();
  register_misc_commands();
  register_sound_commands();
  register_say_commands();
  register_osc_commands();
  register_notify_commands();
  register_play_commands();
  register_plugin_commands();
  register_procomp_commands();
  register_oal_commands();
  register_shared_memory_command();
}

}  // namespace vortikal
