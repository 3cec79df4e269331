#pragma once

#include <optional>
#include <vector>

#include "command/command.h"
#include "core/vector.h"

namespace vortikal {

// What the arguments of many commands name: an axis, a component, a range of components.

/// Ends the handler with a message when the number has a fraction.
int whole_number(const CommandWords& line, int argument);

struct Axis {
  int index;          ///< 0 for x, 1 for y, 2 for z
  Vector3 direction;  ///< of unit length; against the axis for a capital letter
};
/// What a command takes beside the letters x, y and z.
enum AxisSpelling : unsigned { kAxisCapitals = 1, kAxisDigits = 2 };
/// Nothing for another letter; what is said then is the command's affair.
std::optional<Axis> read_axis(char letter, unsigned also = 0);

/// The component that an argument names: by its name, as "last", "ntlast" or "largest", or by a number, which may lie
/// outside the link. -1 after a message when no component has the name.
int component_argument(const CommandWords& line, int argument);
/// The same within the link, all for "all", the open ones for "open". Empty after a message when there is none.
std::vector<int> chosen_components(const CommandWords& line, int argument);

/// Both ends belong to it.
struct ComponentRange {
  int first = 0, last = -1;
  ComponentRange ordered() const;  ///< the lower end first
  ComponentRange clipped() const;  ///< without what lies outside the link
  bool in_link() const;
};
ComponentRange all_components();
/// From the component of one argument to that of another, or of the same one; "last" may be abbreviated. The ends are
/// as they were typed. Nothing after a message.
std::optional<ComponentRange> read_component_range(const CommandWords& line, int first, int last);

}  // namespace vortikal
