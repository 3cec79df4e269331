/*
 * Supplies weak fallback definitions of two functions and a hook slot, which give way to ordinary
 * definitions of the same names at link time.
 */
#include "app/windows.h"
#include <vector>
#include <utility>
#include "dynamics/relax/relax.h"
#include "render/draw/draw_knot.h"
namespace vortikal {
std::vector<std::pair<RelaxStep, void(*)()>> stub_steps;
__attribute__((weak)) void on_relax_step(RelaxStep s, void (*f)()) { stub_steps.push_back({s,f}); }
__attribute__((weak)) Slot<void(int)> lua_draw_hook;
__attribute__((weak)) void set_prompt(const std::string&) {}
}
