#pragma once

#include <map>
#include <optional>
#include <string>

namespace vortikal {

/// An axiom, rules that replace its characters by strings, and how a turtle walks the result, in degrees.
struct LSystem {
  std::string axiom;
  double delta = 60, alpha = 90;
  int limit = 1'222'333;  ///< the most characters of a generation
  std::map<char, std::string> rules;
};

/// The axiom after so many generations; nothing when one exceeds the limit, or when the user stops it.
std::optional<std::string> lsystem_rewrite(const LSystem& system, int generations);

/// What the program asks of the constructor "lsys", in its first argument. The second is kConstructorCaller.
enum LsystemRequest {
  kTwoPasses = 1,     ///< the L-system comes in a file, which the first run asks for
  kDebugging = 2,     ///< says more
  kWalkFromFile = 4,  ///< draws the lattice walk in a file
  kRandomWalk = 8,    ///< draws a random lattice walk of so many steps that avoids itself
};

/// `lsystem`.
void register_lsystem_command();

}  // namespace vortikal
