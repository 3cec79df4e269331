#pragma once

#include <string_view>

namespace vortikal {

// The tangle calculator: every character is an operator on the stack of tangles.

/// The view shows the stack in place of the link.
extern bool interactive_tc;

/// Applies one character; false when it was refused.
bool execute_tc_command(char c);
/// Runs an expression. Unless it says otherwise, its result is closed and becomes the link.
void tangle_evaluate(std::string_view expression);
/// The same for one that the program wrote: its digits are numbers, also where the user has a template under them.
void evaluate_own_expression(std::string_view expression);
/// Pushes p/q. False after a message.
bool construct_rational_tangle(int p, int q);
/// Takes the measures of tangles from the parameters.
void tangle_load_geometry_settings();

}  // namespace vortikal
