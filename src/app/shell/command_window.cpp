/*
 * Runs the window in which commands are typed and answers are read. Keys, pasted text and letters
 * typed into the view meet in one line editor; `run_line` gets the finished line, shows it and
 * executes it, and what the program says comes back through `say` into the text above. The editor
 * holds the single-byte letters of the fonts, so text is converted on its way in and again on its
 * way to commands and file names.
 */
#include "app/shell/command_window.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <utility>

#include <GL/freeglut.h>

#include "app/shell/line_editor.h"
#include "app/shell/loop.h"
#include "app/shell/lost_letters.h"
#include "app/shell/menus.h"
#include "app/shell/modes.h"
#include "app/shell/shell_options.h"
#include "app/shell/text_view.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/parameters.h"
#include "command/secrets.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "core/time.h"
#include "platform/process.h"

namespace vortikal {

namespace {

// Gives the code that a letter key sends with Ctrl held: 'a' is 97, and 97 & 31 is 1.
constexpr unsigned char control(char letter) {
  return (unsigned char)(letter & 31);
}

TextView said;
LineEditor line;
std::string prompt_text = "Vortikal> ";
bool standard_output_too = false;

void redraw() {
  redisplay_window(kCommandWindow);
}

// Text is kept in `said` even while the window is closed, and then goes to standard output as
// well. The colour for errors depends on how the text of this one call begins, so a message must
// not be split before its stars.
void say(std::string_view text) {
  if (standard_output_too || !windows[kCommandWindow].open) std::fwrite(text.data(), 1, text.size(), stdout);
  // A tab at the end asks for what was said so far to be seen at once.
  const bool at_once = text.ends_with('\t');
  if (at_once) text.remove_suffix(1);
  said.append(text, text.starts_with("*** ") ? Ink::Error : Ink::Text);
  redraw();
  if (at_once) pump_window_events();
}

/// The letters of the line editor are those of the fonts. This code, which no key has, stands for any other, and a line
/// with it is refused as a whole.
constexpr char kOtherLetter = '\x80';
// One byte for each letter is what `draw_window` counts on when it turns the cursor's position
// into columns.
std::string editable_text(std::string_view text) {
  return latin1_text(text, kOtherLetter);
}
// Secrets are taken out of the shown copy only; the command gets the line as typed. A line with a
// letter that can't be written is shown before it is refused, so that the user sees which one was
// meant.
void run_line(const std::string& letters) {
  const std::string typed = utf8_text(letters);
  said.append_line(prompt_text + without_secrets(typed), Ink::Typed);
  // Far more than a page, in the direction of Page Down, so that the answer comes into sight for
  // somebody who had scrolled up.
  said.scroll(-1'000'000);
  redraw();
  if (letters.find(kOtherLetter) != letters.npos)
    return report_message("!this line holds a letter that the Command Window can't write");
  execute_typed_line(typed);
}

/// Pasted text: whole lines run, the rest stays to be edited.
void paste(const std::string& text) {
  // From "a\nb\nc" the lines a and b run and c stays in the editor. The first piece is added to
  // what was already being typed, and both run as one line.
  std::size_t start = 0;
  for (std::size_t end; (end = text.find('\n', start)) != text.npos; start = end + 1) {
    line.insert(string_trim(editable_text(text.substr(start, end - start))));
    run_line(line.take());
    // An interrupt drops the rest of the pasted text, the unfinished last line included.
    if (user_interrupt_requested()) return;
  }
  // Only line ends are cut off here, since spaces may matter to what is typed next.
  line.insert(string_trim(editable_text(text.substr(start)), "\r\n"));
}

// For "dat/re" this lists the whole folder "dat/", each name with "dat/" in front; picking those
// that fit is left to the editor. Hidden names are left out, and folders end in a slash so that
// completion can go on inside them. A folder that can't be opened gives an empty list.
std::vector<std::string> file_names(const std::string& start) {
  std::vector<std::string> names;
  const std::size_t slash = start.rfind('/');
  const std::string folder = slash == start.npos ? "" : start.substr(0, slash + 1);
  std::error_code error;
  for (const auto& entry : std::filesystem::directory_iterator(folder.empty() ? "." : utf8_text(folder), error))
    if (const std::string name = entry.path().filename().string(); !name.starts_with('.'))
      names.push_back(folder + editable_text(name) + (entry.is_directory(error) ? "/" : ""));
  // The file system promises no order of its own.
  std::sort(names.begin(), names.end());
  return names;
}
// The first word may be a command or a parameter, any later one is completed as a file name. Words
// that come back from the editor are listed for the user to choose from.
void complete() {
  std::vector<std::string> words;
  if (line.in_first_word()) {
    words = command_names();
    for (const ParameterRecord& parameter : parameter_table()) words.emplace_back(parameter.name);
  } else {
    words = file_names(line.word_before_cursor());
  }
  const std::vector<std::string> choice = line.complete(words);
  if (choice.empty()) return;
  std::string list;
  for (const std::string& word : choice) list += word + "  ";
  said.append_line(list, Ink::Text);
}

bool control_held() {
  return input_modifiers() & GLUT_ACTIVE_CTRL;
}

// Codes below 32 are control characters, so Tab, Return and Backspace share theirs with Ctrl and a
// letter. A key is looked up here before it counts as a letter.
const KeyAction kKeys[] = {
    {'\r', [] { run_line(line.take()); }},
    {'\n', [] { run_line(line.take()); }},
    {'\t', complete},
    {8, [] { control_held() ? line.erase_word_back() : line.erase_back(); }},
    {127, [] { line.erase_here(); }},
    {27,
     [] {
       // Tested before the line is cleared: with text in the line the first Escape only clears it,
       // and a second one stops the work.
       if (line.text().empty()) stop_idle_work();
       line.clear();
     }},
    {control('a'), [] { line.to_start(); }},
    {control('b'), [] { line.move(-1); }},
    {control('c'), [] { line.clear(); }},
    {control('d'), [] { line.erase_here(); }},
    {control('e'), [] { line.to_end(); }},
    {control('f'), [] { line.move(1); }},
    {control('k'), [] { line.erase_to_end(); }},
    {control('l'), [] { said.clear(); }},
    {control('n'), [] { line.recall(-1); }},
    {control('p'), [] { line.recall(1); }},
    {control('u'), [] { line.erase_to_start(); }},
    {control('v'), [] { paste(read_clipboard()); }},
    {control('w'), [] { line.erase_word_back(); }},
};
// A table of its own, because GLUT numbers these keys in the same range as letters:
// `GLUT_KEY_LEFT` is 100, which is also 'd'.
const KeyAction kSpecialKeys[] = {
    {GLUT_KEY_LEFT, [] { control_held() ? line.move_word(-1) : line.move(-1); }},
    {GLUT_KEY_RIGHT, [] { control_held() ? line.move_word(1) : line.move(1); }},
    {GLUT_KEY_UP, [] { line.recall(1); }},
    {GLUT_KEY_DOWN, [] { line.recall(-1); }},
    {GLUT_KEY_HOME, [] { line.to_start(); }},
    {GLUT_KEY_END, [] { line.to_end(); }},
    {GLUT_KEY_DELETE, [] { line.erase_here(); }},
    {GLUT_KEY_PAGE_UP, [] { said.scroll_page(1); }},
    {GLUT_KEY_PAGE_DOWN, [] { said.scroll_page(-1); }},
    {GLUT_KEY_INSERT,
     [] {
       if (input_modifiers() & GLUT_ACTIVE_SHIFT) paste(read_clipboard());
     }},
};

void draw_window() {
  const int width = glutGet(GLUT_WINDOW_WIDTH), height = glutGet(GLUT_WINDOW_HEIGHT);
  const TextFont font = window_font();
  const FlatDrawing flat(width, height);
  clear_window();
  const int margin = 8, input_height = font.height + 12;
  said.draw(width, height, input_height + 4);

  set_ink(Ink::Raised);
  fill_rectangle(0, 0, width, input_height);
  const std::string shown_prompt = latin1_text(prompt_text);
  // A long line is moved so that the cursor can be seen.
  const int columns = std::max(8, (width - 2 * margin) / font.width - int(shown_prompt.size()) - 1);
  // With 67 columns and the cursor at 70 the row starts at letter 3. It never starts behind the
  // cursor, so the `substr` below stays within the line.
  const int first = std::max(0, line.cursor() - columns);
  const int start = margin + font.width * int(shown_prompt.size());
  set_ink(Ink::Typed);
  fill_rectangle(start + font.width * (line.cursor() - first), 5, 2, font.height + 2);
  draw_row(shown_prompt, margin, 6);
  set_ink(Ink::Text);
  draw_row(std::string_view(line.text()).substr(std::size_t(first), std::size_t(columns)), start, 6);
}

// The text view gets every click first, whatever the button, and tells whether it has to be drawn
// again. The middle button pastes the primary selection, as usual under X11, not the clipboard.
void mouse(int button, int state, int x, int y) {
  if (said.mouse(button, state, x, y)) redraw();
  if (button == GLUT_RIGHT_BUTTON && state == GLUT_DOWN) open_menu(kCommandWindow, x, y);
  if (button == GLUT_MIDDLE_BUTTON && state == GLUT_DOWN) {
    paste(read_clipboard("primary"));
    redraw();
  }
}
void motion(int x, int y) {
  if (said.motion(x, y)) redraw();
}

}  // namespace

const std::string& prompt() {
  return prompt_text;
}
void set_prompt(const std::string& text) {
  prompt_text = text;
  redraw();
}

// The first row with the key wins.
bool run_key(std::span<const KeyAction> table, int key) {
  const auto action = std::ranges::find(table, key, &KeyAction::key);
  if (action == table.end()) return false;
  action->run();
  return true;
}
// A letter opens the window if it is closed, except in an exhibition; other keys work on the line
// unseen. The table is asked before the letter is inserted, since Delete, 127, also lies above the
// space.
void command_line_key(unsigned char key, int, int) {
  if (key >= ' ' && !windows[kCommandWindow].open && !shell_options.exhibit) open_command_window();
  if (!run_key(kKeys, key) && key >= ' ') line.insert(std::string(1, char(key)));
  redraw();
}

namespace {
struct {
  std::string letters;  ///< in one go, some of them with a meaning in the view
  double last = 0;
  // While this is up, keys pressed in the view go straight to the line.
  bool in_line = false;
  /// Somebody who pauses for longer is about to do something else.
  bool goes_on() { return elapsed_seconds() - std::exchange(last, elapsed_seconds()) < 2; }
} typed_in_view;
}  // namespace

// `goes_on` sets the clock anew at each call. Without the early return it would be asked here and
// again in `line_begins_in_view` for the same key, which would then never see a pause.
bool line_goes_on_from_view(unsigned char key) {
  if (!typed_in_view.in_line) return false;
  typed_in_view.in_line = typed_in_view.goes_on();
  if (!typed_in_view.in_line) return false;
  command_line_key(key, 0, 0);
  // A line that has been run or erased gives the keys back to the view.
  typed_in_view.in_line = !line.text().empty();
  return true;
}
// Keys with a meaning are remembered although the view uses them. If 'r' has a meaning and 'o' has
// none, "ro" typed quickly opens the window at the 'o' with both letters in the line.
bool line_begins_in_view(unsigned char key, bool has_meaning) {
  if (shell_options.exhibit || (windows[kCommandWindow].open && !view_fills_screen())) return false;
  if (!typed_in_view.goes_on()) typed_in_view.letters.clear();
  if (key >= ' ' && key != 127) typed_in_view.letters += char(key);
  if (has_meaning || typed_in_view.letters.empty()) return false;
  open_command_window();
  // The window has its number only after it was opened, so this can't move up.
  const CurrentWindow current(windows[kCommandWindow].id);
  ask_for_keyboard();  // a view that fills the screen would stay in front
  line.insert(std::exchange(typed_in_view.letters, {}));
  redraw();
  return typed_in_view.in_line = true;
}

void command_line_special_key(int key, int, int) {
  if (run_key(kSpecialKeys, key)) redraw();
}

// Unlike `paste`, this also runs a last line without a line end, and leaves alone what is being
// typed.
void run_pasteboard_commands() {
  for (const std::string& typed : string_split(read_clipboard(), "\n")) {
    if (user_interrupt_requested()) return;
    run_line(editable_text(string_trim(typed)));
  }
}

void also_answer_on_standard_output() {
  standard_output_too = true;
}

void keep_for_command_window() {
  console_window = say;
}

void open_command_window() {
  open_window(kCommandWindow, "Vortikal Commands", window_place(kCommandWindow),
              {.display = draw_window,
               .mouse = mouse,
               .motion = motion,
               .keyboard = command_line_key,
               .special = command_line_special_key});
  keep_for_command_window();
  const CurrentWindow view(windows[kViewWindow].id);
  on_lost_letter([] { command_line_key((unsigned char)kOtherLetter, 0, 0); });
}

}  // namespace vortikal
