/*
 * Loads shared libraries at run time and lets them work on the link. There are three separate
 * kinds: named plug-ins in `plugins`, which reach the program through find_host_function and are
 * called with a text; one library in `updater`, whose functions work directly on the bead
 * positions; and one generator in `hedgehogs`, which fills a buffer with a new knot. User commands
 * pass through plugin_command, which refuses them while `plugin_runs` is set, so that a command
 * sent by a plug-in can't close the library whose code is being executed.
 */
#include "bridge/peers/plugins.h"

#include <algorithm>
#include <filesystem>
#include <list>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include <dlfcn.h>

#include "bridge/peers/plugin_interface.h"
#include "command/command.h"
#include "command/options.h"
#include "command/trust.h"
#include "construct/shaping/construction.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "dynamics/relax/relax.h"

namespace vortikal {

namespace {

static_assert(sizeof(Vector3) == 3 * sizeof(double));  // plug-ins see the beads as plain numbers

constexpr int kFirstPlugins = 10, kMostPlugins = 108;

// unique_ptr doesn't call this for null, so a failed dlopen needs no special care.
struct CloseLibrary {
  void operator()(void* library) const { ::dlclose(library); }
};
using Library = std::unique_ptr<void, CloseLibrary>;

// The callback points into the library and is valid just as long as the slot holds it. Destroying
// the slot closes the library.
struct PluginSlot {
  std::string name;
  Library library;
  PluginCallback* callback = nullptr;
};
struct {
  std::list<PluginSlot> loaded;
  // How many plug-ins may be loaded at once; it grows by plugin_alloc and never shrinks.
  int most = 0;
  std::string callback_name;  // the last one that a plug-in has told
  int beads_wanted = 0;       // since `start_component`
} plugins;

// When `library` is set, all three functions are set too; users of the pointers test the library
// first.
struct {
  Library library;
  PluginBeadFunction *update = nullptr, *copy = nullptr, *paste = nullptr;
  // Stays between calls, and `beads` keeps the number last given to the library.
  PluginBeadBlock block{};
  int beads_held = 0;  // since the last paste
} updater;

struct {
  Library library;
  PluginGenerator* generate = nullptr;
} hedgehogs;

/// While a plug-in runs, no library may go away under it.
bool plugin_runs = false;

// What plug-ins call.

double* store(double* out, const Vector3& v) {
  out[0] = v.x, out[1] = v.y, out[2] = v.z;
  return out;
}
// Returns a copy, so the output of mult_vector and add_vector may be one of their inputs: the sums
// are finished before store writes.
Vector3 vector_at(const double* v) {
  return {v[0], v[1], v[2]};
}
double* first_bead() {
  // An empty vector has no element whose address could be taken.
  return link.position.empty() ? nullptr : &link.position[0].x;
}
double* random_unit_vector(double* v) {
  return store(v, vec_random_unit());
}
double* zero_vector(double* v) {
  return store(v, kOrigin);
}
double* mult_vector(double* out, const double* in, double s) {
  return store(out, s * vector_at(in));
}
double* add_vector(double* out, const double* a, const double* b) {
  return store(out, vector_at(a) + vector_at(b));
}
double* start_plugin_component(int n) {
  // Cleared before anything can fail, so that finish_component after a failed start returns 0
  // instead of adding beads that were never filled.
  plugins.beads_wanted = 0;
  if (n < 1) {
    report_messagef("!bad value of `%d' for number of beads", n);
    return nullptr;
  }
  if (!start_construction(n, 1, true)) return nullptr;
  plugins.beads_wanted = n;
  // Points into the link itself: for n = 5 the plug-in has 15 doubles to fill, and must do so
  // before it calls finish_component.
  return first_bead();
}
int finish_plugin_component() {
  // Taking the number and clearing it in one step makes a second finish without a new start return
  // 0.
  const int n = std::exchange(plugins.beads_wanted, 0);
  // The room is checked again, because the plug-in may have sent commands since the start that
  // changed the link.
  if (n == 0 || link.bead_count + n > link.bead_capacity || link.component_count >= link.component_capacity) return 0;
  add_component(n, true);
  return 1;
}
int send_command(const char* line) {
  // The 1 says that the line was handed over, not that the command succeeded.
  execute_command(line);
  return 1;
}

void* find_host_function(const char* name) {
  // The functions go out as plain pointers, so no compiler checks their types. Each signature has
  // to agree with the list in plugin_interface.h, and a change here needs one there.
  static const struct {
    std::string_view name;
    void* function;
  } kPluginHostFunctions[] = {{"rand_integer", reinterpret_cast<void*>(random_int_range)},
                              {"rand_uniform", reinterpret_cast<void*>(random_uniform)},
                              {"random_unit_vector", reinterpret_cast<void*>(random_unit_vector)},
                              {"zero_vector", reinterpret_cast<void*>(zero_vector)},
                              {"mult_vector", reinterpret_cast<void*>(mult_vector)},
                              {"add_vector", reinterpret_cast<void*>(add_vector)},
                              {"start_component", reinterpret_cast<void*>(start_plugin_component)},
                              {"finish_component", reinterpret_cast<void*>(finish_plugin_component)},
                              {"send_command", reinterpret_cast<void*>(send_command)}};
  for (const auto& entry : kPluginHostFunctions)
    if (entry.name == name) return entry.function;
  report_messagef("!can't find function `%s'", name);
  return nullptr;
}
void name_callback(const char* name) {
  // Keeps a copy of the name only; plugin_load looks the function up after init has returned.
  plugins.callback_name = name;
  output_textf("plugin callback is `%s'\n", name);
}

// Libraries.

/// Only from folders that belong to the user or to the installation; empty when it isn't there.
std::string find_library(const std::string& file) {
  std::error_code error;
  const auto program_folder = std::filesystem::read_symlink("/proc/self/exe", error).parent_path().string();
  // A name with a slash, such as `../x`, could lead out of these folders and finds nothing. The
  // preferences folder comes first, so a library of the user wins over one of the same name in the
  // installation.
  if (file.find('/') == file.npos)
    for (const std::string& folder : {program.preferences, program_folder, program.home + "/macOS"})
      if (std::filesystem::is_regular_file(folder + "/" + file, error)) return folder + "/" + file;
  return {};
}

template <class Function>
Function* find_symbol(const Library& library, const char* name) {
  // Null when the library has no such symbol. Nothing checks that the symbol really has the type
  // Function; the caller vouches for it.
  return reinterpret_cast<Function*>(::dlsym(library.get(), name));
}

std::list<PluginSlot>::iterator find_plugin(const std::string& name) {
  return std::find_if(plugins.loaded.begin(), plugins.loaded.end(),
                      [&](const PluginSlot& p) { return p.name == name; });
}

void tell_of_closing(const std::string& name) {
  output_textf("closing old `%s' plugin\n", name.c_str());
}
void close_plugin(std::list<PluginSlot>::iterator plugin) {
  // Must come before the erase, which destroys the name together with the slot.
  tell_of_closing(plugin->name);
  plugins.loaded.erase(plugin);
}

void plugin_load(const std::string& name) {
  // Closed before the new one is opened: dlopen would hand back a library that is still loaded,
  // and a rebuilt file wouldn't be read. It also frees a place for the count below. The old
  // plug-in is gone even if the new one then fails to load.
  if (const auto old = find_plugin(name); old != plugins.loaded.end()) close_plugin(old);
  if (int(plugins.loaded.size()) >= plugins.most) return report_message("!no available plugins");
  const std::string file = "lib" + name + ".dylib";
  output_textf("looking for `%s'\n", file.c_str());
  const std::string path = find_library(file);
  if (path.empty()) return report_messagef("!can't open file `%s'", file.c_str());
  // RTLD_LOCAL keeps the symbols of the libraries apart, as each one exports its own `init`. From
  // here on, each early return closes the library through the local slot.
  PluginSlot plugin{name, Library(::dlopen(path.c_str(), RTLD_LAZY | RTLD_LOCAL))};
  if (!plugin.library) return report_messagef("!can't load library from `%s'", path.c_str());
  auto* init = find_symbol<PluginInit>(plugin.library, "init");
  if (!init) return report_message("!can't find init() function!");
  output_textf("loaded plugin from `%s'\n", path.c_str());
  // Set before init, because init can already send commands through the lookup it is given.
  const Kept runs(plugin_runs, true);
  init(0, "hello from Vortikal", name_callback, find_host_function);
  // Looked up only now, since it is init that tells the name of the callback.
  plugin.callback = find_symbol<PluginCallback>(plugin.library, plugins.callback_name.c_str());
  if (!plugin.callback) {
    report_message("!can't find plugin callback function!");
    return tell_of_closing(name);
  }
  plugins.loaded.push_back(std::move(plugin));
}

void plugin_call(const std::string& name, const std::string& text) {
  const auto plugin = find_plugin(name);
  if (plugin == plugins.loaded.end()) return report_messagef("!no plugin with name `%s'", name.c_str());
  // While this is set, `plugin unload` from within the callback is refused, so the slot and its
  // library outlast the call.
  const Kept runs(plugin_runs, true);
  plugin->callback(text.c_str());
}

void plugin_unload(const std::string& name) {
  const auto plugin = find_plugin(name);
  if (plugin == plugins.loaded.end()) return report_messagef("!no `%s' plugin opened", name.c_str());
  close_plugin(plugin);
}

void plugin_alloc(int n) {
  // A smaller number is passed over silently: after 20, a request for 15 leaves 20. A number above
  // 108 is refused with a message and changes nothing.
  if (n <= plugins.most) return;
  if (n > kMostPlugins)
    return report_messagef("!absurd value of `%d' plugins requested (maximum is %d), ignoring you...", n, kMostPlugins);
  plugins.most = n;
  output_textf("space for %d plugins allocated\n", n);
}

// The library that moves beads.

bool open_updater() {
  if (updater.library) {
    report_message("!plugin already opened");
    return true;
  }
  const char* file = "libupdate.dylib";
  // Asked here as well, because plugin_update comes from the relaxation and not through
  // plugin_command.
  const std::string path = may_start_programs() ? find_library(file) : "";
  Library library(path.empty() ? nullptr : ::dlopen(path.c_str(), RTLD_LAZY | RTLD_LOCAL));
  if (!library) return report_failure(text_printf("!can't open plugin `%s'", file));
  output_textf("Opened library `%s'\n", file);
  // Holds references to the pointers in `updater`, so that the loop fills them in place.
  const struct {
    const char* name;
    PluginBeadFunction*& function;
  } functions[] = {{"update", updater.update}, {"copy", updater.copy}, {"paste", updater.paste}};
  for (const auto& [name, function] : functions) {
    function = find_symbol<PluginBeadFunction>(library, name);
    if (!function) return report_failure(text_printf("!can't find %s() function", name));
  }
  output_text("Found update(), copy(), and paste() functions!\n");
  // Moved only after the three functions are found. On a failure above, the local library closes
  // and `updater.library` stays empty, so pointers already filled aren't used.
  updater.library = std::move(library);
  return true;
}

void call_updater(PluginBeadFunction* function) {
  const Kept runs(plugin_runs, true);
  // Before the library touches the beads, so that the state ahead of the call can be brought back.
  undo_checkpoint();
  // Set anew for each call, since the storage of the positions may have moved when the link was
  // rebuilt.
  updater.block.positions = first_bead();
  function(&updater.block);
}
/// The functions that work on the beads as they are now.
void call_updater_with_link(PluginBeadFunction* function) {
  updater.block.beads = link.bead_count;
  call_updater(function);
}

void plugin_update() {
  // Opens the library at the first step that needs it; if that fails, the step does nothing to the
  // beads.
  if (updater.library || open_updater()) call_updater_with_link(updater.update);
}

void plugin_paste() {
  if (!updater.library) return report_message("!no plugin defined!");
  call_updater_with_link(updater.paste);
  // Remembered apart from the block, because a later update overwrites `block.beads` with the
  // number of beads in the link at that time.
  updater.beads_held = link.bead_count;
}

/// The link gets the beads that the plug-in holds, as one component.
void plugin_copy() {
  if (!updater.library) return report_message("!no plugin defined!");
  if (updater.beads_held > 0) updater.block.beads = updater.beads_held;
  const int n = updater.block.beads;
  if (n == 0) return report_message("!the plugin holds no beads, enter `plugin tpaste' first");
  // With 100 beads pasted and 60 in the link now, the link is emptied and given room for 100
  // before the library writes. With equal numbers the positions are overwritten in place.
  if (n != link.bead_count && !start_construction(n, 1, true)) return;
  call_updater(updater.copy);
  // A new construction has its beads in place but no component yet, so it is added here. Past this
  // line the link had n beads already, and its components are merged into one.
  if (n != link.bead_count) return add_component(n, true);
  if (link.component_count > 1) link.component[0].flags = 0;  // hidden or selected was only a part
  link.component_count = 1;
  link.component[0].first = 0;
  // The last index belongs to the component: 100 beads run from 0 to 99.
  link.component[0].last = n - 1;
  // Needs the new borders set above. The clusters go as well, as they were found for the former
  // components.
  relink_component(0);
  forget_clusters();
  knot_changed();
}

void plugin_tupdate() {
  if (!updater.library) return report_message("!no plugin defined!");
  // Unlike plugin_update, this never opens the library by itself, and it reports the movement on
  // its own.
  call_updater_with_link(updater.update);
  knot_moved();
}

void plugin_tclose() {
  if (!updater.library) return report_message("!not loaded");
  // Closes the library and clears the pointers, the block and the number of beads held in one
  // step.
  updater = {};
}

// The library that makes random knots.

bool load_hedgehogs() {
  const std::string path = find_library("libgenHH.dylib");
  if (path.empty()) return report_failure("!can't open file `libgenHH.dylib'");
  if (hedgehogs.library) output_text("closing old plugin\n");
  hedgehogs.library.reset(::dlopen(path.c_str(), RTLD_LAZY | RTLD_LOCAL));
  if (!hedgehogs.library) return report_failure(text_printf("!can't open plugin `%s'", path.c_str()));
  hedgehogs.generate = find_symbol<PluginGenerator>(hedgehogs.library, "genHH");
  if (!hedgehogs.generate) {
    // Keeps the rule that a loaded library has its generator, on which plugin_genHH relies when it
    // tests the library alone.
    hedgehogs.library.reset();
    return report_failure("!can't find genHH() function!");
  }
  output_textf("loaded plugin from `%s'\n", path.c_str());
  return true;
}

void plugin_genHH(const CommandWords& line) {
  if (match_abbrev(line.word(2), "load")) return void(load_hedgehogs());
  const int n = line.integer(2);
  // The first use loads the library; `plugin genHH load` does it explicitly.
  if (!hedgehogs.library && !load_hedgehogs()) return report_message("!plugin not loaded");
  // A closed polygon needs at least three edges; this also turns away a zero or negative number
  // before it becomes the size of the vector.
  if (n < 3) return report_messagef("!bad value of `%d' for number of edges", n);
  if (!make_room_for_construction(n, 1, true)) return;
  // The generator writes into a buffer of its own, not into the link. If it returns 0,
  // start_construction isn't reached, and that is the call that empties the link.
  std::vector<Vector3> points(static_cast<std::size_t>(n));
  {
    // The inner block ends the mark as soon as the generator has returned.
    const Kept runs(plugin_runs, true);
    if (!hedgehogs.generate(n, &points[0].x, random_uniform)) return;
  }
  if (!start_construction(n, 1, true)) return;
  // The order matters: the positions must be in place before add_component makes the n beads a
  // component.
  std::copy(points.begin(), points.end(), link.position.begin());
  add_component(n, true);
  output_textf("generalized hedgehog knot created with %d edges\n", n);
}

void plugin_command(const CommandWords& line) {
  static constexpr OptionWord<> kOptions[] = {
      {"load", [](const CommandWords& words) { plugin_load(words.word(2)); }},
      {"alloc", [](const CommandWords& words) { plugin_alloc(words.integer(2)); }},
      {"unload", [](const CommandWords& words) { plugin_unload(words.word(2)); }},
      {"close", [](const CommandWords& words) { plugin_unload(words.word(2)); }},
      {"call", [](const CommandWords& words) { plugin_call(words.word(2), words.word(3)); }},
      {"tinit", [](const CommandWords&) { open_updater(); }},
      {"tcopy", [](const CommandWords&) { plugin_copy(); }},
      {"tpaste", [](const CommandWords&) { plugin_paste(); }},
      {"tupdate", [](const CommandWords&) { plugin_tupdate(); }},
      {"tclose", [](const CommandWords&) { plugin_tclose(); }}};
  // What a library does is bound by no level.
  if (!may_start_programs()) return;
  // A running plug-in can reach this through send_command. Loading, closing and nested calls are
  // refused alike until it returns.
  if (plugin_runs) return report_message("!a plugin is running");
  // Gives the first ten places at the first command, so `plugin alloc` is needed only for more.
  if (plugins.most < kFirstPlugins) plugin_alloc(kFirstPlugins);
  if (run_option(kOptions, line)) return;
  if (match_abbrev_nocase(line.word(1), "genHH")) return plugin_genHH(line);
  report_messagef("!unknown option `%s'", line.word(1).c_str());
}

}  // namespace

void register_plugin_commands() {
  register_command("plugin", plugin_command);
  // Hooks the bead library into the relaxation, where it runs without a command and so without the
  // tests in plugin_command.
  on_relax_step(RelaxStep::Plugin, plugin_update);
}

}  // namespace vortikal
