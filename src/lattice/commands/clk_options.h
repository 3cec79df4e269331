#pragma once

#include <span>

#include "command/options.h"

namespace vortikal {

/// Options of the command `clk`. Each gets the line from its own word on, so that word(1) is its first argument.
using ClkOptions = std::span<const OptionWord<>>;

ClkOptions clk_loading_options();
ClkOptions clk_run_options();            ///< batches of moves, the search for short knots
ClkOptions clk_report_options();         ///< measures and checks
ClkOptions clk_chance_options();         ///< fugacity, method, limits, frozen edges
ClkOptions clk_site_options();           ///< obstacles and how they are shown
ClkOptions clk_recombination_options();  ///< clasps, parallel sites, recombination

void register_clk_commands();
void register_lattice_site_display();
void register_lattice_marks();
void register_eqclass_commands();

}  // namespace vortikal
