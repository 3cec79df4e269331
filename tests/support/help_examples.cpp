/*
 * Reads the files in the help folder and gathers their marked lines by topic.
 */
#include "support/help_examples.h"

#include <filesystem>
#include <fstream>
#include <set>

#include "app/startup.h"

namespace vortikal {

namespace fs = std::filesystem;

std::vector<HelpExamples> help_examples() {
  // The set sorts the paths, as a directory is listed in no fixed order.
  const std::set<fs::path> files(fs::directory_iterator(find_Vortikal_home() + "/help"), {});
  std::vector<HelpExamples> topics;
  for (const fs::path& path : files) {
    std::ifstream file(path);
    for (std::string line; std::getline(file, line);) {
      // In "# knot, k" the comma is at 6 and 4 characters are taken; without one, all the rest.
      if (line.starts_with("# ")) topics.emplace_back().topic = line.substr(2, line.find(',') - 2);
      if (line.starts_with("> ")) topics.back().lines.push_back(line.substr(2));
      if (line.starts_with(": ")) topics.back().forms.push_back(line.substr(2));
    }
  }
  return topics;
}

}  // namespace vortikal
