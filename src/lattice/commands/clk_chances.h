#pragma once

#include <string_view>

namespace vortikal {

/// Derives the chances of the moves from the fugacity of the settings, and gives them to one component, or to all with
/// -1.
void bfacf_init_values(int component = -1);
/// Gives them the chances of the settings as they are.
void apply_chances(int component = -1);

/// What the method needs to know of the engine; to be called after a change of either.
void prepare_method();
/// Tells which method is on, and how a run goes.
void bfacf_blurt_method_info();
/// The panel's buttons have changed the method.
void bfacf_set_method();

/// The name under which `zlen` looks fugacities up: that of the last knot in the engine that has one.
void remember_knot_name(std::string_view name);

}  // namespace vortikal
