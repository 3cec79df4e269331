#pragma once

#include "command/command.h"

namespace vortikal {

/// `pdfout`: the figure of `psout` as a PDF file, converted by the script VX-eps2pdf of the installation.
void pdfout_command(const CommandWords& line);

}  // namespace vortikal
