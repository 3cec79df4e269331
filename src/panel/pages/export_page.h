#pragma once

namespace vortikal {

void register_export_page();

}  // namespace vortikal
