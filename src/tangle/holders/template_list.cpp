#include "tangle/holders/template_list.h"

#include <algorithm>

#include "command/command.h"
#include "construct/links/conway_notation.h"
#include "core/link.h"
#include "core/output.h"

namespace vortikal {

std::list<TangleTemplate> tangle_templates;

TangleTemplate* installed_template(char command) {
  const auto found = std::ranges::find(tangle_templates, command, &TangleTemplate::command);
  return found == tangle_templates.end() ? nullptr : &*found;
}

bool install_tangle_template(std::string_view name) {
  constexpr std::string_view kReserved = "e><#*rxy@_0i?co!~zZ+-.,ND";
  if (tangle_holders.empty()) return report_failure("!need at least one tangle holder");
  if (link.component_count < 2)
    return report_failure(text_printf("!too few components (%d) to install as tangle template", link.component_count));
  if (!tangle_holders_are_sound()) return false;
  const char command = name.empty() ? 't' : name[0];
  if (kReserved.find(command) != kReserved.npos) {
    output_textf("`%c' is a reserved tangle command\n", command);
    return false;
  }
  const int vertices = lookup_basic_polyhedron(command), holders = int(tangle_holders.size());
  if (vertices && vertices != holders) {
    output_textf("command `%c' expects %d tangle holders, current link has %d\n", command, vertices, holders);
    return false;
  }

  TangleTemplate* pattern = installed_template(command);
  if (pattern)
    print_verbose("overwriting previous template...\n");
  else
    pattern = &tangle_templates.emplace_back();
  *pattern = {command, tangle_holders, {link.position.begin(), link.position.begin() + link.bead_count}, {}};
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    pattern->strands.push_back({c.first, c.last, c.closed});
  }
  execute_command("name init");
  execute_command("meta -init");
  print_verbose(
      text_printf("current link installed as tangle template with tangle calculator command `%c'\n", command));
  return true;
}

}  // namespace vortikal
