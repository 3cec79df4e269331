#pragma once

#include <string>

#include "command/command.h"
#include "core/files.h"
#include "export/figures/figure.h"

namespace vortikal {

// What a page shows beside the drawing: clip paths, a frame, a background, the discs of tangle holders. Lengths are
// those of the link; the page's own procedure toPS turns them into points.

enum class PagePath { Clip, Frame, EvenOddClip };
void write_page_path(OutputFile& file, PagePath which);
/// The link's name when it has one and it is wanted; else empty.
std::string name_below_figure();
void write_name_label(OutputFile& file, const PagePlace& place);
/// Widen the drawing's extent by what its frame, its background and its discs need.
void add_frame(FigureExtent& extent);
void add_background(FigureExtent& extent);
void add_tangle_holders(FigureExtent& extent);
void do_ps_background(OutputFile& file);
void write_tangle_holder_fills(OutputFile& file);
void write_tangle_holder_outlines(OutputFile& file);

// The options of `psoption` that belong to them. The words of each begin with word 2.

void page_path_option(PagePath which, const CommandWords& line);
void fancy_option(const CommandWords& line);
void tangle_holder_option(const CommandWords& line);
void reset_page_styles();

}  // namespace vortikal
