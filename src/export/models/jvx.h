#pragma once

namespace vortikal {

/// The command `jvxout`: tubes, cylinders and beads, whatever is shown, as a JavaView model.
void register_jvx_export();

}  // namespace vortikal
