/*
 * Drives the program from outside: through pipes to its standard input and output, with xdotool
 * for mouse and keys, and over an X connection for windows and pictures. The constructor starts an
 * X server, a window manager if asked for, and then the program; each needs the ones before it.
 * Typed lines and mouse or key actions end in settle(), which sends empty lines as marks to learn
 * that the program has caught up. What it prints gathers in said_, which is cleared before each
 * new action.
 */
#include "support/screen.h"

#include <chrono>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <stdexcept>

#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <fcntl.h>
#include <png.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

namespace vortikal {

namespace fs = std::filesystem;

namespace {

/// Only a program that hangs ever takes so long.
constexpr int kLongestWait = 120'000;  // ms

struct Pipe {
  int reader = -1, writer = -1;
  Pipe() {
    int ends[2];
    // With O_CLOEXEC the children keep just the ends that dup2 gives them as standard streams. A
    // stray writer in another child would keep a reader from ever seeing the end.
    if (::pipe2(ends, O_CLOEXEC) != 0) throw std::runtime_error("no pipe");
    reader = ends[0], writer = ends[1];
  }
};

// The program is looked for in the folder of the running test's own binary, whatever the working
// directory.
std::string program_path() {
  return (fs::read_symlink("/proc/self/exe").parent_path() / "vortikal").string();
}

/// The window itself, or the one that this frame of a window manager holds; 0 when neither has a title.
::Window titled_window(Display* display, ::Window window) {
  if (char* name = nullptr; XFetchName(display, window, &name)) {
    XFree(name);
    return window;
  }
  ::Window root, parent, *children = nullptr, found = 0;
  unsigned count = 0;
  if (!XQueryTree(display, window, &root, &parent, &children, &count)) return 0;
  for (unsigned i = 0; i < count && !found; ++i) found = titled_window(display, children[i]);
  if (children) XFree(children);
  return found;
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

Screen::Screen(const std::vector<std::string>& options, int width, int height, WindowManager manager) {
  folder_ = (fs::temp_directory_path() / "vortikal-screen-XXXXXX").string();
  if (!::mkdtemp(folder_.data())) throw std::runtime_error("no folder for the test");

  // The server looks for a free display itself and tells its number once it answers.
  Pipe number;
  server_ =
      start({"Xvfb", "-displayfd", "1", "-screen", "0", std::to_string(width) + "x" + std::to_string(height) + "x24",
             "+extension", "GLX", "-nolisten", "tcp"},
            -1, number.writer);
  ::close(number.writer);
  // With this side's writer closed, a server that fails to start ends the stream, and read_line
  // throws at once instead of waiting two minutes. An answer of "99" makes the name ":99" once the
  // newline is dropped.
  display_ = ":" + read_line(number.reader);
  display_.pop_back();
  ::close(number.reader);
  connection_ = XOpenDisplay(display_.c_str());
  if (!connection_) throw std::runtime_error("no display " + display_);
  XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });  // a window may go while it is asked about

  if (manager == kOpenbox) {
    Pipe ready;
    // The manager runs the echo once it is up, and the word lands in this pipe; other lines before
    // it are skipped.
    manager_ = start({"openbox", "--sm-disable", "--startup", "echo ready"}, -1, ready.writer);
    ::close(ready.writer);
    while (read_line(ready.reader) != "ready\n") {
    }
    ::close(ready.reader);
  }

  Pipe input, output;
  std::vector<std::string> arguments = {program_path(), "-stdin"};
  arguments.insert(arguments.end(), options.begin(), options.end());
  // Closing the child's ends afterwards matters: while this process held output.writer, the end of
  // the program would never show as the end of its output.
  program_ = start(arguments, input.reader, output.writer);
  ::close(input.reader);
  ::close(output.writer);
  to_program_ = input.writer, from_program_ = output.reader;
  settle();
}

Screen::~Screen() {
  if (connection_) XCloseDisplay(static_cast<Display*>(connection_));
  if (to_program_ >= 0) ::close(to_program_);
  // The program goes first, as it needs the other two. An id of 0 stands for what was never
  // started or has already been waited for; kill() would take 0 for the whole process group of the
  // test.
  for (int process : {program_, manager_, server_}) {
    if (process <= 0) continue;
    ::kill(process, SIGKILL);
    ::waitpid(process, nullptr, 0);
  }
  if (from_program_ >= 0) ::close(from_program_);
  std::error_code error;
  fs::remove_all(folder_, error);
}

// Forks and runs a program in folder_, with display_ as its display, and returns its process id
// without waiting. An input of -1 means /dev/null; an output of -1 leaves the test's own.
int Screen::start(const std::vector<std::string>& arguments, int input, int output) {
  std::vector<char*> words;
  for (const std::string& argument : arguments) words.push_back(const_cast<char*>(argument.c_str()));
  words.push_back(nullptr);
  const std::string sanitizer =
      std::string(std::getenv("ASAN_OPTIONS") ? std::getenv("ASAN_OPTIONS") : "") +
      ":detect_leaks=0:quarantine_size_mb=64";  // OpenGL drivers leak, and each frame frees much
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
  ::setenv("ASAN_OPTIONS", sanitizer.c_str(), 1);
  ::setenv("LP_NUM_THREADS", "0", 1);  // the other cores run other tests
  // Reaching _exit means that the folder could not be entered or the program not be run. Shells
  // use 127 for a command not found, and _exit skips the exit handlers and buffers copied from the
  // parent.
  if (::chdir(folder_.c_str()) == 0) ::execvp(words[0], words.data());
  ::_exit(127);
}
void Screen::run(std::vector<std::string> arguments) {
  // Emptied before the action, so that answer() tells what this one caused.
  said_.clear();
  arguments.insert(arguments.begin(), "xdotool");
  int status = 0;
  ::waitpid(start(arguments, -1, -1), &status, 0);
  if (status != 0) throw std::runtime_error("xdotool failed");
  settle();
}

std::string Screen::read_line(int from) {
  std::string line;
  // One letter at a time, so that nothing after the newline is taken from the pipe and lost. The
  // letter read in the body is appended by the loop's last part.
  for (char letter; line.empty() || line.back() != '\n'; line += letter) {
    pollfd source{from, POLLIN, 0};
    if (::poll(&source, 1, kLongestWait) <= 0 || ::read(from, &letter, 1) <= 0) throw std::runtime_error("no answer");
  }
  return line;
}

void Screen::send(const std::string& lines) {
  for (std::size_t sent = 0; sent < lines.size();) {
    const ssize_t n = ::write(to_program_, lines.data() + sent, lines.size() - sent);
    if (n <= 0) throw std::runtime_error("the program takes no lines");
    sent += std::size_t(n);
  }
}
/// Sends an empty line and waits until the program has taken it. Any other line would make it look for changes, and so
/// mend a screen that a click has left stale.
void Screen::wait_for_mark() {
  send("\n");
  const auto given_up = std::chrono::steady_clock::now() + std::chrono::milliseconds(kLongestWait);
  // FIONREAD on the pipe counts the bytes the program hasn't read yet; 0 means that the mark is
  // taken. The output is read meanwhile, as a program blocked on a full output pipe would never
  // get to its input.
  for (int unread = 0; ::ioctl(to_program_, FIONREAD, &unread) == 0 && unread > 0;) {
    if (std::chrono::steady_clock::now() > given_up) throw std::runtime_error("no answer; so far: " + said_);
    pollfd source{from_program_, POLLIN, 0};
    if (::poll(&source, 1, 2) > 0 && !read_answer())
      throw std::runtime_error("the program ended; it said last: " + said_);
  }
}
bool Screen::read_answer() {
  char piece[65536];
  const ssize_t n = ::read(from_program_, piece, sizeof piece);
  if (n > 0) said_.append(piece, std::size_t(n));
  return n > 0;
}

std::string Screen::type(const std::string& lines) {
  said_.clear();
  send(lines.empty() || lines.ends_with('\n') ? lines : lines + "\n");
  settle();
  return said_;
}
std::string Screen::type_until(const std::string& text, const std::string& lines) {
  const auto given_up = std::chrono::steady_clock::now() + std::chrono::milliseconds(kLongestWait);
  std::string all = type(lines);
  while (all.find(text) == all.npos) {
    if (std::chrono::steady_clock::now() > given_up) throw std::runtime_error("`" + text + "' never came, but: " + all);
    // type() clears said_, so the pieces are added up here; the text may be split between two of
    // them.
    all += type("");
  }
  return all;
}
double Screen::parameter(const std::string& name) {
  const std::string answer = type("param " + name);
  return std::stod(answer.substr(answer.find('=') + 1));
}
/// The program reads on only when its answers are out and its windows show them, so the second mark tells that they
/// are.
void Screen::settle() {
  wait_for_mark();
  wait_for_mark();
  // The manager may still be placing or resizing windows. Once it is done, the program needs
  // another two marks to take in the events and draw.
  if (manager_) {
    wait_for_manager();
    wait_for_mark();
    wait_for_mark();
  }
  for (pollfd source{from_program_, POLLIN, 0}; ::poll(&source, 1, 0) > 0 && read_answer();) {
  }
}

/// A window manager works in order: when it has answered this question, it has done what was asked before.
void Screen::wait_for_manager() {
  Display* display = static_cast<Display*>(connection_);
  const ::Window root = DefaultRootWindow(display), asker = XCreateSimpleWindow(display, root, 0, 0, 1, 1, 0, 0, 0);
  // Asked for before the message goes out, so that the reply can't be missed. The manager replies
  // by setting a property on this window, which is never shown.
  XSelectInput(display, asker, PropertyChangeMask);
  XEvent event = {};
  event.xclient.type = ClientMessage;
  event.xclient.window = asker;
  event.xclient.message_type = XInternAtom(display, "_NET_REQUEST_FRAME_EXTENTS", False);
  event.xclient.format = 32;
  XSendEvent(display, root, False, SubstructureRedirectMask | SubstructureNotifyMask, &event);
  // The check comes before poll(), since it sends what is queued and may find an event already
  // read from the connection, for which poll() would wait in vain.
  while (!XCheckWindowEvent(display, asker, PropertyChangeMask, &event)) {
    pollfd source{ConnectionNumber(display), POLLIN, 0};
    if (::poll(&source, 1, kLongestWait) <= 0) throw std::runtime_error("the window manager doesn't answer");
  }
  XDestroyWindow(display, asker);
}

bool Screen::find_window(const std::string& window, Area& area, bool with_frame) {
  Display* display = static_cast<Display*>(connection_);
  ::Window root, parent, *children = nullptr;
  unsigned count = 0;
  XQueryTree(display, DefaultRootWindow(display), &root, &parent, &children, &count);
  // From the topmost window down; a full title comes before a part of one.
  int best = 0;
  for (unsigned i = count; i-- > 0;) {
    const ::Window inner = titled_window(display, children[i]);
    char* name = nullptr;
    if (!inner || !XFetchName(display, inner, &name)) continue;
    const std::string title = name;
    XFree(name);
    const int match = title == window ? 2 : title.find(window) != std::string::npos ? 1 : 0;
    const ::Window wanted = with_frame ? children[i] : inner;
    XWindowAttributes facts;
    // A lower window replaces the choice only with a better match. Looking for "Info", a window
    // "Info 2" on top is taken at first, and a window "Info" below it then wins with 2 over 1.
    if (match <= best || !XGetWindowAttributes(display, wanted, &facts) || facts.map_state != IsViewable) continue;
    area = {0, 0, facts.width, facts.height, wanted};
    ::Window child;
    XTranslateCoordinates(display, wanted, root, 0, 0, &area.x, &area.y, &child);
    best = match;
  }
  if (children) XFree(children);
  return best > 0;
}
Screen::Area Screen::area_of(const std::string& window) {
  Area area;
  if (!find_window(window, area)) throw std::runtime_error("no window `" + window + "'");
  return area;
}
Screen::Area Screen::frame_of(const std::string& window) {
  Area area;
  if (!find_window(window, area, true)) throw std::runtime_error("no window `" + window + "'");
  return area;
}
bool Screen::window_open(const std::string& window) {
  Area area;
  return find_window(window, area);
}

void Screen::close(const std::string& window) {
  Display* display = static_cast<Display*>(connection_);
  XEvent event = {};
  event.xclient.type = ClientMessage;
  event.xclient.window = area_of(window).id;
  event.xclient.message_type = XInternAtom(display, "WM_PROTOCOLS", False);
  event.xclient.format = 32;
  event.xclient.data.l[0] = long(XInternAtom(display, "WM_DELETE_WINDOW", False));
  XSendEvent(display, event.xclient.window, False, NoEventMask, &event);
  // There is no settle() here, as the program may end by this and settle() would then throw; XSync
  // only makes sure that the server has the message.
  XSync(display, False);
}

void Screen::move(const std::string& window, int x, int y) {
  const Area area = area_of(window);
  run({"mousemove", std::to_string(area.x + x), std::to_string(area.y + y)});
}
void Screen::click(const std::string& window, int x, int y, int button, int times) {
  const Area area = area_of(window);
  run({"mousemove", std::to_string(area.x + x), std::to_string(area.y + y), "click", "--repeat", std::to_string(times),
       "--delay", "10", std::to_string(button)});
}
void Screen::drag(const std::string& window, int x0, int y0, int x1, int y1, int button) {
  std::vector<std::array<int, 2>> path;
  // Nine places in eight equal steps, cut to whole pixels: from 0 to 100 they are 0, 12, 25, 37,
  // 50 and so on.
  for (int step = 0; step <= 8; ++step) path.push_back({x0 + (x1 - x0) * step / 8, y0 + (y1 - y0) * step / 8});
  drag(window, path, button);
}
void Screen::drag(const std::string& window, const std::vector<std::array<int, 2>>& path, int button) {
  const Area area = area_of(window);
  std::vector<std::string> words;
  for (const auto& [x, y] : path) {
    words.insert(words.end(), {"mousemove", std::to_string(area.x + x), std::to_string(area.y + y)});
    // There are three words only after the first place, so the button goes down there and stays
    // down along the path.
    if (words.size() == 3) words.insert(words.end(), {"mousedown", std::to_string(button)});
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
void Screen::hold_button(bool down) {
  run({down ? "mousedown" : "mouseup", "1"});
}
void Screen::hold_key(const std::string& key, bool down) {
  run({down ? "keydown" : "keyup", key});
}
void Screen::write(const std::string& window, const std::string& text) {
  const Area area = area_of(window);
  // The "--" lets a text begin with a minus.
  run({"mousemove", std::to_string(area.x + area.width / 2), std::to_string(area.y + area.height / 2), "type",
       "--delay", "1", "--", text});
}

Picture Screen::picture(const std::string& window) {
  settle();
  Display* display = static_cast<Display*>(connection_);
  Area area = {0, 0, DisplayWidth(display, 0), DisplayHeight(display, 0), 0};
  if (!window.empty()) area = area_of(window);
  // Taken from the root window, so whatever covers the window is in the picture too.
  XImage* image = XGetImage(display, DefaultRootWindow(display), area.x, area.y, unsigned(area.width),
                            unsigned(area.height), AllPlanes, ZPixmap);
  if (!image) throw std::runtime_error("no picture of the screen");
  Picture picture{area.width, area.height, {}};
  for (int y = 0; y < area.height; ++y)
    for (int x = 0; x < area.width; ++x) {
      // The 24 bits are red, green and blue from the top: 0x102030 becomes 16, 32, 48.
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
  // The output is read and dropped, so that a full pipe can't hold up the end.
  while (::poll(&source, 1, kLongestWait) > 0 && ::read(from_program_, piece, sizeof piece) > 0) {
  }
  int status = 0;
  ::waitpid(program_, &status, 0);
  // Keeps the destructor from signalling an id that has been waited for and may belong to another
  // process by now.
  program_ = 0;
  // An exit status of 3 gives 3; an end by signal 9 gives 137.
  return WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
}

}  // namespace vortikal
