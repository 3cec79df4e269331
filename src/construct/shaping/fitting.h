#pragma once

namespace vortikal {

/// Centres the link and scales it so that its half-extent along the longest axis is this.
void fit_link_to_size(double half_extent = 1.5);

void register_fitting_command();

}  // namespace vortikal
