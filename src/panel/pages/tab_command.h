#pragma once

namespace vortikal {

/// `tab` gives tabs other names and pages. The page LUA has ten sliders for scripts, which `luaslider` names.
void register_tab_commands();

}  // namespace vortikal
