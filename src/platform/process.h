#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/descriptor.h"

namespace vortikal {

struct ProcessResult {
  bool started = false;
  bool interrupted = false;  ///< by the user or the limits
  int status = -1;
  std::string output;  ///< standard output, as far as wanted
};
struct ProcessLimits {
  double seconds = 0;              ///< 0: none
  std::size_t bytes = 256u << 20;  ///< of output
};
/// Runs a program with an argument list, never through a shell; refused under the secure flag. The user can interrupt
/// it. With `on_line`, each line of its output is handed over as it comes and is not collected; false stops the
/// program.
ProcessResult run_program(const std::vector<std::string>& arguments, std::string_view input = {},
                          const ProcessLimits& limits = {}, const std::function<bool(std::string_view)>& on_line = {});
/// A program that runs beside this one while its lines are taken as they come. It ends with this object.
class ListeningProgram {
 public:
  ListeningProgram() = default;
  ~ListeningProgram() { stop(); }
  /// Ends an earlier one first; false after a message.
  bool start(const std::vector<std::string>& arguments, bool with_input = false);
  /// Writes to its standard input; false when it hears no more.
  bool tell(std::string_view text);
  void stop();
  bool running() const { return process_ > 0; }
  /// The complete lines since the last call. After the last one of a program that has ended, it runs no more.
  std::vector<std::string> take_lines();

 private:
  int process_ = 0;
  Descriptor input_, output_;
  std::string unfinished_;
};
/// Starts a program and doesn't wait for it.
bool start_program(const std::vector<std::string>& arguments);
/// Runs a line in the system shell, for commands whose job that is.
int run_system_command(const std::string& line);
/// Opens a web page or a file with the desktop's own program.
bool open_with_desktop(const std::string& address);
/// Empty with a message when there is no clipboard. The selection "primary" is what the mouse has marked last.
std::string read_clipboard(const std::string& selection = "clipboard");

}  // namespace vortikal
