/*
 * Feeds VECT text straight to the reader and checks the global link it fills, then the exact
 * message for each broken text. The link is cleared before every read, so indices count from 0.
 */
#include "knotio/files/read_vect.h"

#include <algorithm>
#include <string>
#include <vector>

#include "core/link.h"
#include "core/output.h"
#include "support/session.h"

namespace vortikal {

class VectReader : public Session {};

TEST_F(VectReader, ReadsComponentsAndRefusesBrokenFiles) {
  const std::vector<ComponentRecord> before = link.component;  // colours stay with the place
  auto read = [](const std::string& text) {
    clear_link();
    return read_vect_file(text);
  };
  // Beads 0 to 2 are open; the count -5 makes beads 3 to 7 a closed ring, so bead 7 leads back to
  // 3. Only the second component has a colour, and its green of 1.5 is kept above 1, while the
  // first keeps its place's red.
  ASSERT_TRUE(
      read("2 8 2 # three counts\n\n3\n-5\n0 1\n0 0 0 1 0 0\n1 1 0 0 0 1\n0 0 1 0 0 2\n0 0 3 0 0 4\n1 1.5 0 1\n"));
  EXPECT_EQ(link.component_count, 2);
  EXPECT_FALSE(link.component[0].closed);
  EXPECT_TRUE(link.component[1].closed);
  EXPECT_EQ(link.component[1].beads(), 5);
  EXPECT_EQ(link.next[7], 3);
  EXPECT_EQ(link.component[0].red, 0.6);
  EXPECT_EQ(link.component[1].green, 1.5);
  EXPECT_EQ(par.scmode, 4);
  struct {
    // The last case promises 4 vertices, but its components claim 3 + 3.
    const char *text, *message;
  } const broken[] = {
      {"1 4 0\n-4\n0\n0 0 0\n1 0 0\n1 1 0\n", "*** error reading coordinate line, expecting three numbers\n"},
      {"1 4\n", "*** wrong number of items on line #2 of file, expecting three integers\n"},
      {"900000000 4 0\n-4\n", "*** detestable value of 900000000 for number of components\n"},
      {"1 900000000 0\n-4\n", "*** ridiculous value of 900000000 for number of vertices\n"},
      {"2 4 0\n3 3\n0 0\n0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0\n", "*** ridiculous value of 4 for number of vertices\n"}};
  for (const auto& [text, message] : broken) {
    const OutputCapture capture;
    EXPECT_FALSE(read(text));
    EXPECT_EQ(capture.text(), message);
  }
  clear_link();
  // Clearing the link does not restore colours, so the records saved at the start are put back for
  // later tests.
  std::copy(before.begin(), before.end(), link.component.begin());
}

}  // namespace vortikal
