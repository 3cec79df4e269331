#pragma once

#include <span>
#include <string_view>

#include "command/command.h"

namespace vortikal {

/// An option of the command `clk`. It gets the line from its own word on, so that word(1) is its first argument.
struct ClkOption {
  std::string_view word;
  CommandHandler run;
};
using ClkOptions = std::span<const ClkOption>;

ClkOptions clk_loading_options();
ClkOptions clk_run_options();            ///< batches of moves, the search for short knots
ClkOptions clk_report_options();         ///< measures and checks
ClkOptions clk_chance_options();         ///< fugacity, method, limits, frozen edges
ClkOptions clk_site_options();           ///< obstacles and how they are shown
ClkOptions clk_recombination_options();  ///< clasps, parallel sites, recombination

void register_clk_commands();
void register_lattice_site_display();
void register_eqclass_commands();
void register_lattice_panel();

}  // namespace vortikal
