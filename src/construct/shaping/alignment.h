#pragma once

namespace vortikal {

/// `align`: turns the link so that a part of it lies along the axes.
void register_alignment_command();

}  // namespace vortikal
