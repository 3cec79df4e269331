#pragma once

#include <string>

namespace vortikal {

/// Builds the knots of a file of DT codes one after another, a knot in each idle moment, and shows how many give their
/// code back without running through themselves. A line holds two numbers, such as crossings and place in the table,
/// and the code: "  3  1 4 6 2".
void diagram_test_start(const std::string& name);

}  // namespace vortikal
