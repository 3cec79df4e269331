#include "app/shell/help.h"

#include <algorithm>
#include <cstring>

#include <GL/freeglut.h>

#include "app/shell/command_window.h"
#include "app/shell/layout.h"
#include "app/shell/modes.h"
#include "app/shell/text_view.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/parameters.h"
#include "core/files.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"

namespace vortikal {

namespace {

/// One subject of a help file: a line "# name, other name" and what follows it. A line that begins with "> " shows what
/// to type: these lines work in their order, beginning with a trefoil. Lines with ": " are shown alike, but need a file
/// of the user's, a device or another program, or are no commands. The topic of a page of the control panel is "page
/// NAME".
struct Topic {
  std::vector<std::string> names;
  std::string text;  // with its first line
};
struct HelpFile {
  std::string title;  // the first line of the file
  std::vector<Topic> topics;
};

std::vector<HelpFile> read_help_files() {
  std::vector<std::string> paths = list_directory(program.home + "/help");
  std::sort(paths.begin(), paths.end());
  std::vector<HelpFile> files;
  for (const std::string& path : paths) {
    const std::string content = has_extension(".txt", path) ? read_whole_file(path).value_or("") : "";
    if (content.empty()) continue;
    HelpFile& file = files.emplace_back();
    for (const std::string& line : string_split(content, "\n", false)) {
      if (line.starts_with("# ")) {
        Topic& topic = file.topics.emplace_back();
        for (const std::string& name : string_split(line.substr(2), ",")) topic.names.push_back(string_trim(name));
      }
      if (!file.topics.empty())
        file.topics.back().text += line + "\n";
      else if (file.title.empty())
        file.title = line;
    }
  }
  return files;
}

/// The names in columns that fit the window.
std::string name_table(const std::vector<std::string>& names) {
  const WindowRecord& window = windows[kHelpWindow];
  const int pixels = window.open ? window.width : window_place(kHelpWindow).width;
  const std::size_t width = program.graphics ? std::size_t(std::max(pixels / window_font().width - 3, 20)) : 72;
  std::size_t widest = 0;
  for (const std::string& name : names) widest = std::max(widest, name.size() + 2);
  std::string text, row;
  for (const std::string& name : names) {
    if (row.size() + widest > width) text += row + "\n", row.clear();
    row += (row.empty() ? "  " : "") + name + std::string(widest - name.size(), ' ');
  }
  return text + row + "\n";
}

std::string overview(const std::vector<HelpFile>& files) {
  std::string text =
      "# Vortikal\nType commands in the Command Window. `help NAME' tells about one of these, or about a parameter.\n";
  for (const HelpFile& file : files) {
    std::vector<std::string> names;
    for (const Topic& topic : file.topics) names.push_back(topic.names[0]);
    text += "\n# " + file.title + "\n" + name_table(names);
  }
  return text;
}

/// The text about a word: by its full name, by a beginning of it, in any letter case.
const Topic* find_topic(const std::vector<HelpFile>& files, const std::string& word) {
  const std::string wanted = string_to_lower(word);
  const Topic* abbreviated = nullptr;
  const Topic* other_case = nullptr;
  for (const HelpFile& file : files)
    for (const Topic& topic : file.topics)
      for (const std::string& name : topic.names) {
        if (name == word) return &topic;
        if (string_to_lower(name) == wanted && !other_case) other_case = &topic;
        if (string_to_lower(name).starts_with(wanted) && !abbreviated) abbreviated = &topic;
      }
  return other_case ? other_case : abbreviated;
}

/// The text about exactly this name, in any letter case.
const Topic* find_named_topic(const std::vector<HelpFile>& files, const std::string& name) {
  const Topic* topic = find_topic(files, name);
  const auto same = [&](const std::string& known) { return string_to_lower(known) == string_to_lower(name); };
  return topic && std::any_of(topic->names.begin(), topic->names.end(), same) ? topic : nullptr;
}

/// Shows those that there are, one after the other; false for none.
bool show_topics(std::initializer_list<const Topic*> topics) {
  std::string text;
  for (const Topic* topic : topics)
    if (topic) text += (text.empty() || text.ends_with("\n\n") ? "" : "\n") + topic->text;
  if (!text.empty()) show_help_text("", text);
  return !text.empty();
}

/// Joins the lines of a paragraph that were broken only because the file is no wider, since the window breaks them
/// itself.
std::string without_breaks(const std::string& text) {
  constexpr std::size_t kFileWidth = 70;
  const auto running = [](const std::string& line) {
    return !line.empty() && !std::strchr(" >:#", line[0]) && !line.starts_with("- ");
  };
  std::string out, before;
  bool in_item = false;  // of a list: "- " and a text whose further lines are indented
  for (const std::string& line : string_split(text, "\n", false)) {
    in_item = line.starts_with("- ") || (in_item && line.starts_with("  "));
    const bool item_goes_on = in_item && line[0] == ' ';
    const bool broken = running(line) && running(before) && before.size() + 1 + line.find(' ') > kFileWidth;
    if (!out.empty()) out += broken || item_goes_on ? ' ' : '\n';
    out += item_goes_on ? line.substr(2) : line;
    before = line;
  }
  return out;
}

/// Where the second column of a table's row or the text of a list's item begins, else the indent of the line.
int last_column(const std::string& line) {
  if (line.starts_with("- ")) return 2;
  const std::size_t first = line.find_first_not_of(' ');
  if (first == 0 || first == line.npos) return 0;
  const std::size_t second = line.find_first_not_of(' ', line.find("  ", first));
  return int(second == line.npos ? first : second);
}

// The help window.

TextView text_shown;

void draw_window() {
  const int width = glutGet(GLUT_WINDOW_WIDTH), height = glutGet(GLUT_WINDOW_HEIGHT);
  const FlatDrawing flat(width, height);
  clear_window();
  text_shown.draw(width, height, 8);
}
void mouse(int button, int state, int x, int y) {
  if (text_shown.mouse(button, state, x, y)) redisplay_window(kHelpWindow);
}
void motion(int x, int y) {
  if (text_shown.motion(x, y)) redisplay_window(kHelpWindow);
}
/// The window gets the keyboard when it opens, and tells what to type: so keys go to the command line.
void keyboard(unsigned char key, int x, int y) {
  const bool relaxing = interaction_mode() == kRelaxing || interaction_mode() == kPacedRelaxing;
  if (key != 27 || relaxing) return command_line_key(key, x, y);
  close_window(kHelpWindow);
  share_room_with_help();
}

const KeyAction kScrollKeys[] = {
    {GLUT_KEY_UP, [] { text_shown.scroll(1); }},           {GLUT_KEY_DOWN, [] { text_shown.scroll(-1); }},
    {GLUT_KEY_PAGE_UP, [] { text_shown.scroll_page(1); }}, {GLUT_KEY_PAGE_DOWN, [] { text_shown.scroll_page(-1); }},
    {GLUT_KEY_HOME, [] { text_shown.scroll_to_start(); }}, {GLUT_KEY_END, [] { text_shown.scroll(-1'000'000); }},
};
void special(int key, int x, int y) {
  run_key(kScrollKeys, key) ? redisplay_window(kHelpWindow) : command_line_special_key(key, x, y);
}

void help_command(const CommandWords& line) {
  show_help_topic(line.text_from(1));
}

}  // namespace

void show_help_text(const std::string& title, const std::string& text) {
  const bool was_open = windows[kHelpWindow].open;
  const bool in_window = open_window(kHelpWindow, "Vortikal Help", window_place(kHelpWindow),
                                     {.display = draw_window,
                                      .mouse = mouse,
                                      .motion = motion,
                                      .keyboard = keyboard,
                                      .special = special,
                                      .close = share_room_with_help});
  if (in_window && !was_open) share_room_with_help();
  text_shown.clear();
  const std::string all = (title.empty() ? "" : "# " + title + "\n") + text;
  for (std::string line : string_split(in_window ? without_breaks(all) : all, "\n", false)) {
    const bool typed = line.starts_with("> ") || line.starts_with(": ");
    const Ink ink = line.starts_with("# ") ? Ink::Heading : typed ? Ink::Typed : Ink::Text;
    if (ink == Ink::Heading) line.erase(0, 2);
    if (ink == Ink::Typed) line.replace(0, 2, "    ");
    if (in_window)
      text_shown.append_line(line, ink, last_column(line));
    else
      output_text(line + "\n");
  }
  text_shown.scroll_to_start();
  redisplay_window(kHelpWindow);
}

void show_help_topic(const std::string& word) {
  const std::vector<HelpFile> files = read_help_files();
  if (word.empty()) return show_help_text("", overview(files));
  if (const ParameterRecord* parameter = find_parameter(word);
      parameter && parameter->name == word && !is_command(word)) {
    const Topic* topic = find_named_topic(files, word);
    return show_help_text("Parameter " + word, std::string(parameter->meaning) + "\n> " + param_text(*parameter) +
                                                   "\n" + (topic ? "\n" + topic->text : ""));
  }
  // Several pages are named like a command.
  if (show_topics({find_named_topic(files, word), find_named_topic(files, "page " + word)})) return;
  if (show_topics({find_topic(files, word)}) || show_topics({find_topic(files, "page " + word)})) return;
  std::vector<std::string> mentions;
  for (const HelpFile& file : files)
    for (const Topic& topic : file.topics)
      if (string_to_lower(topic.text).find(string_to_lower(word)) != std::string::npos)
        mentions.push_back(topic.names[0]);
  if (mentions.empty()) return report_messagef("!no help on `%s'", word.c_str());
  show_help_text("These tell something about `" + word + "'", name_table(mentions));
}

void show_cpanel_help(const std::string& page) {
  const std::vector<HelpFile> files = read_help_files();
  show_topics({find_named_topic(files, "page " + page), find_topic(files, "panel")});
}

bool has_help_topic(const std::string& name) {
  static const std::vector<HelpFile> files = read_help_files();
  return find_named_topic(files, name) != nullptr;
}

void register_help_command() {
  register_command("help", help_command);
}

}  // namespace vortikal
