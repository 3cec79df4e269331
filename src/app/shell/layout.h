#pragma once

namespace vortikal {

/// After the Help window has opened or closed: the view and the Command Window make room for it or take it back, unless
/// the user has given them a size.
void share_room_with_help();

}  // namespace vortikal
