#pragma once

#include <array>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <vector>

namespace vortikal {

/// A picture of a window, as it was seen.
struct Picture {
  int width = 0, height = 0;
  std::vector<std::array<std::uint8_t, 3>> pixels;  ///< red, green, blue, row by row from the top

  const std::array<std::uint8_t, 3>& at(int x, int y) const { return pixels[std::size_t(y) * width + x]; }
  /// How many pixels differ from the one in the upper left corner: how much was drawn on the background.
  int drawn() const;
  /// A PNG file to look at.
  void save(const std::string& path) const;
};
/// How many pixels of two pictures of the same size differ.
int different_pixels(const Picture& a, const Picture& b);

/// The real program with its windows on a screen of its own, in a fresh folder that is also its home. Everything waits
/// until the program has answered and its windows show the answer. Whatever can't be had throws, which fails the test.
class Screen {
 public:
  enum WindowManager { kNoManager, kOpenbox };
  explicit Screen(const std::vector<std::string>& options = {}, int width = 1280, int height = 1024,
                  WindowManager manager = kNoManager);
  ~Screen();
  Screen(const Screen&) = delete;
  Screen& operator=(const Screen&) = delete;

  /// Types lines into the program's standard input and gives back what they print.
  std::string type(const std::string& lines);
  /// The same, and waits until this text has come.
  std::string type_until(const std::string& text, const std::string& lines);
  double parameter(const std::string& name);
  /// What the last lines, clicks or keys made the program print.
  const std::string& answer() const { return said_; }

  // Windows are named by their title or a part of it; places are pixels from the window's upper left corner.

  void move(const std::string& window, int x, int y);
  /// Two times are a double click.
  void click(const std::string& window, int x, int y, int button = 1, int times = 1);
  void drag(const std::string& window, int x0, int y0, int x1, int y1, int button = 1);
  void drag(const std::string& window, const std::vector<std::array<int, 2>>& path, int button = 1);
  /// Presses the left button where the mouse is, or lets it go.
  void hold_button(bool down);
  /// Presses keys by their X names: "a", "Return", "ctrl+c", "Up".
  void press(const std::string& window, std::initializer_list<std::string> keys);
  /// The same with a key; the window under the mouse gets it.
  void hold_key(const std::string& key, bool down);
  /// Types a text with the keyboard.
  void write(const std::string& window, const std::string& text);
  /// A picture of a window's place on the screen; of the whole screen for an empty name.
  Picture picture(const std::string& window = "Vortikal");
  bool window_open(const std::string& window);
  struct Area {
    int x, y, width, height;
    unsigned long id;
  };
  /// What a window takes of the screen, with the window manager's frame.
  Area frame_of(const std::string& window);
  /// Closes a window as the cross in its frame does.
  void close(const std::string& window);

  /// Waits until the program has ended by itself, and gives its exit status; 128 + the signal that ended it.
  int wait_for_end();
  const std::string& folder() const { return folder_; }

 private:
  int start(const std::vector<std::string>& arguments, int input, int output);
  void run(std::vector<std::string> arguments);
  std::string read_line(int from);
  void send(const std::string& lines);
  bool read_answer();
  void wait_for_mark();
  void wait_for_manager();
  bool find_window(const std::string& window, Area& area, bool with_frame = false);
  Area area_of(const std::string& window);
  void settle();

  std::string folder_, display_;
  int server_ = 0, manager_ = 0, program_ = 0;
  int to_program_ = -1, from_program_ = -1;
  std::string said_;
  void* connection_ = nullptr;
};

}  // namespace vortikal
