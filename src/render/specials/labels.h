#pragma once

namespace vortikal {

/// Registers the special item `labels`: numbers of beads and components, as `label-mode` chooses them.
void register_labels();

}  // namespace vortikal
