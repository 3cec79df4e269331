#pragma once

namespace vortikal {

/// Whether so many of the newest tangles can be copied; false after a message.
bool tangles_fit_link(int count);
/// The link becomes these tangles, which leave the stack. The result of a template isn't centred.
void copy_tangles_to_arena(int count, bool from_template = false);

}  // namespace vortikal
