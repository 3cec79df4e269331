#pragma once

#include <string>

namespace vortikal {

/// Lays out 49 knots, of which an oracle chooses six again and again in every idle moment. "pick" ends that and tells
/// the last choice; "music" lets the oracle be heard.
void lottery_start(const std::string& word);
/// One consultation of the oracle.
void lottery_draw();

}  // namespace vortikal
