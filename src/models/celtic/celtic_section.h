#pragma once

namespace vortikal {

/// Celtic designs are saved with the link: regular grids by their size, others cell by cell.
void register_celtic_section();

}  // namespace vortikal
