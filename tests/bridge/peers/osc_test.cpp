/*
 * Tests the listener that turns OSC packets from the network into command lines. Sender finds a
 * free port on this machine and sends packets there, which the helpers build byte by byte. The
 * first test runs the listener program alone and reads the lines it prints. The second goes
 * through a window, where such lines run as commands from outside and some are not obeyed.
 * Datagrams can be lost before the listener is ready, so both tests send again until an answer
 * comes.
 */
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <vector>

#include <arpa/inet.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/utsname.h>
#include <unistd.h>

#include "core/bytes.h"
#include "platform/process.h"
#include "support/screen.h"
#include "support/session.h"

namespace vortikal {

namespace {

/// What a sender on this machine does.
class Sender {
 public:
  Sender() : socket_(::socket(AF_INET, SOCK_DGRAM, 0)) {
    // A port that was free a moment ago.
    const int probe = ::socket(AF_INET, SOCK_DGRAM, 0);
    // The port is still 0 here, which lets the system choose one at the bind. The chosen port is
    // then read back into the address, and closing the probe frees it for the listener.
    address_.sin_family = AF_INET;
    address_.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address_;
    ::bind(probe, reinterpret_cast<sockaddr*>(&address_), size);
    ::getsockname(probe, reinterpret_cast<sockaddr*>(&address_), &size);
    ::close(probe);
  }
  ~Sender() { ::close(socket_); }
  std::string port() const { return std::to_string(ntohs(address_.sin_port)); }
  void send(const std::string& packet) const {
    ::sendto(socket_, packet.data(), packet.size(), 0, reinterpret_cast<const sockaddr*>(&address_), sizeof address_);
  }

 private:
  int socket_;
  sockaddr_in address_{};
};

// Strings end with at least one zero byte and fill whole groups of four: 2 characters become 4
// bytes, 7 become 8, and 4 become 8.
std::string text(std::string value) {
  value.resize(value.size() / 4 * 4 + 4);
  return value;
}
std::string number(int value) {
  ByteWriter writer;
  writer.write_int_be(value);
  return writer.release();
}
std::string real(float value) {
  ByteWriter writer;
  writer.write_float_be(value);
  return writer.release();
}
// After the name comes a time of eight bytes, here 0 and 1, which in OSC means at once. Each
// packet then follows its own size.
std::string bundle(const std::vector<std::string>& packets) {
  std::string whole = text("#bundle") + number(0) + number(1);
  for (const std::string& packet : packets) whole += number(int(packet.size())) + packet;
  return whole;
}

}  // namespace

class OscListener : public Session {};

TEST_F(OscListener, PrintsMessagesAsCommandLines) {
  const Sender sender;
  utsname machine{};
  ::uname(&machine);
  ListeningProgram listener;
  ASSERT_TRUE(listener.start({std::string("dumpOSC-") + machine.machine, sender.port()}));
  // Waits for the next lines; an empty result means that the listener has ended.
  const auto next_lines = [&] {
    std::vector<std::string> lines;
    while (lines.empty() && listener.running()) lines = listener.take_lines();
    return lines;
  };
  std::vector<std::string> lines;
  // Packets sent before the port is open are lost, so the greeting is repeated.
  while (lines.empty() && listener.running()) {  // until it listens
    sender.send(text("/ready") + text(","));
    ::poll(nullptr, 0, 5);
    lines = listener.take_lines();
  }
  // The tags T and F carry no bytes of their own. Inside a quoted string a double quote turns into
  // a single one and a line end into a space, so that one message stays one line.
  const struct {
    std::string packet, line;
  } cases[] = {
      {text("/rotate/x") + text(",f") + real(0.1f), "rotate x 0.1"},
      {text("/torus") + text(",iiTF") + number(2) + number(-3), "torus 2 -3 on off"},
      {text("/echo") + text(",s") + text("a;b \"c\n%"), "echo \"a;b 'c %\""},
      {text("/vscale") + text(",sf") + text("=") + real(0.5f), "vscale = 0.5"},
      {text("/plain"), "plain"},
      {bundle({text("/scale") + text(",i") + number(2)}), "scale 2"},
  };
  // The others have, in turn, no padding, no bytes at all, a number that is missing, a type that
  // isn't taken, and a size of 99 with one byte behind it.
  const std::string broken[] = {"/x",
                                "",
                                text("/x") + text(",i"),
                                text("/x") + text(",f") + number(0x7f800000),  // infinite
                                text("/x") + text(",b") + number(0),
                                bundle({}) + number(99) + "x"};
  for (const auto& [packet, line] : cases) {
    // The broken packets go first, so a line made from one of them would show up before the
    // expected one.
    for (const std::string& bad : broken) sender.send(bad);
    sender.send(packet);
    // Answers to repeated greetings may still be waiting, and they are skipped.
    do lines = next_lines();
    while (!lines.empty() && lines.back() == "ready");
    EXPECT_EQ(lines, std::vector<std::string>{line});
  }
}

TEST(OscWindow, RunsWhatArrivesAsLinesFromOutside) {
  Screen screen;
  const Sender sender;
  EXPECT_NE(screen.type("osc stop").find("/dumpOSC-"), std::string::npos);  // the first use tells the listener
  // The lowest port that is taken; 2047 is refused below.
  EXPECT_EQ(screen.type("osc port 2048"), "OSC port is 2048\n");
  EXPECT_NE(screen.type("osc port 2047").find("bad value of 2047"), std::string::npos);
  screen.type("osc port " + sender.port());
  const std::string started =
      "startOSCOnPort: " + sender.port() + "\nlistening for OSC messages on port " + sender.port() + "\n";
  EXPECT_EQ(screen.type("osc start"), started);
  // One packet with three commands: the torus knot must appear, while the save must leave no file.
  const std::string packet =
      bundle({text("/torus") + text(",iii") + number(2) + number(3) + number(50),
              text("/save") + text(",s") + text("stolen.k"), text("/osc/path") + text(",s") + text("/bin/true")});
  std::string said;
  // Asks again after each packet, up to 1000 times, since the listener needs a while to start.
  for (int i = 0; i < 1000 && said.find("50 beads") == said.npos; ++i) {
    sender.send(packet);
    said = screen.type("info");
  }
  EXPECT_NE(said.find("50 beads"), std::string::npos);
  EXPECT_FALSE(std::filesystem::exists(screen.folder() + "/stolen.k"));
  // The listener starts as before, with the same messages.
  EXPECT_EQ(screen.type("osc stop\nosc start"), "stopOSC: terminated task\n" + started);
  screen.type("osc stop\nosc path ./nothing");
  EXPECT_NE(screen.type("osc start").find("couldn't start OSC listener"), std::string::npos);

  // With windows a sound is made of what they show.
  screen.type("torus 2 3 100\nsound seen 0.1\nrotate x 90\nsound turned 0.1");
  const auto content = [&](const char* name) {
    std::ostringstream whole;
    whole << std::ifstream(screen.folder() + "/" + name, std::ios::binary).rdbuf();
    return whole.str();
  };
  // The sum is 17600 bytes, header included.
  EXPECT_EQ(content("seen.au").size(), 24 + 26 * 169 * 4u);
  // Only the view was turned between the two, so the sound must depend on what the window shows.
  EXPECT_NE(content("seen.au"), content("turned.au"));
}

}  // namespace vortikal
