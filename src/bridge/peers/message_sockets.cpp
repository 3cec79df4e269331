/*
 * Carries notifications between processes of one user over Unix stream sockets, one socket file
 * for each listening process, named by its process id. The sending side connects to the files in
 * the folder one after another and writes the whole text; the receiving side is polled, and
 * gathers bytes for each connection until the sender closes it. The listening socket and the
 * unfinished arrivals are shared in `own`, so nothing arrives before open_message_socket has
 * succeeded.
 */
#include "bridge/peers/message_sockets.h"

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <optional>
#include <string_view>

#include <fcntl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/time.h>
#include <sys/un.h>
#include <unistd.h>

#include "core/output.h"
#include "core/program.h"
#include "platform/descriptor.h"

namespace vortikal {

namespace {

// Bounds what one connection can make this program hold in memory; an arrival that grows beyond it
// is dropped with its connection.
constexpr std::size_t kLongestMessage = 64u << 20;  // bytes
constexpr timeval kPatience{2, 0};                  // with a program that is busy

struct Arrival {
  Descriptor connection;
  std::string text;
};
struct {
  Descriptor socket;
  std::string folder;  // where it lies
  // Connections whose senders haven't closed yet; they stay here from one call of
  // take_notifications to the next.
  std::vector<Arrival> arrivals;
} own;

std::string message_folder() {
  return program.preferences + "/messages";
}
std::string own_name() {
  return std::to_string(::getpid());
}

/// The folder, when nobody else may enter it.
Descriptor open_folder(const std::string& path) {
  // The checks below are made on the opened descriptor, not on the path, so they hold for the very
  // folder that is used afterwards. A symbolic link in the last place of the path is refused.
  Descriptor folder(::open(path.c_str(), O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC));
  struct stat facts;
  // The mask picks the rights of group and others: 0700 gives 0 and passes, 0750 gives 050 and is
  // refused.
  if (folder && (::fstat(folder.get(), &facts) != 0 || facts.st_uid != ::geteuid() || (facts.st_mode & 077)))
    return Descriptor();
  return folder;
}

/// Addresses of sockets are short; this one is, however deep the folder lies.
sockaddr_un address_in(const Descriptor& folder, const std::string& name) {
  sockaddr_un address{};
  address.sun_family = AF_UNIX;
  // Goes through the open descriptor, so `/proc/self/fd/7/12345` takes 21 characters whatever the
  // real path is. The folder must stay open until connect or bind has used the address.
  const std::string path = "/proc/self/fd/" + std::to_string(folder.get()) + "/" + name;
  path.copy(address.sun_path, sizeof address.sun_path - 1);
  return address;
}

bool send_all(int connection, std::string_view text) {
  while (!text.empty()) {
    // Without MSG_NOSIGNAL a receiver that closes early would end this program with SIGPIPE. A
    // send that runs into the time limit of the socket returns -1 and counts as failure here.
    const ssize_t n = ::send(connection, text.data(), text.size(), MSG_NOSIGNAL);
    if (n < 0 && errno == EINTR) continue;
    if (n <= 0) return false;
    text.remove_prefix(std::size_t(n));
  }
  return true;
}

/// The length tells whether the sender could finish; nothing when it couldn't.
std::optional<Notification> parse(std::string_view text) {
  // When there is no zero byte, npos + 1 wraps to 0. A whole message with name A, key k and value
  // v is `6`, zero, then the six bytes of the three texts with their zeros: start is 2, and 8 - 2
  // gives 6 again.
  const std::size_t start = text.find('\0') + 1;
  if (start == 0 || std::to_string(text.size() - start) != text.substr(0, start - 1)) return {};
  text.remove_prefix(start);
  std::vector<std::string> texts;
  for (std::size_t end; (end = text.find('\0')) != text.npos; text.remove_prefix(end + 1))
    texts.emplace_back(text.substr(0, end));
  Notification notification;
  if (!texts.empty()) notification.name = texts[0];
  // Entry 0 is the name, so pairs begin at 1; a last key without a value is left out.
  for (std::size_t i = 1; i + 1 < texts.size(); i += 2) notification.entries.emplace_back(texts[i], texts[i + 1]);
  return notification;
}

}  // namespace

const std::string* Notification::find(const std::string& key) const {
  const auto entry = std::find_if(entries.begin(), entries.end(), [&](const auto& e) { return e.first == key; });
  return entry == entries.end() ? nullptr : &entry->second;
}

bool post_notification(const Notification& notification) {
  const Descriptor folder = open_folder(message_folder());
  if (!folder) return false;  // nobody has ever listened
  // The zero byte separates the texts, so none of them may contain one, or parse would split it
  // and shift the keys and values after it.
  std::string text = notification.name + '\0';
  for (const auto& [key, value] : notification.entries) text += key + '\0' + value + '\0';
  text = std::to_string(text.size()) + '\0' + text;
  std::error_code error;
  // Names are gathered before the loop, because the loop may delete files from the folder that is
  // being read.
  std::vector<std::string> names;
  for (const auto& entry : std::filesystem::directory_iterator(message_folder(), error))
    names.push_back(entry.path().filename());
  bool heard = false;
  for (const std::string& name : names) {
    if (name == own_name()) continue;
    const Descriptor connection(::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0));
    ::setsockopt(connection.get(), SOL_SOCKET, SO_SNDTIMEO, &kPatience, sizeof kPatience);
    const sockaddr_un address = address_in(folder, name);
    if (::connect(connection.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0) {
      // A socket file remains after its process dies, and connecting to it is then refused. Other
      // errors, such as a full queue, are told, and the process still counts as a listener.
      if (errno == ECONNREFUSED) {
        ::unlinkat(folder.get(), name.c_str(), 0);  // left behind by a program that has crashed
        continue;
      }
      report_messagef("!process %s doesn't answer", name.c_str());
    } else if (!send_all(connection.get(), text)) {
      report_messagef("!process %s has not taken the whole message", name.c_str());
    }
    heard = true;
  }
  return heard;
}

bool open_message_socket() {
  // When the preferences folder has changed since the last call, the old socket is closed and a
  // new one is bound in the new place.
  if (own.socket && own.folder == message_folder()) return true;
  close_message_socket();
  std::error_code error;
  std::filesystem::create_directories(program.preferences, error);
  ::mkdir(message_folder().c_str(), 0700);
  // The result of mkdir isn't looked at, as the folder mostly exists already; open_folder decides
  // whether it will do.
  const Descriptor folder = open_folder(message_folder());
  if (!folder) return report_failure(text_printf("!others may enter the folder `%s'", message_folder().c_str()));
  // Non-blocking, so that take_notifications returns at once when nobody has connected.
  Descriptor socket(::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
  // A dead process with the same id may have left its file, and bind fails on a name that exists;
  // hence the removal first.
  const sockaddr_un address = address_in(folder, own_name());
  ::unlinkat(folder.get(), own_name().c_str(), 0);
  if (::bind(socket.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0 ||
      ::listen(socket.get(), SOMAXCONN) != 0)
    return report_failure(text_printf("!can't listen in the folder `%s'", message_folder().c_str()));
  own.socket = std::move(socket);
  own.folder = message_folder();
  return true;
}

void close_message_socket() {
  // Uses the folder remembered at opening, since the preferences may point elsewhere by now.
  if (!own.socket) return;
  ::unlink((own.folder + "/" + own_name()).c_str());
  own.socket = Descriptor();
  own.arrivals.clear();
}

std::vector<Notification> take_notifications() {
  while (own.socket) {
    Descriptor connection(::accept4(own.socket.get(), nullptr, nullptr, SOCK_CLOEXEC | SOCK_NONBLOCK));
    if (!connection) break;
    own.arrivals.push_back({std::move(connection), {}});
  }
  std::vector<Notification> complete;
  // True removes the arrival and closes its connection: at the end of the text, when it is too
  // long, and on a read error.
  std::erase_if(own.arrivals, [&](Arrival& arrival) {
    char piece[65536];
    ssize_t n;
    while ((n = ::read(arrival.connection.get(), piece, sizeof piece)) > 0) {
      arrival.text.append(piece, std::size_t(n));
      if (arrival.text.size() > kLongestMessage) return true;
    }
    // EAGAIN means that the sender has more to write or hasn't closed yet; what has come so far is
    // kept for the next call.
    if (n < 0) return errno != EAGAIN && errno != EINTR;
    // Here n is 0: the sender has closed. A text cut short fails the length check in parse and is
    // dropped without a message.
    if (auto notification = parse(arrival.text)) complete.push_back(std::move(*notification));
    return true;
  });
  return complete;
}

}  // namespace vortikal
