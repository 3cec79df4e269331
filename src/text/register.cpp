/*
 * Gathers the registrations of the text modules in one call, in fixed order.
 */
#include "app/modules.h"
#include "text/txt_command.h"
#include "text/txt_drawing.h"
#include "text/txt_xing_labels.h"

namespace vortikal {

void register_text_modules() {
  register_txt_command();
  register_txt_drawing();
  register_txt_xing_labels();
}

}  // namespace vortikal
