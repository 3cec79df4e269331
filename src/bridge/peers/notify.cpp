/*
 * Sends command lines, the view and the window state to other running copies, and runs the command
 * lines that they send. On the way out, notify_command picks a handler, and most lines pass
 * through broadcastCommands, which wraps them in one message. On the way in, a timer calls look
 * again and again while `notify.listening` is set, and notificationArrived sorts out messages by
 * sender and recipient before it runs their lines. Both ways rely on `notify.myName`, which
 * choose_names fills before a command is handled.
 */
#include "bridge/peers/notify.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <string>
#include <utility>
#include <vector>

#include <unistd.h>

#include "app/shell/display.h"
#include "app/shell/shell_options.h"
#include "app/shell/timers.h"
#include "app/shell/windows.h"
#include "bridge/peers/message_sockets.h"
#include "bridge/peers/sent_lines.h"
#include "command/command.h"
#include "command/options.h"
#include "command/parameters.h"
#include "command/trust.h"
#include "core/files.h"
#include "core/link.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/strings.h"
#include "render/appearance/gl_options.h"
#include "render/camera/rotate.h"
#include "render/specials/special_items.h"

namespace vortikal {

namespace {

constexpr double kLookInterval = 0.02;  // seconds
// The name of messages that carry command lines; it must be the same in the copies that talk to
// each other.
constexpr const char* kCommands = "VortikalNotification";

struct NotificationManager {
  std::string myName, otherName;
  std::string given_name;  // at start-up
  bool listening = false;
  bool looking = false;  // a look at the socket is due
  bool verbose = false;
  int verbose_commands = 0;
} notify;

void say(const std::string& text) {
  if (notify.verbose) output_text(text);
}

/// To everybody, or with a recipient to the copies of that name.
void broadcastCommands(std::vector<std::string> commands, const std::string& recipient = {}) {
  // Shows at once what has changed, and tells who waits for the answers that they are complete.
  commands.insert(commands.end(), {"display t", "echo -f"});
  say(notify.myName + " broadcasting...\n");
  // Sender lets a copy recognise its own name, and Level lets the receiver hold the lines to the
  // limits of this copy.
  Notification message{kCommands, {{"PID", std::to_string(::getpid())}, {"Sender", notify.myName}}};
  message.entries.emplace_back("Level", std::to_string(secure_level()));
  if (!recipient.empty()) message.entries.emplace_back("Recipient", recipient);
  // The key repeats, one entry for each line in their order. Notification::find would give just
  // the first, so the receiver walks through the entries.
  for (const std::string& command : commands) message.entries.emplace_back("Commands", command);
  if (par.verbose >= 3) std::printf("sending using %s\n", kCommands);
  if (!post_notification(message)) report_message("no other copy listens");
}

void sendCWD() {
  // With the error code a folder that no longer exists gives an empty path instead of an
  // exception.
  std::error_code error;
  post_notification({"VortikalSend", {{"CWD", std::filesystem::current_path(error).string()}}});
}

void notificationArrived(const Notification& message) {
  // Messages of other kinds end here, such as the answer that sendCWD posts.
  if (message.name != kCommands && message.name != notify.myName) return;
  // post_notification already leaves out this process by its id; this test catches another process
  // of the same name. Two copies that share a name therefore ignore each other.
  if (const std::string* sender = message.find("Sender")) {
    const bool me = *sender == notify.myName;
    say("\ngot stuff from " + *sender + (me ? ", which is me, ignoring...\n" : ", not me\n"));
    if (me) return;
  }
  if (const std::string* recipient = message.find("Recipient"); !recipient) {
    say("no intended recipient found\n");
  } else if (*recipient != notify.myName) {
    return say("message intended for " + *recipient + ", so ignoring...\n");
  }
  if (!message.find("Commands")) return report_message("!couldn't find object for key `Commands'\n");
  // What a line may not do in its own copy, it may not do in this one either.
  const std::string* level = message.find("Level");
  // With level 1 at the sender and 0 here, 1 > 0 holds and the scope gets 2; with equal levels it
  // gets 0. The object must live until the loop has run the last line.
  const SecureScope scope(level && parse_value(*level).integer > secure_level() ? 2 : 0, false);
  for (const auto& [key, command] : message.entries) {
    if (key != "Commands") continue;
    // A question rather than a command line: it is answered with a message of its own.
    if (command == "@CWD") {
      sendCWD();
      continue;
    }
    if (par.verbose >= 2) output_text(">>>" + string_trim(command, "\r\n") + "<<<\n");
    run_sent_line(string_trim(command, "\r\n"));
  }
}

void look();
void look_soon() {
  // The exchange keeps at most one look pending, however often this is called; a second chain of
  // timers would otherwise start with each `notify listen 1`.
  if (!std::exchange(notify.looking, true)) after_delay(kLookInterval, look);
}
void look() {
  // Cleared first, or look_soon at the end would take this look for one still pending and the
  // polling would stop.
  notify.looking = false;
  if (!notify.listening) return;
  // Asked anew for each message, since a line from the one before may have been `notify listen 0`.
  for (const Notification& message : take_notifications())
    if (notify.listening) notificationArrived(message);
  if (notify.listening) look_soon();
}

void listen(const CommandWords& line) {
  // Without a value the command just tells the state. Listening is set only when the socket could
  // be opened, so a failure ends in the branch that closes.
  if (line.count() > 1) notify.listening = line.integer(2) != 0 && open_message_socket();
  output_text(notify.listening ? "listening for notifications\n" : "not listening for notifications\n");
  if (notify.listening) return look_soon();
  close_message_socket();
  notify.myName.clear();  // the next command begins afresh
}

void sendViewInfo(const CommandWords&) {
  // The view is written as ordinary command lines, which the receiver runs like typed ones; it
  // needs no special code to take over a view.
  std::vector<std::string> lines{"mode " + format_knot_drawing_mode()};
  const auto add = [&](const char* name) { lines.push_back(param_text(*find_parameter(name))); };
  for (const char* name : {"cradius", "sradius", "bradius", "vscale"}) add(name);
  lines.push_back(text_printf("show set %d", int(special_modes)));
  lines.push_back(text_printf("ccmode = %d", par.ccmode));
  lines.push_back(text_printf("ncur = %d", par.ncurve));
  lines.push_back(text_printf("nseg = %d", par.nsegments));
  add("hstart");
  add("hincr");
  lines.push_back("viewmatrix " + string_trim(format_view_info()));
  lines.push_back("panel draw");
  broadcastCommands(lines);
}

/// Tells the partner program where the view window is and what it shows.
void broadcastStateToOther(const CommandWords& line) {
  // The partner's name comes from setNotifyNames alone; without it there is nobody to tell.
  if (notify.otherName.empty()) return;
  update_window_geometry();
  const WindowRecord& window = windows[kViewWindow];
  say("state is `" + line.word(2) + "'\n");
  // The message bears the partner's name instead of the common one. CLICKAT is the middle of the
  // window, rounded to whole numbers: x 100 and width 640 give 100 + 320 = 420.
  post_notification(
      {notify.otherName,
       {{"STATE", line.word(2)},
        {"NBEADS", std::to_string(link.bead_count)},
        {"CLICKAT", text_printf("%.0f,%.0f", window.x + window.width / 2.0, window.y + window.height / 2.0)}}});
}

void notify_send_file(const CommandWords& line) {
  if (line.count() != 2) return output_text("usage: notify file FILENAME\n");
  const std::string path = find_file_or_complain(line.word(2));
  if (path.empty()) return;
  // The whole file goes out as one message with an entry for each line; the receiver trims a
  // carriage return that is left at the end.
  if (const auto content = read_whole_file(path)) broadcastCommands(string_split(*content, "\n"));
}

void setOwnName(const CommandWords& line) {
  if (line.count() == 2) notify.myName = line.word(2);
  output_textf("name set to %s\n", notify.myName.c_str());
}

void toggle_verbose(const CommandWords&) {
  notify.verbose = !notify.verbose;
  output_text(notify.verbose ? "on\n" : "off\n");
}

void choose_names() {
  // A name once chosen stays until listening is switched off, which clears it. A copy with process
  // id 4711 is first called VX4711, and the name given at start-up, if any, replaces that.
  if (!notify.myName.empty()) return;
  notify.myName = "VX" + std::to_string(::getpid());
  if (notify.given_name.empty()) return;
  output_text("Here we go...\n");
  notify.myName = notify.given_name;
  output_textf("%s listening to %s\n", notify.myName.c_str(), notify.otherName.c_str());
}

void notify_command(const CommandWords& line) {
  static constexpr OptionWord<> kOptions[] = {
      {"listen", listen},         {"view", sendViewInfo}, {"state", broadcastStateToOther},
      {"file", notify_send_file}, {"name", setOwnName},   {"verbose", toggle_verbose}};
  choose_names();
  if (notify.verbose) output_textf("kount is %d\n", notify.verbose_commands++);
  // Options come first, so a copy whose name matches one of them can't be addressed by `notify
  // NAME COMMAND`.
  if (run_option(kOptions, line, match_whole)) return;
  const std::string& word = line.word(1);
  if (line.count() > 1) {
    const bool everybody = word == "send" || word == "all";
    return broadcastCommands({line.line_from(2)}, everybody ? "" : word);
  }
  output_text(
      "usage: notify RECIPIENT COMMAND\n       notify all COMMAND\n       where COMMAND can be several words\n"
      "       use `all' to notify all listeners\n");
}

}  // namespace

void setNotifyNames(const std::string& my, const std::string& other) {
  output_textf("\nsetNotifyNames: >%s< >%s<\n", my.c_str(), other.c_str());
  // Kept apart from myName: choose_names takes it over only while no name is in use.
  notify.given_name = my;
  notify.otherName = other;
}

void register_notify_commands() {
  register_command("notify", notify_command);
  // Removes the socket file at the end; otherwise it would lie there until another copy tries to
  // connect and is refused.
  on_exit(close_message_socket);
}

}  // namespace vortikal
