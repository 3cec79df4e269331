/*
 * Strings open filaments together to closed loops by matching named ends. Each filament added puts
 * its two ends into pots, which are made when their name first appears. Assembling checks that
 * every pot holds two ends, walks from pot to pot, and loads the loops as the new link. All of
 * this shares one static store, filled either in one go by the two join functions or by hand with
 * the pot command, in the order init, add, finish. Ends are plain numbers: end / 2 is the filament
 * and end ^ 1 its other end.
 */
#include "construct/shaping/pots.h"

#include <algorithm>
#include <cmath>
#include <cstdarg>
#include <cstdio>
#include <unordered_map>
#include <utility>
#include <vector>

#include "command/command.h"
#include "construct/shaping/construction.h"
#include "core/files.h"
#include "core/output.h"
#include "knotio/objects/scene.h"

namespace vortikal {

namespace {

struct Pot {
  std::string name;
  std::vector<int> ends;  ///< of filament i: 2 i its start, 2 i + 1 its end
  bool done = false;      ///< a walk has passed it
};
struct {
  std::vector<Pot> pots;                             ///< in the order of their making
  std::unordered_map<std::string, int> pot_of_name;  ///< its place among them
  std::vector<Filament> filaments;                   ///< each knows the beads that its points were
  std::vector<std::string> labels;                   ///< of the filaments, for messages
  std::vector<int> pot_of_end;
} store;
bool write_points_next = false;  // at the next assembling
bool trace_on = false;           // for the rest of the run, once pots were filled by hand or in order

constexpr const char* pot_end_words[] = {"start", "end"};
constexpr const char* orientation_words[] = {"unchanged", "reversed"};

/// These lines can be very many, so they go to standard output and not into the Command Window.
void print(const char* format, ...) VORTIKAL_PRINTF(1);
void print(const char* format, ...) {
  if (par.silent) return;
  std::va_list arguments;
  va_start(arguments, format);
  std::vprintf(format, arguments);
  va_end(arguments);
}
bool tracing() {
  return trace_on && !par.silent;
}
const char* filament_name(int end) {
  return store.labels[end / 2].c_str();
}
Pot& pot_of(int end) {
  return store.pots[store.pot_of_end[end]];
}

// The new end gets the size of pot_of_end as its number, so a filament must be stored first and
// then have its start and its end attached, in this order and with nothing between.
void attach(const std::string& name) {
  // A new name gets the number that the pot pushed next will have; a known name keeps its old one.
  const auto [pot, is_new] = store.pot_of_name.try_emplace(name, int(store.pots.size()));
  if (is_new) store.pots.push_back({name, {}});
  if (is_new && tracing()) print("creating pot %s\n", name.c_str());
  store.pots[pot->second].ends.push_back(int(store.pot_of_end.size()));
  store.pot_of_end.push_back(pot->second);
}
void expect_filaments(int count) {
  store.pots.reserve(std::size_t(count));
  store.pot_of_name.reserve(std::size_t(count));
  store.filaments.reserve(std::size_t(count));
  store.labels.reserve(std::size_t(count));
  store.pot_of_end.reserve(2 * std::size_t(count));
}
void add_filament(Filament filament, const std::string& from, const std::string& to) {
  filament.beads_of_points = beads_of_points(filament);
  // The label has to be read before the next line moves the filament away.
  store.labels.push_back(filament.label());
  store.filaments.push_back(std::move(filament));
  attach(from);
  attach(to);
}

// An end at (1.02, -0.3, 2) gives "1:0:2". Two ends meet when all three coordinates round alike,
// so 0.49 and 0.51 go to different pots although they are close.
std::string nearest_whole_point(const Vector3& p) {
  const auto whole = [](double x) { return std::round(x) + 0.0; };  // adding 0 turns -0 into 0
  return text_printf("%.0f:%.0f:%.0f", whole(p.x), whole(p.y), whole(p.z));
}

/// The points of all filaments, pot by pot, for a look at what does not fit.
void write_points() {
  std::string text;
  for (const Pot& pot : store.pots)
    for (int end : pot.ends) {
      // A filament is written in full for each of its two ends, so its points appear twice.
      for (const Vector3& p : store.filaments[end / 2].points) text += text_printf("%f %f %f\n", p.x, p.y, p.z);
      text += "\n";
    }
  if (write_whole_file("_tmp.txt", text)) write_whole_file("_tmp.vxc", "");
}

long pots_left() {
  return std::ranges::count(store.pots, false, &Pot::done);
}
void trace_pots_left() {
  print("%ld pots:\n", pots_left());
  for (const Pot& pot : store.pots)
    if (!pot.done) print("%s|%d   ", pot.name.c_str(), pot.done);
  print("\n");
}
/// The walk leaves a pot by this end of a filament.
void trace_step(int component, int arc, int end) {
  // The walk marks a pot before it calls this, so the flag of this pot prints as 1. A mark on the
  // next pot means that this step closes the loop.
  const Pot &pot = pot_of(end), &next = pot_of(end ^ 1);
  print("\n\nprocessing pot %s %d\n", pot.name.c_str(), pot.done);
  print("currentPot is %s %d\n", pot.name.c_str(), pot.done);
  for (int i = 0; i < 2; ++i)
    print("filament %d (%s) in pots %s and %s\n", i, filament_name(pot.ends[i]), pot_of(pot.ends[i] & ~1).name.c_str(),
          pot_of(pot.ends[i] | 1).name.c_str());
  if (!next.done) print(end == pot.ends[0] ? "first not done %s\n" : "second not done %s\n", next.name.c_str());
  print("component %d, arc %d, moving from %s to %s, %d\n", component, arc, pot.name.c_str(), next.name.c_str(),
        next.done);
  print("\nbegin");
  for (int own : pot.ends) print("filament %s isStart %d\n", filament_name(own), own % 2 == 0);
  print("\nend");
  for (int own : next.ends) print("filament %s isStart %d\n", filament_name(own), own % 2 == 0);
  print("\nadding filament %s %s\n", filament_name(end), orientation_words[end % 2]);
}
void trace_removal(const std::vector<const Pot*>& passed) {
  // The passed pots are marked already, so adding their number gives the count from before the
  // walk.
  print("%ld pots before\ndeleting: ", pots_left() + std::ssize(passed));
  for (const Pot* pot : passed) print("%s  ", pot->name.c_str());
  print("\n%ld pots after\n", pots_left());
  trace_pots_left();
}

/// False after a message unless every pot holds two ends.
bool check_pots() {
  for (const Pot& pot : store.pots) {
    // The walk reads ends[0] and ends[1] without a test, and it is sure to return to its start
    // only because each pot has exactly one way in and one way out.
    if (pot.ends.size() != 2) {
      output_textf("bad sizes! %zu %zu  %s\n", pot.ends.size(), pot.ends.size(), pot.name.c_str());
      for (int i = 0; i < std::ssize(pot.ends); ++i) output_textf("%i: %s\n", i, filament_name(pot.ends[i]));
      return report_failure("!bad sizes!!");
    }
    if (!tracing()) continue;
    print("pot %s: ", pot.name.c_str());
    for (int end : pot.ends) print("%s of %s  `%s'", pot_end_words[end % 2], filament_name(end), pot.name.c_str());
    print("\n");
  }
  return true;
}

/// Goes from pot to pot until it is back, and adds the loop to the knot, with the name and look of its first part.
void walk_loop(const Pot& start, Knot& knot) {
  if (tracing()) print("starting with pot %s\n", start.name.c_str());
  Filament loop = store.filaments[start.ends[0] / 2];
  loop.points.clear(), loop.beads_of_points.clear();
  loop.closed = true;
  std::vector<const Pot*> passed;
  // Let pot P hold the ends 0 and 3, and Q the ends 1 and 2. The walk leaves P by 0, takes
  // filament 0 and enters Q by 1. It leaves Q by 2, takes filament 1 and enters P by 3. P is
  // marked, so the loop is complete.
  for (int end = start.ends[0]; !pot_of(end).done;) {
    pot_of(end).done = true;
    if (tracing()) trace_step(knot.numFilaments(), int(passed.size()), end);
    passed.push_back(&pot_of(end));
    const Filament& arc = store.filaments[end / 2];
    const auto append = [end](auto& to, const auto& from) {
      // An odd end means that the filament is entered at its last point, so it is added backwards.
      // Points and their bead numbers go through the same function and stay in step. Both points
      // at a joint are kept: two filaments of 5 points give 10.
      end % 2 ? to.insert(to.end(), from.rbegin(), from.rend()) : to.insert(to.end(), from.begin(), from.end());
    };
    append(loop.points, arc.points);
    append(loop.beads_of_points, arc.beads_of_points);
    // Only the hidden bit can be cleared here, so the loop is hidden only when all its parts were.
    loop.flags &= arc.flags | ~unsigned(kHiddenFlag);  // what was seen stays so
    const int far = end ^ 1;
    const std::vector<int>& ends = pot_of(far).ends;
    // The way on is the other end in the pot. When both ends of one filament share a pot, this
    // leads back to the marked pot and the filament closes on itself.
    end = ends[ends[0] == far ? 1 : 0];
  }
  // A shorter loop is left out of the knot, but its pots stay marked, so the caller doesn't walk
  // it again.
  if (loop.points.size() >= 3)
    knot.filaments.push_back(std::move(loop));
  else
    output_text("\n\nnot enough points!!\n\n");
  if (tracing()) trace_removal(passed);
}

void assemble() {
  if (!check_pots()) return;
  // The request is used up only when there are pots, so it outlasts an assembling of an empty
  // store.
  if (!store.pots.empty() && std::exchange(write_points_next, false)) write_points();
  Knot knot;
  knot.filaments.reserve(store.filaments.size());
  for (const Pot& pot : store.pots)
    if (!pot.done) walk_loop(pot, knot);
  if (knot.numVertices() < 4) {
    // Only the marks are taken back: the pots keep their ends, the link is unchanged, and a later
    // finish can walk them again.
    for (Pot& pot : store.pots) pot.done = false;
    report_message("!less than 4 beads");
    return print("*** less than 4 beads\n");
  }
  // The loops hold copies of the points, so the store can be emptied before loading.
  store = {};
  load_edited_link(knot);
}

void potInit() {
  store = {};
  trace_on = true;
  print("potInit\n");
}
// All filaments of the present link go between the same two pots. With a single open filament each
// time, the calls A B, B C and C A make one loop.
void potAdd(const Knot& knot, const std::string& from, const std::string& to) {
  print("potAdd %s %s\n", from.c_str(), to.c_str());
  trace_on = true;
  for (const Filament& filament : knot.filaments) {
    add_filament(filament, from, to);
    // By the time of joining, the link has other beads.
    std::ranges::fill(store.filaments.back().beads_of_points, -1);
  }
}
void potFinish() {
  print("potFinish\n");
  assemble();
}

void pot_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (word == "init") {
    potInit();
  } else if (word == "add") {
    potAdd(knot_from_scene(), line.word(2), line.word(3));
  } else if (word == "finish") {
    potFinish();
  } else if (word == "copy") {
    print("\n\n *** checking the pots\n");
    // Nothing is written yet: the next assembling that finds two ends in every pot does it.
    write_points_next = true;
  }
}

}  // namespace

// Each filament needs at least one point, because its first and last are read without a test.
// Every early return leaves the link as it was.
void knot_join_by_pots(Knot knot) {
  if (tracing())
    print("\n\n\n\n###############################\n\n%s %d filaments\n", knot.name.c_str(), knot.numFilaments());
  store = {};
  if (knot.numFilaments() < 2) return;
  expect_filaments(knot.numFilaments());
  for (int i = 0; i < knot.numFilaments(); ++i) {
    Filament& filament = knot.filaments[i];
    const std::string from = nearest_whole_point(filament.points.front()),
                      to = nearest_whole_point(filament.points.back());
    if (filament.closed) return report_message("not expecting any closed components!");
    if (from == to) {
      report_message("endpoints in same pot");
      return print("\n\n *** endpoints in same pot!\n");
    }
    add_filament(std::move(filament), from, to);
    // Messages then name the filament by its place in the knot, such as c0 for the first.
    store.labels.back() = "c" + std::to_string(i);
  }
  if (tracing()) {
    trace_pots_left();
    for (int end = 0; end < std::ssize(store.pot_of_end); end += 2)
      print("%s: %s %s\n", filament_name(end), pot_of(end).name.c_str(), pot_of(end + 1).name.c_str());
  }
  assemble();
}

// Pot i takes the start of filament i and the end of the one before. Three filaments run 0 to 1, 1
// to 2 and 2 to 0; a single one has both ends in pot 0 and closes on itself. Positions of the ends
// play no part.
void knot_join_in_order(Knot knot) {
  trace_on = true;
  store = {};
  expect_filaments(knot.numFilaments());
  for (int i = 0; i < knot.numFilaments(); ++i)
    add_filament(std::move(knot.filaments[i]), std::to_string(i), std::to_string((i + 1) % knot.numFilaments()));
  assemble();
}

void register_pot_command() {
  register_command("pot", pot_command);
}

}  // namespace vortikal
