#pragma once

#include <string>

namespace vortikal {

/// Writes the tubes of the link as a Wavefront OBJ file, with materials when these are switched on.
bool exportOBJ(const std::string& name);
/// The same into a text. The plain form is for reading back: the number of vertices, then lines without "v", indices
/// from 0.
bool exportOBJ(std::string& out, bool plain_text);
void register_obj_export_commands();

}  // namespace vortikal
