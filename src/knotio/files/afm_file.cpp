#include "knotio/files/afm_file.h"

#include <cctype>
#include <charconv>
#include <optional>

#include "construct/shaping/construction.h"
#include "core/files.h"
#include "core/link.h"
#include "core/output.h"

namespace vortikal {

bool afm_read(const std::string& path, int columns, int rows) {
  constexpr double kStep = 0.1;
  const std::optional<std::string> text = read_whole_file(path);
  if (!text) return false;
  const long points = long(columns) * rows;
  output_textf("Reading AFM data %d x %d points (%ld points total).\n", columns, rows, points);
  if (columns < 1 || rows < 1 || !start_construction(points, 1, true)) return false;
  const char *at = text->data(), *const end = at + text->size();
  int count = 0;
  for (; count < points; ++count) {
    while (at < end && (std::isspace((unsigned char)*at) || *at == '+')) ++at;
    int height;
    const auto [rest, error] = std::from_chars(at, end, height);
    if (error != std::errc()) {
      report_messagef("!End of data unexpected, only read %d points.", count);
      break;
    }
    at = rest;
    link.position[count] = {(-columns / 2 + count % columns) * kStep, (-rows / 2 + count / columns) * kStep,
                            double(height)};
  }
  if (count > 0) add_component(count, false);
  output_textf("Read %d points from file `%s'.\n", count, path.c_str());
  return count > 0;
}

}  // namespace vortikal
