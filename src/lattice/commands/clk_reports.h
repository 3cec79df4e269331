#pragma once

namespace vortikal {

// Measures of the engine's knot for the strip chart; 0 without an engine.

int bfacf_entropy();  ///< moves that are possible now
double bfacf_stos();  ///< edges to straight runs
double bfacf_vtos();  ///< edges to what the bounding box could hold, in per cent

/// The numbers of edges after the last batches, as far as the user wants them.
void record_length(int edges);
/// Another knot comes into the engine.
void forget_lengths();

}  // namespace vortikal
