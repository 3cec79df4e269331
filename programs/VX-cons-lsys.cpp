// Draws L-systems and lattice walks: "construct lsys REQUEST CALLER GENERATIONS DELTA ALPHA AXIOM X RULE ...", see
// LsystemRequest.

#include <cstdio>
#include <cstdlib>
#include <set>
#include <string>
#include <tuple>
#include <vector>

#include "construct/growth/lsystem.h"
#include "construct/growth/turtle.h"
#include "construct/links/constructors.h"
#include "core/files.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"

using namespace vortikal;

namespace {

/// Leaves the drawing in a file for the program to load.
int give(const Knot& knot, const std::string& base) {
  // The knot's name, if it has one, serves as the error message of an empty drawing.
  if (knot.numEdges() == 0) return constructor_fails(knot.name.empty() ? "nothing was drawn" : knot.name);
  const std::string path = base + ".vect";
  std::string sizes, colours;
  for (const Filament& filament : knot.filaments) {
    // A negative count marks a closed line in the VECT format: a ring of 5 points gives -5, an
    // open line of 5 points 5.
    sizes += std::to_string(filament.closed ? -filament.numVertices() : filament.numVertices()) + " ";
    colours += "0 ";
  }
  std::string text =
      text_printf("VECT\n%d %d 0\n%s\n%s\n", knot.numFilaments(), knot.numVertices(), sizes.c_str(), colours.c_str());
  for (const Filament& filament : knot.filaments)
    for (const Vector3& p : filament.points) text += text_printf("%.9g %.9g %.9g\n", p.x, p.y, p.z);
  if (!constructor_writes(path, text)) return 1;
  std::printf("load \"%s\"\n", path.c_str());
  return 0;
}

/// The letters of a walk that never meets itself; where it is trapped it goes back a few steps.
std::string random_walk(int steps) {
  // The order must match the letters "NESWUD" below, since one index picks both: 1 is a step along
  // x and the letter E.
  const IntVector3 ways[] = {{0, 1, 0}, {1, 0, 0}, {0, -1, 0}, {-1, 0, 0}, {0, 0, 1}, {0, 0, -1}};
  // Holds the start and one place for each letter, so back() stays valid even when all letters
  // have been taken back.
  std::vector<IntVector3> places{{}};
  std::set<std::tuple<int, int, int>> taken{{0, 0, 0}};
  std::string letters;
  while (int(letters.size()) < steps) {
    const int way = random_int_range(0, 6);
    const IntVector3 next = places.back() + ways[way];
    if (taken.emplace(next.x, next.y, next.z).second) {
      places.push_back(next);
      letters += "NESWUD"[way];
    } else if (random_int_range(0, 20) == 0) {
      // The places that are given up become free again, so the walk can use them on another way
      // out. It stops at the start, which stays taken.
      for (int back = random_int_range(1, 20); back > 0 && !letters.empty(); --back) {
        taken.erase({places.back().x, places.back().y, places.back().z});
        places.pop_back();
        letters.pop_back();
      }
    }
  }
  return letters;
}

}  // namespace

int main(int count, char** arguments) {
  std::puts("% Vortikal");
  std::vector<std::string> words(arguments, arguments + count);
  const auto number = [&](std::size_t i) { return i < words.size() ? std::atof(words[i].c_str()) : 0; };
  if (count < 6 || number(4) != kConstructorCaller)
    return constructor_fails("the command lsystem calls this constructor");
  const std::string base = words[1];
  const int request = int(number(3));

  Turtle turtle;
  // Word 5 depends on the request: a file name here, the number of steps for a random walk, the
  // generations for an L-system.
  if (request & kWalkFromFile) {
    const std::optional<std::string> content = read_whole_file(words[5]);
    if (!content) return constructor_fails("can't read the lattice walk");
    return give(turtle_run(turtle, parse_lattice_walk(*content).letters, 0, 0), base);
  }
  if (request & kRandomWalk) {
    // The same base name draws the same walk again.
    seed_random(std::hash<std::string>()(base));
    return give(turtle_run(turtle, random_walk(int(number(5))), 0, 0), base);
  }

  if (request & kTwoPasses) {
    const std::string path = base + ".vxc";
    // The first pass, with 0 as word 2, only prints the command that names the file; a later pass
    // reads it.
    if (number(2) == 0) {
      std::printf("lsys rules \"%s\"\n%% run again\n", path.c_str());
      return 0;
    }
    const std::optional<std::string> content = read_whole_file(path);
    if (!content) return constructor_fails("can't read the L-system");
    // Drops any axiom and rules of the command line, so that the file's words count from index 8,
    // as the code below expects.
    words.resize(8);
    for (const std::string& word : string_split(*content, " \n")) words.push_back(word);
  }
  LSystem system;
  if (words.size() > 8) system.axiom = words[8];
  // Word 9 is a letter, word 10 its rule, and so on. A last letter without a rule is ignored; a
  // later rule for the same letter replaces the earlier one.
  for (std::size_t i = 9; i + 1 < words.size(); i += 2) system.rules[words[i][0]] = words[i + 1];
  const std::optional<std::string> text = lsystem_rewrite(system, int(number(5)));
  if (!text) return constructor_fails("production exceeds size limit (" + std::to_string(system.limit) + ")");
  if (request & kDebugging) std::printf("echo %zu letters\n", text->size());
  // The angle, word 7, goes before the step length, word 6.
  const Knot drawing = turtle_run(turtle, *text, number(7), number(6));
  give(drawing, base);
  if (drawing.numEdges() > 0) std::puts("centre");
  return 0;
}
