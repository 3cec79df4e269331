#pragma once

namespace vortikal {

/// The command `deform`: the frames between the link and a shape that is stored or lies in a file.
void register_deform_command();

}  // namespace vortikal
