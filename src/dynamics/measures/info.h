#pragma once

#include <string>
#include <string_view>

#include "command/command.h"
#include "core/hooks.h"

namespace vortikal {

/// Appends the components of a VECT file to the link without `knot_changed`. Gets the text behind its first line; false
/// after a message, and the link may then hold a part of it.
bool read_vect_file(std::string_view text);
/// Whether the last VECT file brought colours of its own.
bool vect_supplied_colours();

/// The summary that `info` prints, each line behind the prefix; the style "short" is one line of numbers.
std::string tube_statistics(std::string_view style, std::string_view prefix);

/// The label of knot tables that is printed with figures. Its numbers are the parameters nmnum, nmsp and nmsb.
bool knot_number_label_on();
/// With n = 0 off, n = 2 crossings and lower number, n = 3 crossings, upper and lower number.
void set_knot_number_label(int a, int b, int c, int n);

/// What `coords` does in graph mode.
extern Slot<void(const CommandWords&)> list_graph;

void register_info_commands();
void register_name_commands();

}  // namespace vortikal
