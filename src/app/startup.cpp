#include "app/startup.h"

#include <csignal>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <optional>
#include <random>

#include <fcntl.h>
#include <malloc.h>
#include <pwd.h>
#include <unistd.h>

#include "app/modules.h"
#include "app/options.h"
#include "app/shell/command_window.h"
#include "app/shell/display.h"
#include "app/shell/loop.h"
#include "app/shell/preferences.h"
#include "app/shell/shell_options.h"
#include "app/shell/timers.h"
#include "app/shell/view_window.h"
#include "app/shell/windows.h"
#include "bridge/peers/shared_memory.h"
#include "command/command.h"
#include "command/reset.h"
#include "core/files.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/time.h"

namespace vortikal {

namespace fs = std::filesystem;

std::string find_Vortikal_home() {
  if (const char* named = std::getenv("VORTIKAL_HOME"); named && *named) return named;
  std::error_code error;
  for (fs::path folder = fs::read_symlink("/proc/self/exe", error).parent_path(); !folder.empty();
       folder = folder.parent_path()) {
    for (const char* place : {"home", "share/vortikal"})
      if (fs::exists(folder / place / "colours.txt", error)) return (folder / place).string();
    if (folder == folder.parent_path()) break;
  }
  return SOURCE_HOME;
}

namespace {

/// A file that got the number of a closed standard stream would get what is meant for that.
void fill_closed_streams() {
  for (const int number : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO})
    if (::fcntl(number, F_GETFD) < 0) ::open("/dev/null", O_RDWR);  // takes the lowest free number
}

void set_wanted_parameters() {
  for (const std::string& line : shell_options.parameters) execute_command(line);
}

/// Once for every version: what is new.
void schedule_upgrade_script() {
  const std::string version = version_text() + "\n", marker = "&whats-new";
  const std::string path = find_file_path(marker);
  if (!path.empty() && read_whole_file(path) == version) return;
  if (write_whole_file(marker, version)) schedule_own_script("interface/upgrade.vxc", 0.3);
}

void open_other_windows() {
  if (shell_options.exhibit) return;
  open_command_window();
  if (shell_options.panels) open_panel_window();
  output_text(version_text() + ". Type `help' for help; Tab completes a word.\n");
  if (shell_options.standard_input)
    also_answer_on_standard_output();
  else
    schedule_upgrade_script();
}

/// Jobs that start together on many machines get numbers of their own.
std::uint64_t fresh_seed() {
  std::random_device device;
  return (std::uint64_t(device()) << 32) + device();
}

/// Edits of large links need megabytes for a moment. To get them from the system each time takes longer than the edit.
void keep_freed_memory() {
  ::mallopt(M_MMAP_THRESHOLD, 32 << 20);
  ::mallopt(M_TRIM_THRESHOLD, 128 << 20);
}

}  // namespace

void start_program_core() {
  keep_freed_memory();
  register_all_modules();
  char host[256] = "";
  ::gethostname(host, sizeof host - 1);
  const char* named_host = std::getenv("HOSTNAME");
  program.host = named_host ? named_host : host;
  program.host = program.host.substr(0, program.host.find('.'));
  const char* user = std::getenv("USER");
  const char* user_home = std::getenv("HOME");
  if (const passwd* account = ::getpwuid(::getuid()); !user_home && account) user_home = account->pw_dir;
  program.user = user ? user : "";
  program.preferences = std::string(user_home ? user_home : ".") + "/.Vortikal";
  program.home = find_Vortikal_home();
  seed_random(fresh_seed());
  allocate_beads(20000);
  allocate_components(1022);
  {
    const OutputCapture unheard;  // some steps tell what they have put back
    reset_all();
  }
  execute_command("colour init");
}

int run_vortikal(const std::vector<std::string>& options) {
  elapsed_seconds();              // the program's clock starts
  std::signal(SIGXFSZ, SIG_IGN);  // a write beyond the user's limit fails, like one to a full disk
  std::signal(SIGPIPE, SIG_IGN);  // until the main loop sees to it
  fill_closed_streams();
  if (const std::optional<int> status = read_options(options)) return *status;
  start_program_core();
  if (const std::string& folder = shell_options.folder; !folder.empty() && ::chdir(folder.c_str()) != 0) {
    std::fprintf(stderr, "vortikal: can't enter the folder `%s'\n", folder.c_str());
    return 2;
  }
  if (shell_options.shared_memory) {
    shm_fork_init();
    shell_options.standard_input = false;  // the parent reads it
  }
  set_wanted_parameters();
  output_text(version_text() + "\n");

  if (shell_options.graphics && !open_view_window()) {
    std::fputs("There is no display with OpenGL. Commands are read from standard input.\n", stderr);
    shell_options.graphics = false;
  }
  open_preferences_folder();
  if (program.graphics && !shell_options.exhibit) keep_for_command_window();  // a mistake in a start-up file
  run_startup_files();
  set_wanted_parameters();  // what was asked for at the start holds over the files
  if (program.graphics)
    open_other_windows();
  else if (::isatty(STDIN_FILENO) && ::isatty(STDOUT_FILENO))
    output_text("Type `help' for help.\n");
  after_delay(0, [] {
    run_interface_preferences(program.graphics && !shell_options.exhibit);
    if (!find_file_path("&pref.vxc").empty()) set_wanted_parameters();  // they hold over this file too
  });
  if (const std::string& line = shell_options.command; !line.empty()) tfunction_schedule(line, 0);
  exit_program(run_main_loop(shell_options.standard_input || !program.graphics));
}

}  // namespace vortikal
