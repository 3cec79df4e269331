#pragma once

namespace vortikal {

class OutputFile;

/// The file of the drawing functions raw and optik, which write the quads of every drawing to it. Whoever selects one
/// of them sets it first.
extern OutputFile* fp_output;

/// The commands `vertex`, `psdl` and `lobjout`.
void register_surface_export_commands();

}  // namespace vortikal
