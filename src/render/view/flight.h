#pragma once

namespace vortikal {

/// Registers `fly`: while the link relaxes, the camera follows a course through it, around a component or along paths.
void register_flight();

}  // namespace vortikal
