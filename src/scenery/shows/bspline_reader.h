#pragma once

#include "command/command.h"

namespace vortikal {

// The options of `spline` that read curves from OBJ files. What the last file held is kept to be looked at.

/// `spline load FILE [NAME]`.
void spline_read_obj(const CommandWords& line);
/// `spline maxsize [N]`: how many vertices, knots and control points a file may have.
void set_spline_maximum(const CommandWords& line);
/// `spline _p V ...` and `spline _c V ...`: what the lines "parm u" and "curv" of a file hold.
void spline_obj_add_parm(const CommandWords& line);
void spline_obj_add_curv(const CommandWords& line);
/// `spline -v`, `-c` and `-p`.
void spline_list_obj_vertices(const CommandWords& line);
void spline_list_obj_indices(const CommandWords& line);
void spline_list_obj_parms(const CommandWords& line);

}  // namespace vortikal
