// The commands of the shell itself.

#include <filesystem>

#include "app/shell/display.h"
#include "app/shell/leaving.h"
#include "app/shell/loop.h"
#include "app/shell/modes.h"
#include "app/shell/text_switch.h"
#include "app/shell/timers.h"
#include "app/shell/view_window.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/reset.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "core/time.h"
#include "platform/process.h"
#include "render/camera/camera.h"

namespace vortikal {

namespace {

// Only `force` ends the run at once, by clearing `program.running`. Without it the first `exit`
// just prints the message and waits to be confirmed.
void exit_command(const CommandWords& line) {
  if (match_abbrev(line.word(1), "force"))
    program.running = false;
  else
    leave_when_confirmed("type exit again to leave the program\n");
}

// A time of zero or less passes the check, but then the windows are answered just once and the
// loop never starts.
void nap_command(const CommandWords& line) {
  if (!line.numeric(1)) return report_message("!usage: nap SECONDS");
  answer_windows();  // what the lines before have changed is seen meanwhile
  // Each pass hands over only the time that is left. If `nap 2` gets control back after 0.5
  // seconds, the next call asks for 1.5. A user interrupt ends the nap early.
  for (const Stopwatch watch; watch.seconds() < line.real(1) && !user_interrupt_requested();)
    answer_windows(line.real(1) - watch.seconds());
}

// `start` restarts the user's timer and prints nothing; the other words only read a timer. `start`
// is tested first, so an abbreviation that also fits `saved` restarts.
void timer_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (match_abbrev(word, "start")) return user_timer.restart();
  const Stopwatch* watch = word.empty() || match_abbrev(word, "check") ? &user_timer
                           : match_abbrev(word, "loaded")              ? &load_timer
                           : match_abbrev(word, "saved")               ? &save_timer
                                                                       : nullptr;
  if (!watch) return report_messagef("!unknown option `%s'", word.c_str());
  output_text(format_duration(watch->seconds()) + "\n");
}

void www_command(const CommandWords& line) {
  // The word has to be written out, unlike the options of `timer`; anything else is taken as the
  // beginning of an address.
  const bool file = line.word(1) == "file";
  const std::string address = line.text_from(file ? 2 : 1);
  if (address.empty()) return report_message("!usage: www ADDRESS or www file PATH");
  // With the error code `exists` doesn't throw, and a path that can't be examined counts as not
  // found.
  if (std::error_code error; file && !std::filesystem::exists(address, error))
    return report_messagef("!can't find file `%s'", address.c_str());
  // A file `-a.html` goes out as `./-a.html`, which is the same file but can't be taken for an
  // option.
  open_with_desktop(file && address.starts_with('-') ? "./" + address : address);
}

void font_command(const CommandWords& line) {
  if (line.kind(1) != kInteger) return report_message("!usage: font NUMBER");
  set_text_font(line.integer(1));
}

void pixaspect_command(const CommandWords& line) {
  // Both numbers are checked before either is stored, so a refused line leaves the view as it was.
  if (!line.numeric(1, 2) || line.real(1) <= 0 || line.real(2) <= 0) return report_message("!usage: pixaspect X Y");
  view.pixel_aspect_x = line.real(1);
  view.pixel_aspect_y = line.real(2);
  reshape_view();
}

void resize_command(const CommandWords& line) {
  // One number makes a square: `resize 600` asks for 600 by 600.
  const int width = line.integer(1), height = line.count() > 1 ? line.integer(2) : width;
  if (width < 1 || height < 1) return report_message("!usage: resize WIDTH [HEIGHT]");
  // Sizes above 8192 are refused in there with a message.
  set_window_size(kViewWindow, width, height);
}

}  // namespace

void register_program_commands() {
  register_command("exit,quit", exit_command);
  register_command("nap", nap_command, kHarmless);
  register_command("timer", timer_command);
  register_command("www", www_command);
  register_command("font", font_command);
  register_command("pixaspect", pixaspect_command);
  // Font 0 is the 8 x 13 one, so a reset also brings back texts that `font 21` has switched off.
  add_reset_hook(ResetStep::Readouts, [] { set_text_font(0); });
  register_command("resize", resize_command);
  register_command("fullscreen", [](const CommandWords&) { toggle_full_screen(); });
  register_command("GLinfo", [](const CommandWords&) { print_gl_facts(); });
}

}  // namespace vortikal
