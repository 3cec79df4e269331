/*
 * Gives a test a temporary folder as its working folder and HOME, with the program reset in it,
 * and takes the folder away afterwards. Relative names given to write_file and read_file land
 * there, because the working folder belongs to the whole process.
 */
#include "support/session.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "app/startup.h"
#include "command/command.h"
#include "command/parameters.h"
#include "core/files.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"

namespace vortikal {

namespace fs = std::filesystem;

Session::Session() : old_folder_(fs::current_path()) {
  std::string folder = fs::temp_directory_path() / "vortikal-test-XXXXXX";
  folder_ = ::mkdtemp(folder.data());
  fs::current_path(folder_);
  ::setenv("HOME", folder_.c_str(), 1);
  // A function-local static is set once per process, so later sessions find the program running
  // and rely on the lines below for a fresh start.
  static const bool started = (start_program_core(), true);
  (void)started;
  program.preferences = folder_ + "/.Vortikal";
  type("delete all\nmeta -init\nreset");
  link.name.clear();
  seed_random(1);
}
Session::~Session() {
  // Moves out first, since remove_all deletes the folder just left.
  fs::current_path(old_folder_);
  fs::remove_all(folder_);
  remove_temporary_folder();
}

std::string Session::type(const std::string& lines) {
  const OutputCapture capture;
  std::istringstream stream(lines);
  for (std::string line; std::getline(stream, line);) execute_typed_line(line);
  return capture.text();
}
double Session::parameter(const std::string& name) {
  return param_get(*find_parameter(name));
}
void Session::write_file(const std::string& name, const std::string& content) {
  std::ofstream(name, std::ios::binary) << content;
}
std::string Session::read_file(const std::string& name) {
  std::ostringstream content;
  content << std::ifstream(name, std::ios::binary).rdbuf();
  return content.str();
}

}  // namespace vortikal
