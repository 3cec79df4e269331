#pragma once

namespace vortikal {

/// Registers `Fun`, which gives the link a look by chance and now and then plays a short scene.
void register_fun_command();

}  // namespace vortikal
