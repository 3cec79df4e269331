#include "construct/shaping/pots.h"

#include <cmath>
#include <unordered_map>
#include <vector>

#include "command/command.h"
#include "command/harmless.h"
#include "construct/shaping/construction.h"
#include "core/files.h"
#include "core/output.h"
#include "knotio/objects/scene.h"

namespace vortikal {

namespace {

struct Pot {
  std::string name;
  std::vector<int> ends;  ///< of filament i: 2 i its start, 2 i + 1 its end
};
struct {
  std::vector<Pot> pots;                             ///< in the order of their making
  std::unordered_map<std::string, int> pot_of_name;  ///< its place among them
  std::vector<Filament> filaments;
  bool write_points = false;  ///< at the next assembling
} store;

void attach(const std::string& name, int end) {
  const auto [pot, is_new] = store.pot_of_name.try_emplace(name, int(store.pots.size()));
  if (is_new) store.pots.push_back({name, {}});
  store.pots[pot->second].ends.push_back(end);
}
void add_filament(const Filament& filament, const std::string& from, const std::string& to) {
  const int i = int(store.filaments.size());
  store.filaments.push_back(filament);
  attach(from, 2 * i);
  attach(to, 2 * i + 1);
}

std::string nearest_whole_point(const Vector3& p) {
  const auto whole = [](double x) { return std::round(x) + 0.0; };  // adding 0 turns -0 into 0
  return text_printf("%.0f:%.0f:%.0f", whole(p.x), whole(p.y), whole(p.z));
}

/// The points of all filaments, pot by pot, for a look at what does not fit.
void write_points() {
  std::string text;
  for (const Pot& pot : store.pots)
    for (int end : pot.ends) {
      for (const Vector3& p : store.filaments[end / 2].points) text += text_printf("%f %f %f\n", p.x, p.y, p.z);
      text += "\n";
    }
  write_whole_file("_tmp.txt", text);
}

/// By the number of the end.
std::vector<int> pots_of_ends() {
  std::vector<int> pot_of(2 * store.filaments.size());
  for (int i = 0; i < std::ssize(store.pots); ++i)
    for (int end : store.pots[i].ends) pot_of[end] = i;
  return pot_of;
}

bool assemble() {
  for (const Pot& pot : store.pots)
    if (pot.ends.size() != 2) {
      output_textf("bad sizes! %zu  %s\n", pot.ends.size(), pot.name.c_str());
      report_message("!bad sizes!!");
      return false;
    }
  if (store.write_points) write_points();
  store.write_points = false;

  Knot knot;
  const std::vector<int> pot_of = pots_of_ends();
  std::vector<bool> walked(store.filaments.size());
  for (const Pot& start : store.pots) {
    std::vector<Vector3> points;
    for (int end = start.ends[0]; !walked[end / 2];) {
      walked[end / 2] = true;
      const std::vector<Vector3>& arc = store.filaments[end / 2].points;
      if (end % 2)
        points.insert(points.end(), arc.rbegin(), arc.rend());
      else
        points.insert(points.end(), arc.begin(), arc.end());
      const int far = end ^ 1;
      const std::vector<int>& ends = store.pots[pot_of[far]].ends;
      end = ends[ends[0] == far ? 1 : 0];
    }
    if (points.size() >= 3)
      knot.filaments.emplace_back(std::move(points), true);
    else if (!points.empty())
      output_text("not enough points!!\n");
  }
  if (knot.numVertices() < 4) {
    report_message("!less than 4 beads");
    return false;
  }
  store = {};
  return load_edited_link(knot);
}

void pot_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (word == "init") {
    store = {};
  } else if (word == "add" && line.count() == 3) {
    const Knot knot = knot_from_scene();
    for (const Filament& filament : knot.filaments) add_filament(filament, line.word(2), line.word(3));
  } else if (word == "finish") {
    assemble();
  } else if (word == "copy") {
    store.write_points = true;
  } else {
    report_message("!usage: pot init, pot add POT POT, pot copy or pot finish");
  }
}

bool harmless_pot(const CommandWords& line) {
  return is_among(line.word(1), "init add finish");
}

}  // namespace

bool knot_join_by_pots(const Knot& knot) {
  store = {};
  if (knot.numFilaments() < 2) return false;
  for (const Filament& filament : knot.filaments) {
    const std::string from = nearest_whole_point(filament.points.front()),
                      to = nearest_whole_point(filament.points.back());
    if (filament.closed) {
      report_message("not expecting any closed components!");
      return false;
    }
    if (from == to) {
      report_message("endpoints in same pot");
      return false;
    }
    add_filament(filament, from, to);
  }
  return assemble();
}

bool knot_join_in_order(const Knot& knot) {
  store = {};
  for (int i = 0; i < knot.numFilaments(); ++i)
    add_filament(knot.filaments[i], std::to_string(i), std::to_string((i + 1) % knot.numFilaments()));
  return assemble();
}

void register_pot_command() {
  register_command("pot", pot_command, harmless_pot);
}

}  // namespace vortikal
