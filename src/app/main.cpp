#include "app/startup.h"

int main(int count, char** arguments) { return vortikal::run_program_with({arguments + 1, arguments + count}); }
