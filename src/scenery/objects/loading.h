#pragma once

#include <string>

#include "command/command.h"
#include "core/vector.h"

namespace vortikal {

/// `scenery object NAME ...`: at the origin; WORD N at a bead, component or text; "mbead" T1 T2 between two points of
/// the knot; X Y Z; X Y Z W in four dimensions. False after a message.
bool scenery_load_object(const CommandWords& line);
/// `scenery viewport NAME X Y`.
void scenery_load_in_viewport(const CommandWords& line);
bool scenery_load_object_at(const std::string& name, const Vector3& at);
/// `scenery knot GROUP ...`; the relative form counts from where the group stands.
void scenery_add_group_object(const CommandWords& line, bool relative);
/// `scenery file PATH`.
void scenery_load_eobj_file(const std::string& path);
/// Adds an object from the text of such a file.
void scenery_add_eobj_from_string(const std::string& text);
/// `scenery save FILE TITLE`.
void scenery_save_eobj(const CommandWords& line);

/// The next load reads its file again; also forgets the resident model.
void scenery_forget_loaded();
/// Only the first of these.
void scenery_forget_last_file();

}  // namespace vortikal
