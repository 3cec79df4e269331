/*
 * Computes the signed Gauss code of arbitrary polylines by letting them stand in for the global
 * link. gauss_code_from_polylines builds an OtherLink, runs the diagram functions on it and gets
 * the former link back when that object is destroyed, on failure as well as on success. The
 * command `pgauss` sends the current link's own components along this path.
 */
#include "dynamics/invariants/polyline_code.h"

#include <utility>

#include "command/command.h"
#include "core/link.h"
#include "core/output.h"
#include "dynamics/measures/diagram.h"
#include "dynamics/measures/knot_codes.h"

namespace vortikal {

namespace {

/// The diagram functions look at the one link. While this lives, that is another one.
class OtherLink {
 public:
  explicit OtherLink(const std::vector<std::vector<Vector3>>& polylines) {
    std::swap(link, own_);
    for (const auto& polyline : polylines) {
      ComponentRecord& c = link.component.emplace_back();
      // The range includes its last bead: polylines of 3 and 4 points get beads 0 to 2 and 3 to 6.
      c.first = link.bead_count;
      link.position.insert(link.position.end(), polyline.begin(), polyline.end());
      link.bead_count = int(link.position.size());
      c.last = link.bead_count - 1;
    }
    link.component_count = int(link.component.size());
    link.prev.resize(link.position.size());
    link.next.resize(link.position.size());
    relink_all_components();
  }
  ~OtherLink() { std::swap(link, own_); }
  OtherLink(const OtherLink&) = delete;
  OtherLink& operator=(const OtherLink&) = delete;

 private:
  LinkModel own_;
};

}  // namespace

std::optional<std::string> gauss_code_from_polylines(const std::vector<std::vector<Vector3>>& polylines) {
  const OtherLink other(polylines);
  XingList list = find_diagram(link.position);
  if (!check_diagram(list)) return {};
  return gauss_code(std::move(list));
}

void register_polyline_code_command() {
  register_command(
      "pgauss",
      [](const CommandWords&) {
        // These are copies, since the link's own positions are swapped away during the
        // computation.
        std::vector<std::vector<Vector3>> polylines;
        for (int k = 0; k < link.component_count; ++k)
          polylines.emplace_back(link.position.begin() + link.component[k].first,
                                 link.position.begin() + link.component[k].last + 1);
        if (const auto code = gauss_code_from_polylines(polylines)) output_text(*code + "\n");
      },
      kHarmless);
}

}  // namespace vortikal
