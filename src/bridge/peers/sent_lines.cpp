/*
 * Marks an undo step and forgets the previous message before executing the line.
 */
#include "bridge/peers/sent_lines.h"

#include "command/command.h"
#include "core/link.h"
#include "core/output.h"

namespace vortikal {

void run_sent_line(std::string_view line) {
  undo_pending = true;
  forget_last_message();
  execute_command(line);
}

}  // namespace vortikal
