#pragma once

namespace vortikal {

/// Writhe of the present projection, silently; 0 after a message when the link is not fit for it.
int projection_writhe();
/// The unsigned total of the last `lnknum` table and the result of the last `writhe`.
int last_linking_total();
int last_writhe();

void register_linking_commands();

}  // namespace vortikal
