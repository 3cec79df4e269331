#pragma once

namespace vortikal {

/// Movies: the whole link as it was at several moments, played in the view window.
void register_movie_commands();

}  // namespace vortikal
