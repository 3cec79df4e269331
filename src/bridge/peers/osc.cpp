/*
 * Starts an outside program that listens for Open Sound Control packets, and runs the lines it
 * prints as commands. After startOSCOnPort has launched it, a timer calls look, which takes the
 * new lines and hands them to osc_handle_line, until the program has ended. The record `osc` holds
 * the process, its path and its port; a change of path or port counts from the next start.
 */
#include "bridge/peers/osc.h"

#include <cstdio>
#include <string>
#include <utility>
#include <vector>

#include <sys/utsname.h>

#include "app/shell/display.h"
#include "app/shell/timers.h"
#include "app/shell/windows.h"
#include "bridge/peers/sent_lines.h"
#include "command/command.h"
#include "command/options.h"
#include "command/trust.h"
#include "core/files.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "platform/process.h"

namespace vortikal {

namespace {

constexpr int kLowestPort = 2048, kHighestPort = 65535;
constexpr double kLookInterval = 0.02;  // seconds
constexpr int kShortLinesToTell = 11111;

struct OSCManager {
  ListeningProgram listener;
  std::string pathToDumpOSC;  // the listener
  int port = 50002;
  int short_lines = 0;
  bool looking = false;  // a look at the listener is due
} osc;

std::string own_listener() {
  // Zeroed, so that the name simply ends after the hyphen if uname fails.
  utsname machine{};
  ::uname(&machine);
  const std::string name = std::string("dumpOSC-") + machine.machine;
  const std::string path = find_file_path(name, FileUse::Execute);
  // The fallback isn't tested for existence; a wrong path shows when the listener is started.
  return path.empty() ? program.home + "/macOS/" + name : path;
}

/// Lines of fewer than three characters are noise.
void osc_handle_line(const std::string& line) {
  if (line.size() < 3) {
    // Tells the count at 11111, 22222 and so on, so that a stream of short lines is noticed
    // without flooding the output.
    if (++osc.short_lines % kShortLinesToTell == 0) output_textf("short kount is %d\n", osc.short_lines);
    return;
  }
  output_text("`" + line + "'\n");
  // Lines from the network run at level 2, whatever level this copy has; the scope ends with the
  // one line.
  const SecureScope scope(2, false);
  run_sent_line(line);
}

void look();
void look_soon() {
  // At most one look is pending, also when the listener is restarted while the timer of the old
  // one still runs.
  if (!std::exchange(osc.looking, true)) after_delay(kLookInterval, look);
}
void look() {
  // Must come before look_soon below, which does nothing while the flag is set.
  osc.looking = false;
  if (!osc.listener.running()) return;
  // Lines are taken before the listener is asked again whether it runs, so that what it printed
  // before its end is still carried out.
  const std::vector<std::string> lines = osc.listener.take_lines();
  if (!osc.listener.running()) report_messagef("!the OSC listener has ended; is port %d in use?", osc.port);
  for (const std::string& line : lines) osc_handle_line(string_trim(line));
  // Asked once more, because the lines just run may have changed the state; without a running
  // listener the chain of timers ends.
  if (osc.listener.running()) look_soon();
}

/// On standard output, also while the Command Window is open.
void trace(const std::string& line) {
  std::puts(line.c_str());
  std::fflush(stdout);
}

void stopOSC() {
  // Does nothing without a listener, so starting and leaving the program may both call it.
  if (!osc.listener.running()) return;
  osc.listener.stop();
  trace("stopOSC: terminated task");
}

void startOSCOnPort() {
  // The old listener has to give up the port before a new one can bind it.
  stopOSC();
  trace(text_printf("startOSCOnPort: %d", osc.port));
  if (!osc.listener.start({osc.pathToDumpOSC, std::to_string(osc.port)})) {
    report_message("!couldn't start OSC listener, try\n     osc path /PATH/TO/dumpOSC");
    return output_textf("current path is `%s'\n", osc.pathToDumpOSC.c_str());
  }
  output_textf("listening for OSC messages on port %d\n", osc.port);
  look_soon();
}

void set_port(const CommandWords& line) {
  if (line.count() == 2) {
    const int port = line.integer(2);
    // Port 1024 is refused, 2048 and 65535 are accepted. A bad value leaves the old port in place.
    if (port < kLowestPort || port > kHighestPort) return report_messagef("!bad value of %d for OSC port", port);
    osc.port = port;
  }
  output_textf("OSC port is %d\n", osc.port);
}

void osc_command(const CommandWords& line) {
  static constexpr OptionWord<> kOptions[] = {{"start", [](const CommandWords&) { startOSCOnPort(); }},
                                              {"stop", [](const CommandWords&) { stopOSC(); }},
                                              {"path",
                                               [](const CommandWords& words) {
                                                 // The path decides which program `osc start` runs,
                                                 // so setting it needs the same right as starting
                                                 // programs.
                                                 if (words.count() == 2 && may_start_programs())
                                                   osc.pathToDumpOSC = words.word(2);
                                               }},
                                              {"port", set_port}};
  if (!windows_exist_for("osc")) return;
  // Looked for once, at the first use, and before the options are handled, so that `osc path` can
  // replace it and `osc start` finds it filled.
  if (osc.pathToDumpOSC.empty()) {
    osc.pathToDumpOSC = own_listener();
    trace(osc.pathToDumpOSC);
  }
  if (!run_option(kOptions, line)) report_messagef("!unknown option `%s'", line.word(1).c_str());
}

}  // namespace

void register_osc_commands() {
  register_command("osc", osc_command);
  // The listener is a process of its own and could otherwise go on holding the port after this
  // program has ended.
  on_exit(stopOSC);
}

}  // namespace vortikal
