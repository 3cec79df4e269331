#pragma once

#include <string>

#include <gtest/gtest.h>

namespace vortikal {

/// The whole program without graphics, in a fresh folder. Tests type lines and read the answers.
class Session : public ::testing::Test {
 protected:
  Session();
  ~Session() override;

  /// Types the lines one by one and gives back all that they print.
  static std::string type(const std::string& lines);
  /// What a parameter holds.
  static double parameter(const std::string& name);
  static void write_file(const std::string& name, const std::string& content);
  static std::string read_file(const std::string& name);  ///< empty when there is none

 private:
  std::string old_folder_, folder_;
};

}  // namespace vortikal
