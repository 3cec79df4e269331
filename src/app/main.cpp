/*
 * Hands the arguments, without the program's own name, to run_vortikal.
 */
#include "app/startup.h"

int main(int count, char** arguments) {
  return vortikal::run_vortikal({arguments + 1, arguments + count});
}
