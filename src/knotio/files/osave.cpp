/*
 * Implements `osave`, which dumps the link as bare binary arrays, and keeps `oload` as a name that
 * only reports its removal. The image is built in memory and written in one go. With par.HVA on,
 * the graph is saved instead; with par.sview on, the rotation matrix goes in front.
 */
#include "knotio/files/osave.h"

#include "command/command.h"
#include "construct/growth/graph.h"
#include "core/bytes.h"
#include "core/files.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"
#include "knotio/objects/file_names.h"
#include "render/camera/camera.h"

namespace vortikal {

namespace {

void write_raw_image(const CommandWords& line) {
  std::string name = line.word(1);
  if (name.empty()) return report_message("!Needs an argument.");
  if (!fill_in_iteration(name) || nothing_to_write(link.bead_count)) return;
  if (par.HVA) {
    const std::string graph = graph_file_content();
    if (!graph.empty() && write_whole_file(name, graph)) output_textf("Graph saved to file `%s'.\n", name.c_str());
    return;
  }
  ByteWriter out;
  if (par.sview) {
    // The length is given because the tag ends in two zero bytes, which a plain C string would
    // lose.
    out.text({"View-M\0\0", 8});
    for (double x : view.rotation_matrix.m) out.write_double_le(x);
  }
  // Only the order tells the arrays apart, so it must stay. Integers take 4 bytes and doubles 8:
  // one component of 100 beads makes 4 + 8 + 4 + 800 + 2400 = 3216 bytes.
  out.write_int_le(std::uint32_t(link.component_count));
  for (int k = 0; k < link.component_count; ++k) {
    out.write_int_le(std::uint32_t(link.component[k].first));
    out.write_int_le(std::uint32_t(link.component[k].last));
  }
  out.write_int_le(std::uint32_t(link.bead_count));
  for (const std::vector<int>* neighbours : {&link.prev, &link.next})
    for (int b = 0; b < link.bead_count; ++b) out.write_int_le(std::uint32_t((*neighbours)[b]));
  for (int b = 0; b < link.bead_count; ++b)
    for (double x : {link.position[b].x, link.position[b].y, link.position[b].z}) out.write_double_le(x);
  if (!write_whole_file(name, out.bytes())) return;
  if (par.sview) output_text("\nView matrix saved.\n\n");
  if (par.verbose) output_textf("%s saved to `%s'.\n", knot_or_link_word().c_str(), name.c_str());
}

}  // namespace

void register_osave() {
  register_command("osave", write_raw_image);
  register_command("oload", [](const CommandWords&) { report_message("!command has been removed"); });
}

}  // namespace vortikal
