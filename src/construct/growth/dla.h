#pragma once

namespace vortikal {

/// `dla`: diffusion-limited aggregation. Walkers wander at random, stick where they touch what has grown, and let it
/// grow by a segment.
void register_dla_command();

}  // namespace vortikal
