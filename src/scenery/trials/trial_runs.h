#pragma once

#include "command/command.h"

namespace vortikal {

/// `test data`: random unknots in a sphere, measured one after another, a row of a data file for each.
///   data              tells the settings
///   data NAME         opens NAME.csv; `data close` closes it
///   data run N        makes N trials
///   data N R V        segments, radius of the sphere, directions of view for each measure
void data_test(const CommandWords& line);

}  // namespace vortikal
