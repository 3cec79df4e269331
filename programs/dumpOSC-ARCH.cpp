// dumpOSC PORT: receives Open Sound Control packets from programs on this machine and prints each message as a line of
// the command language: the parts of its address, then its arguments. "/rotate/x" with the number 10 is "rotate x 10".
// It ends when nobody reads what it prints.

#include <charconv>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <string_view>

#include <arpa/inet.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include "core/bytes.h"

using vortikal::ByteReader;

namespace {

constexpr int kDeepestBundle = 16;

/// Texts end with a zero and fill multiples of four bytes.
std::string_view read_text(ByteReader& reader, std::string_view packet) {
  const std::size_t start = reader.position(), end = packet.find('\0', start);
  if (end == packet.npos) return reader.fail(), "";
  reader.take((end - start) / 4 * 4 + 4);
  return packet.substr(start, end - start);
}

/// One word of the language, whatever the sender has put into it.
std::string word_of(std::string_view text) {
  bool plain = !text.empty();
  std::string word;
  for (char c : text) {
    const bool letter = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9');
    plain = plain && (letter || std::string_view("+-._:=").find(c) != std::string_view::npos);
    word += c == '"' || c == '\\' ? '\'' : static_cast<unsigned char>(c) < ' ' || c == 127 ? ' ' : c;
  }
  return plain ? word : '"' + word + '"';
}

template <class Number>
std::string number_word(Number number) {
  char digits[64];
  return {digits, std::to_chars(digits, digits + sizeof digits, number).ptr};
}
/// The shortest decimal number that stands for the same value.
template <class Real>
std::string real_word(ByteReader& reader, Real number) {
  if (!std::isfinite(number)) reader.fail();
  return number_word(number);
}

std::string read_argument(ByteReader& reader, std::string_view packet, char type) {
  switch (type) {
    case 'i':
      return number_word(reader.read_int_be());
    case 'f':
      return real_word(reader, reader.read_float_be());
    case 'd':
      return real_word(reader, reader.read_double_be());
    case 'h': {
      const auto high = std::uint64_t(reader.read_unsigned_be()) << 32;
      return number_word(std::int64_t(high | reader.read_unsigned_be()));
    }
    case 's':
    case 'S':
      return word_of(read_text(reader, packet));
    case 'c': {
      const char letter = char(reader.read_unsigned_be());
      return word_of({&letter, 1});
    }
    case 'T':
      return "on";
    case 'F':
      return "off";
    default:
      reader.fail();
      return "";  // nothing that a command could take
  }
}

void print_message(std::string_view packet) {
  ByteReader reader(packet);
  const std::string_view address = read_text(reader, packet);
  std::string line;
  for (std::size_t start = 1, end; start < address.size(); start = end + 1) {
    end = std::min(address.find('/', start), address.size());
    if (end > start) line += (line.empty() ? "" : " ") + word_of(address.substr(start, end - start));
  }
  // Old senders leave out the types of a message without arguments.
  const std::string_view types = reader.left() ? read_text(reader, packet) : ",";
  if (line.empty() || !types.starts_with(',')) return;
  for (char type : types.substr(1)) line += " " + read_argument(reader, packet, type);
  if (reader.ok()) std::puts(line.c_str());
}

void print_packet(std::string_view packet, int depth = 0) {
  if (packet.starts_with('/')) return print_message(packet);
  if (!packet.starts_with(std::string_view("#bundle\0", 8)) || depth > kDeepestBundle) return;
  ByteReader reader(packet);
  reader.take(16);  // the time for which it is meant: now
  while (reader.left() > 4) {
    const std::size_t size = reader.read_unsigned_be();
    if (size > reader.left()) return;
    print_packet(reader.take(size), depth + 1);
  }
}

/// Only programs on this machine reach it.
int listen_at(int family, int port) {
  const int socket = ::socket(family, SOCK_DGRAM | SOCK_CLOEXEC, 0);
  if (socket < 0) return -1;
  sockaddr_in address4{};
  address4.sin_family = AF_INET;
  address4.sin_port = htons(std::uint16_t(port));
  address4.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  sockaddr_in6 address6{};
  address6.sin6_family = AF_INET6;
  address6.sin6_port = address4.sin_port;
  address6.sin6_addr = in6addr_loopback;
  const int only = 1;
  if (family == AF_INET6) ::setsockopt(socket, IPPROTO_IPV6, IPV6_V6ONLY, &only, sizeof only);
  const bool bound = family == AF_INET ? ::bind(socket, reinterpret_cast<sockaddr*>(&address4), sizeof address4) == 0
                                       : ::bind(socket, reinterpret_cast<sockaddr*>(&address6), sizeof address6) == 0;
  if (bound) return socket;
  ::close(socket);
  return -1;
}

}  // namespace

int main(int count, char** words) {
  const int port = count == 2 ? std::atoi(words[1]) : 0;
  if (port < 1 || port > 65535) {
    std::fputs("usage: dumpOSC PORT\n", stderr);
    return 2;
  }
  pollfd sources[] = {{listen_at(AF_INET, port), POLLIN, 0}, {listen_at(AF_INET6, port), POLLIN, 0}, {1, 0, 0}};
  if (sources[0].fd < 0) {
    std::fprintf(stderr, "can't listen at port %d\n", port);
    return 1;
  }
  std::string packet(65536, '\0');
  while (::poll(sources, 3, -1) >= 0 && !(sources[2].revents & (POLLERR | POLLHUP | POLLNVAL))) {
    for (int i = 0; i < 2; ++i) {
      if (!(sources[i].revents & POLLIN)) continue;
      const ssize_t size = ::recv(sources[i].fd, packet.data(), packet.size(), 0);
      if (size > 0) print_packet(std::string_view(packet).substr(0, std::size_t(size)));
    }
    if (std::fflush(stdout) != 0) return 0;
  }
}
