#pragma once

#include <string>

#include "dynamics/measures/crossings.h"

namespace vortikal {

/// The code that `dowker` prints: the DT code, or the extended Gauss code after `dowker -compute gauss`.
enum class KnotCode { Dowker, Gauss };
KnotCode knot_code();
void set_knot_code(KnotCode code);

/// The present code of the link in the present projection, without a word on the console; empty when the link is not
/// fit for it. The summary is "3 crossings   writhe 3" in the form "%d crossing%c   writhe %d".
std::string dowker_code_string(std::string* summary = nullptr);
/// The same with the code shown on the console.
std::string dowker_code_into();
/// Bridges of the diagram in the present projection; no data recording.
int dowker_code_for_bridges();

/// Writhe of the present projection, silently; 0 after a message when the link is not fit for it.
int projection_writhe();
/// The unsigned total of the last `lnknum` table and the result of the last `writhe`.
int last_linking_total();
int last_writhe();

/// Numbers the passages in the order of a walk along all components.
void label_passages(XingList& list);

void register_knot_code_commands();

}  // namespace vortikal
