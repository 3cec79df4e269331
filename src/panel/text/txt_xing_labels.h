#pragma once

namespace vortikal {

void txt_delete_xing_labels();
/// Numbers and signs beside the crossings, while `txt xing` is on.
void register_txt_xing_labels();

}  // namespace vortikal
