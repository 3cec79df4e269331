#pragma once

#include <map>
#include <string>

namespace vortikal {

/// Values by name that the user or a module attaches to the link; saved with it.
using MetaList = std::map<std::string, std::string>;
extern MetaList scene_meta;

/// Replaces an entry of the same name.
void meta_set(const std::string& name, const std::string& value);
void meta_set_number(const std::string& name, double number);
inline void meta_clear() {
  scene_meta.clear();
}

}  // namespace vortikal
