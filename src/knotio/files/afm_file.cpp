/*
 * Turns a text of whole numbers into one component over a square grid, with each number as the
 * height z of its bead. The beads are written straight into the link's positions and become a
 * component once reading has ended.
 */
#include "knotio/files/afm_file.h"

#include <cctype>
#include <charconv>
#include <optional>

#include "construct/shaping/construction.h"
#include "core/files.h"
#include "core/link.h"
#include "core/output.h"

namespace vortikal {

bool afm_read(const std::string& path) {
  constexpr int kColumns = 256, kRows = 256, kPoints = kColumns * kRows;
  constexpr double kStep = 0.1;
  const std::optional<std::string> text = read_whole_file(path);
  if (!text) return false;
  output_textf("Reading AFM data %d x %d points (%d points total).\n", kColumns, kRows, kPoints);
  if (!start_construction(kPoints, 1, true)) return false;
  const char *at = text->data(), *const end = at + text->size();
  int count = 0;
  for (; count < kPoints; ++count) {
    while (at < end && (std::isspace((unsigned char)*at) || *at == '+')) ++at;
    int height;
    const auto [rest, error] = std::from_chars(at, end, height);
    // A word that is no number ends the reading too. The points before it still become the
    // component.
    if (error != std::errc()) {
      report_messagef("!End of data unexpected, only read %d points.", count);
      break;
    }
    at = rest;
    // Columns run fastest: with `count` 257 the bead is in column 1 of row 1, so x and y are both
    // (-128 + 1) * 0.1 = -12.7.
    link.position[count] = {(-kColumns / 2 + count % kColumns) * kStep, (-kRows / 2 + count / kColumns) * kStep,
                            double(height)};
  }
  while (at < end && std::isspace((unsigned char)*at)) ++at;
  if (count == kPoints && at < end)
    report_messagef("!the file holds more than %d rows of %d heights; longer rows run on into the next", kRows,
                    kColumns);
  if (count > 0) add_component(count, false);
  output_textf("Read %d points from file `%s'.\n", count, path.c_str());
  return count > 0;
}

}  // namespace vortikal
