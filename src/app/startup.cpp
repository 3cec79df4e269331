#include "app/startup.h"

#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <iostream>

#include "app/modules.h"
#include "app/timers.h"
#include "command/command.h"
#include "command/parameters.h"
#include "command/reset.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/program.h"

namespace vortikal {

namespace fs = std::filesystem;

std::string find_vortikal_home() {
  if (const char* named = std::getenv("VORTIKAL_HOME"); named && *named) return named;
  std::error_code error;
  for (fs::path folder = fs::read_symlink("/proc/self/exe", error).parent_path(); !folder.empty(); folder = folder.parent_path()) {
    for (const char* place : {"home", "share/vortikal"})
      if (fs::exists(folder / place / "colours.txt", error)) return (folder / place).string();
    if (folder == folder.parent_path()) break;
  }
  return ".";
}

void start_program_core() {
  register_all_modules();
  char host[256] = "";
  ::gethostname(host, sizeof host - 1);
  const char* named_host = std::getenv("HOSTNAME");
  program.host = named_host ? named_host : host;
  program.host = program.host.substr(0, program.host.find('.'));
  const char* user_home = std::getenv("HOME");
  const char* user = std::getenv("USER");
  program.user = user ? user : "";
  program.preferences = std::string(user_home ? user_home : ".") + "/.Vortikal";
  program.home = find_vortikal_home();
  seed_random(int(std::time(nullptr) ^ (::getpid() << 16)));
  allocate_beads(20000);
  allocate_components(1022);
  reset_all();
  execute_command("colour init");
}

void run_standard_input() {
  std::string line;
  while (program.running && std::getline(std::cin, line)) {
    execute_typed_line(line);
    run_due_commands();
    std::fflush(stdout);
  }
}

}  // namespace vortikal
