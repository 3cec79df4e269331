/*
 * Runs `pdfout`: it settles the file name, then lets write_converted_file call back into convert,
 * which hands the names to a Lua script as globals and runs it. The settings that the conversion
 * needs differently are held by guards inside convert.
 */
#include "export/figures/pdf.h"

#include "bridge/lua/lua_engine.h"
#include "command/trust.h"
#include "core/files.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/output.h"
#include "export/figures/figure.h"
#include "export/figures/postscript_options.h"
#include "export/images/converter.h"
#include "export/models/surface.h"

namespace vortikal {

namespace {

std::string converter_path = "not set";

bool convert(const std::string& file, const std::string& title) {
  const LuaVMPointer vm = lua_open_default();
  const Kept quiet(quiet_figures, true);
  const Kept titled(figure_title, title);
  const Kept extension(postscript_options.extension, ".eps");  // the script looks for this file
  const OwnLines own;
  // The script starts only when all three globals could be set.
  return lua_set_global(vm, "eps2pdfConverter", converter_path) && lua_set_global(vm, "eps2pdfFilename", file) &&
         lua_set_global(vm, "eps2pdfSource", file + ".eps") && lua_run_file(vm, "VX-eps2pdf");
}

}  // namespace

void pdfout_command(const CommandWords& line) {
  if (line.word(1) == "-path") {
    if (line.count() != 2) return output_textf("path is `%s'\n", converter_path.c_str());
    // The path names a program for the script to use, so it changes only where starting programs
    // is allowed.
    if (may_start_programs()) converter_path = line.word(2);
    return;
  }
  if (link.bead_count == 0) return output_text("nothing to output\n");
  if (page_hides_link()) return;
  const std::string name = line.count() ? add_extension(".pdf", line.word(1)) : "knot.pdf";
  // The title is the name without its directories: `a/b.pdf` gives `b.pdf`. Without a slash, npos
  // + 1 is 0 and the whole name stays.
  const std::string title = name.substr(name.rfind('/') + 1);
  if (write_converted_file(name, "PDF", "%PDF", [&](const std::string& file) { return convert(file, title); }))
    output_textf("PDF written to `%s'.\n", name.c_str());
  else
    output_text("`psout' writes the same figure as EPS, without another program.\n");
}

}  // namespace vortikal
