#pragma once

#include <string>
#include <vector>

namespace vortikal {

/// What one topic of the help shows to type.
struct HelpExamples {
  std::string topic;               ///< its first name
  std::vector<std::string> lines;  ///< "> " in the help: they work in this order, beginning with a trefoil
  std::vector<std::string> forms;  ///< ": " in the help: they need a file of the user's, a device or another program
};
/// All topics of the installation's help, in the order of its files.
std::vector<HelpExamples> help_examples();

}  // namespace vortikal
