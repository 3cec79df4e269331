/*
 * Makes a PDF of the current figure by way of a Lua script that works on scratch files. convert
 * gives the script its file names and the converter's path, and returns the result in memory;
 * pdfout_command writes that to the wanted name only when it looks like a PDF.
 */
#include "export/pdf.h"

#include <filesystem>

#include "bridge/lua_engine.h"
#include "core/files.h"
#include "core/link.h"
#include "core/output.h"
#include "export/figure.h"

namespace vortikal {

namespace {

// Lasts for the session and goes to the script as it stands, even while it still has this first
// value.
std::string converter_path = "not set";

/// Lets the script write its file beside all others, so that an old one stays until the new one is whole.
std::optional<std::string> convert() {
  const std::string scratch = make_temp_name(), file = scratch + ".pdf";
  const LuaVMPointer vm = lua_open_default();
  const QuietFigures quiet;
  const OwnLines own;
  const bool done = lua_set_global(vm, "eps2pdfConverter", converter_path) &&
                    lua_set_global(vm, "eps2pdfFilename", file) &&
                    lua_set_global(vm, "eps2pdfSource", figure_file_name(scratch)) && lua_run_file(vm, "VX-eps2pdf");
  std::optional<std::string> pdf;
  // Read into memory here because the next step removes the scratch files.
  if (done && std::filesystem::exists(file)) pdf = read_whole_file(file);
  remove_temporary_files(scratch);
  return pdf;
}

}  // namespace

void pdfout_command(const CommandWords& line) {
  if (line.word(1) == "-path") {
    if (line.count() < 2) return output_textf("path is `%s'\n", converter_path.c_str());
    // The path names a program to be run, so it changes only where starting programs is allowed.
    if (may_start_programs()) converter_path = line.word(2);
    return;
  }
  if (link.bead_count == 0) return output_text("nothing to output\n");
  const std::string name = line.count() ? add_extension(".pdf", line.word(1)) : "knot.pdf";
  const std::optional<std::string> pdf = convert();
  // A script can finish and still leave something else, so the first bytes are checked before the
  // file of that name is touched.
  if (!pdf || !pdf->starts_with("%PDF")) return report_messagef("!no PDF was written to `%s'", name.c_str());
  if (write_whole_file(name, *pdf)) output_textf("PDF written to `%s'.\n", name.c_str());
}

}  // namespace vortikal
