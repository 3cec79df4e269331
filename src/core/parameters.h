#pragma once

#include <cstdint>

namespace vortikal {

enum class ParameterKind { Integer, Real, Truth, Colour };

/// The values of all named parameters. Modules read and write them directly: `par.hooke`, `par.dirty = 1`. A member is
/// called like the parameter, save where C++ forbids it: '-' and ' ' become '_', "4dw" is `p4dw`, "new" is `new_link`,
/// "try" is `try_`. Two typed names of one value share a member.
struct ParameterValues {
  using Integer = int;
  using Real = double;
  using Truth = int;
  using Colour = std::uint32_t;
#define PARAMETER(member, kind, setter, start, name, meaning) kind member = start;
#define SECOND_NAME(member, kind, setter, name, meaning)
#include "core/parameters.def"
#undef PARAMETER
#undef SECOND_NAME
};

extern ParameterValues par;

}  // namespace vortikal
