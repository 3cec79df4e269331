#include "app/display.h"
#include "app/startup.h"

int main() {
  vortikal::start_program_core();
  vortikal::run_standard_input();
  vortikal::exit_program(0);
}
