#pragma once

namespace vortikal {

/// Switches of the reciprocal masses in `link.rmass`.
struct MassSwitches {
  bool on = false;      ///< beads move by their r-mass
  bool jitter = false;  ///< so do random moves
  bool save = false;    ///< knot files hold the r-masses
};
extern MassSwitches mass_switches;

void register_mass_commands();

}  // namespace vortikal
