#pragma once

namespace vortikal {

/// `txt`: makes and manages the texts over the view.
void register_txt_commands();

}  // namespace vortikal
