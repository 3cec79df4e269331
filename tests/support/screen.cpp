#include "support/screen.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <fcntl.h>
#include <png.h>
#include <poll.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <stdexcept>

namespace vortikal {

namespace fs = std::filesystem;

namespace {

/// Only a program that hangs ever takes so long.
constexpr int kLongestWait = 120'000;  // ms

struct Pipe {
  int reader = -1, writer = -1;
  Pipe() {
    int ends[2];
    if (::pipe2(ends, O_CLOEXEC) != 0) throw std::runtime_error("no pipe");
    reader = ends[0], writer = ends[1];
  }
};

std::string program_path() {
  return (fs::read_symlink("/proc/self/exe").parent_path() / "vortikal").string();
}

}  // namespace

int Picture::drawn() const {
  int count = 0;
  for (const auto& pixel : pixels) count += pixel != pixels[0];
  return count;
}
void Picture::save(const std::string& path) const {
  png_image image = {};
  image.version = PNG_IMAGE_VERSION;
  image.width = png_uint_32(width), image.height = png_uint_32(height);
  image.format = PNG_FORMAT_RGB;
  if (!png_image_write_to_file(&image, path.c_str(), 0, pixels.data(), 0, nullptr))
    throw std::runtime_error("can't write " + path + ": " + image.message);
}
int different_pixels(const Picture& a, const Picture& b) {
  if (a.width != b.width || a.height != b.height) throw std::runtime_error("pictures of different sizes");
  int count = 0;
  for (std::size_t i = 0; i < a.pixels.size(); ++i) count += a.pixels[i] != b.pixels[i];
  return count;
}

Screen::Screen(const std::vector<std::string>& options, int width, int height) {
  folder_ = (fs::temp_directory_path() / "vortikal-screen-XXXXXX").string();
  if (!::mkdtemp(folder_.data())) throw std::runtime_error("no folder for the test");

  // The server looks for a free display itself and tells its number once it answers.
  Pipe number;
  server_ = start({"Xvfb", "-displayfd", "1", "-screen", "0", std::to_string(width) + "x" + std::to_string(height) + "x24",
                   "+extension", "GLX", "-nolisten", "tcp"},
                  -1, number.writer);
  ::close(number.writer);
  from_program_ = number.reader;
  display_ = ":" + read_until("\n");
  display_.pop_back();
  ::close(from_program_);
  connection_ = XOpenDisplay(display_.c_str());
  if (!connection_) throw std::runtime_error("no display " + display_);

  Pipe input, output;
  std::vector<std::string> arguments = {program_path(), "-stdin"};
  arguments.insert(arguments.end(), options.begin(), options.end());
  program_ = start(arguments, input.reader, output.writer);
  ::close(input.reader);
  ::close(output.writer);
  to_program_ = input.writer, from_program_ = output.reader;
  settle();
}

Screen::~Screen() {
  if (connection_) XCloseDisplay(static_cast<Display*>(connection_));
  if (to_program_ >= 0) ::close(to_program_);
  for (int process : {program_, server_}) {
    if (process <= 0) continue;
    ::kill(process, SIGKILL);
    ::waitpid(process, nullptr, 0);
  }
  if (from_program_ >= 0) ::close(from_program_);
  std::error_code error;
  fs::remove_all(folder_, error);
}

int Screen::start(const std::vector<std::string>& arguments, int input, int output) {
  std::vector<char*> words;
  for (const std::string& argument : arguments) words.push_back(const_cast<char*>(argument.c_str()));
  words.push_back(nullptr);
  const std::string leaks = std::string(std::getenv("ASAN_OPTIONS") ? std::getenv("ASAN_OPTIONS") : "") + ":detect_leaks=0";
  const int process = ::fork();
  if (process < 0) throw std::runtime_error("can't start " + arguments[0]);
  if (process > 0) return process;
  // Nothing outlives the test, not even one that crashes.
  ::prctl(PR_SET_PDEATHSIG, SIGKILL);
  const int nothing = ::open("/dev/null", O_RDWR);
  ::dup2(input >= 0 ? input : nothing, STDIN_FILENO);
  if (output >= 0) ::dup2(output, STDOUT_FILENO);
  if (arguments[0] == "Xvfb") ::dup2(nothing, STDERR_FILENO);
  ::setenv("DISPLAY", display_.c_str(), 1);
  ::setenv("HOME", folder_.c_str(), 1);
  ::setenv("ASAN_OPTIONS", leaks.c_str(), 1);  // OpenGL drivers leak
  if (::chdir(folder_.c_str()) == 0) ::execvp(words[0], words.data());
  ::_exit(127);
}
void Screen::run(std::vector<std::string> arguments) {
  arguments.insert(arguments.begin(), "xdotool");
  int status = 0;
  ::waitpid(start(arguments, -1, -1), &status, 0);
  if (status != 0) throw std::runtime_error("xdotool failed");
  settle();
}

std::string Screen::read_until(const std::string& mark) {
  std::size_t end;
  while ((end = unread_.find(mark)) == std::string::npos) {
    pollfd source{from_program_, POLLIN, 0};
    if (::poll(&source, 1, kLongestWait) <= 0) throw std::runtime_error("no answer; so far: " + unread_);
    char piece[65536];
    const ssize_t n = ::read(from_program_, piece, sizeof piece);
    if (n <= 0) throw std::runtime_error("the program ended; it said last: " + unread_);
    unread_.append(piece, std::size_t(n));
  }
  const std::string text = unread_.substr(0, end + mark.size());
  unread_.erase(0, end + mark.size());
  return text;
}

std::string Screen::type(const std::string& lines) {
  const std::string mark = "-- answered " + std::to_string(++marks_) + " --";
  const std::string all = lines + (lines.empty() || lines.ends_with('\n') ? "" : "\n") + "echo \"" + mark + "\"\n";
  for (std::size_t sent = 0; sent < all.size();) {
    const ssize_t n = ::write(to_program_, all.data() + sent, all.size() - sent);
    if (n <= 0) throw std::runtime_error("the program takes no lines");
    sent += std::size_t(n);
  }
  std::string text = read_until(mark + "\n");
  text.resize(text.size() - mark.size() - 1);
  return text;
}
/// The program reads on only when its windows show what the lines before did, so a second question tells that they do.
void Screen::settle() {
  type("");
  type("");
}

bool Screen::find_window(const std::string& window, Area& area) {
  Display* display = static_cast<Display*>(connection_);
  ::Window root, parent, *children = nullptr;
  unsigned count = 0;
  XQueryTree(display, DefaultRootWindow(display), &root, &parent, &children, &count);
  bool found = false;
  // From the topmost window down.
  for (unsigned i = count; i-- > 0 && !found;) {
    char* title = nullptr;
    XWindowAttributes facts;
    if (XFetchName(display, children[i], &title) && std::string(title).find(window) != std::string::npos &&
        XGetWindowAttributes(display, children[i], &facts) && facts.map_state == IsViewable) {
      area = {facts.x, facts.y, facts.width, facts.height};
      found = true;
    }
    if (title) XFree(title);
  }
  if (children) XFree(children);
  return found;
}
Screen::Area Screen::area_of(const std::string& window) {
  Area area;
  if (!find_window(window, area)) throw std::runtime_error("no window `" + window + "'");
  return area;
}
bool Screen::window_open(const std::string& window) {
  Area area;
  return find_window(window, area);
}

void Screen::click(const std::string& window, int x, int y, int button) {
  const Area area = area_of(window);
  run({"mousemove", std::to_string(area.x + x), std::to_string(area.y + y), "click", std::to_string(button)});
}
void Screen::drag(const std::string& window, int x0, int y0, int x1, int y1, int button) {
  const Area area = area_of(window);
  std::vector<std::string> words;
  for (int step = 0; step <= 8; ++step) {
    words.insert(words.end(), {"mousemove", std::to_string(area.x + x0 + (x1 - x0) * step / 8),
                               std::to_string(area.y + y0 + (y1 - y0) * step / 8)});
    if (step == 0) words.insert(words.end(), {"mousedown", std::to_string(button)});
  }
  words.insert(words.end(), {"mouseup", std::to_string(button)});
  run(words);
}
void Screen::press(const std::string& window, std::initializer_list<std::string> keys) {
  const Area area = area_of(window);
  std::vector<std::string> words = {"mousemove", std::to_string(area.x + area.width / 2),
                                    std::to_string(area.y + area.height / 2), "key"};
  words.insert(words.end(), keys);
  run(words);
}
void Screen::write(const std::string& window, const std::string& text) {
  const Area area = area_of(window);
  run({"mousemove", std::to_string(area.x + area.width / 2), std::to_string(area.y + area.height / 2), "type", "--delay", "1",
       "--", text});
}

Picture Screen::picture(const std::string& window) {
  settle();
  Display* display = static_cast<Display*>(connection_);
  Area area = {0, 0, DisplayWidth(display, 0), DisplayHeight(display, 0)};
  if (!window.empty()) area = area_of(window);
  XImage* image = XGetImage(display, DefaultRootWindow(display), area.x, area.y, unsigned(area.width), unsigned(area.height),
                            AllPlanes, ZPixmap);
  if (!image) throw std::runtime_error("no picture of the screen");
  Picture picture{area.width, area.height, {}};
  for (int y = 0; y < area.height; ++y)
    for (int x = 0; x < area.width; ++x) {
      const unsigned long pixel = XGetPixel(image, x, y);
      picture.pixels.push_back({std::uint8_t(pixel >> 16), std::uint8_t(pixel >> 8), std::uint8_t(pixel)});
    }
  XDestroyImage(image);
  return picture;
}

int Screen::wait_for_end() {
  // The end of its output comes with its end.
  pollfd source{from_program_, POLLIN, 0};
  char piece[65536];
  while (::poll(&source, 1, kLongestWait) > 0 && ::read(from_program_, piece, sizeof piece) > 0) {
  }
  int status = 0;
  ::waitpid(program_, &status, 0);
  program_ = 0;
  return WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
}

}  // namespace vortikal
