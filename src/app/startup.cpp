#include "app/startup.h"

#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <ctime>
#include <filesystem>

#include "app/display.h"
#include "app/loop.h"
#include "app/modules.h"
#include "app/timers.h"
#include "app/view_window.h"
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

int run_program_with(const std::vector<std::string>& options) {
  start_program_core();
  bool graphics = true, standard_input = false;
  for (const std::string& option : options) {
    if (option == "-nographics") graphics = false;
    if (option == "-stdin") standard_input = true;
  }
  if (graphics && !open_view_window()) {
    std::fputs("There is no display with OpenGL. Commands are read from standard input.\n", stderr);
    graphics = false;
  }
  run_main_loop(standard_input || !graphics);
  exit_program(0);
}

}  // namespace vortikal
