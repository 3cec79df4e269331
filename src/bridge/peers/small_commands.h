#pragma once

namespace vortikal {

struct SystemVersion {
  int major = 0, minor = 0;
};
/// Lists the names of the environment variables, never their values, on standard error, and gives the version of the
/// operating system.
SystemVersion dump_process_info();

void register_misc_commands();

}  // namespace vortikal
