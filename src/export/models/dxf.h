#pragma once

#include "command/command.h"
#include "core/vector.h"

namespace vortikal {

class OutputFile;

/// The command `pfdxf` [NAME [broken]]: every quad of the surface becomes a DXF 3DFACE.
void pfdxf(const CommandWords& line);
/// A vertex of a DXF polyline; the flags are those of its group 70.
void write_dxf_vertex(OutputFile& file, const Vector3& p, int flags);
/// Copies a file of the installation as the head of a DXF file; false after a message.
bool write_dxf_head(OutputFile& file, const char* name);

void register_dxf_export();

}  // namespace vortikal
