#pragma once

namespace vortikal {

/// The view window shows the tangles of the stack, the newest at the bottom right.
void tcalc_view_enter();
void tcalc_view_leave();
void show_tangle_stack();
/// Shows the stack and applies an operator of the calculator.
void tcalc_button_op(int character);

void register_calculator_view();

}  // namespace vortikal
