#pragma once

// What plug-in libraries and the program know of each other. A plug-in needs nothing else of the program.

extern "C" {

/// Gives a function of the program by its name, or null:
///   int     rand_integer(int low, int high)                         low to high - 1
///   double  rand_uniform()                                          between 0 and 1
///   double* random_unit_vector(double* v)                           vectors are three doubles
///   double* zero_vector(double* v)
///   double* mult_vector(double* out, const double* in, double s)
///   double* add_vector(double* out, const double* a, const double* b)
///   double* start_component(int n)       empties the link; gives the room for n beads to fill, or null
///   int     finish_component()           makes a closed component of them
///   int     send_command(const char* line)
typedef void* (*PluginLookup)(const char* name);
/// Tells the program which function of the library `plugin call` calls: void NAME(const char* text).
typedef void (*PluginNameCallback)(const char* name);
/// A library libNAME.dylib exports this as `init`; it is called once.
typedef void PluginInit(int zero, const char* greeting, PluginNameCallback name_callback, PluginLookup lookup);
typedef void PluginCallback(const char* text);

/// The beads that the functions `update`, `copy` and `paste` of libupdate.dylib work on.
struct PluginBeadBlock {
  int unused;
  int beads;
  double* positions;  ///< three for each bead
};
typedef void PluginBeadFunction(PluginBeadBlock* block);

/// The function `genHH` of libgenHH.dylib fills n bead positions; 0 when it can't.
typedef int PluginGenerator(int n, double* positions, double (*random)());
}
