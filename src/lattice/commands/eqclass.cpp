// Classes of lattice polygons that corner flips lead into each other.

#include <algorithm>
#include <deque>
#include <unordered_set>

#include "core/files.h"
#include "core/kept.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "lattice/commands/clk_options.h"
#include "lattice/commands/settings.h"
#include "lattice/commands/shown_knot.h"
#include "lattice/engine/moves.h"
#include "lattice/engine/news.h"

namespace vortikal {

namespace {

/// Canonical texts of one length.
struct EqClass {
  // Set by the first member; any text of another length is turned away.
  std::size_t knot_length = 0;
  // A deque, because adding at its end leaves the strings where they are. In a vector they would
  // move as it grows, and the views in `known` would point at freed memory.
  std::deque<std::string> members;
  std::unordered_set<std::string_view> known;  ///< the same, seen where they lie

  bool holds(const std::string& news) const { return known.contains(news); }
};
// An EqClass mustn't be copied, as the views in the copy would still point into the strings of the
// first one.
std::deque<EqClass> classes;  // which never moves them
std::string folder = "eqclass";

// `steps` is the number of moves between two looks at the knot, and `same_limit` the number of
// looks in a row that may find a known one before the expansion ends.
struct {
  int same_limit = 1000, steps = 108;
  bool achiral = false;
} settings;

const char* truth(bool value) {
  return value ? "true" : "false";
}

/// To the last class.
void add_member(const std::string& news) {
  EqClass& to = classes.back();
  if (to.members.empty()) to.knot_length = news.size();
  if (news.size() != to.knot_length) return report_messagef("!bad knot length of %zu seen", news.size());
  // The view is made from the stored string that `emplace_back` returns. One made from `news`
  // would dangle as soon as the caller's string is gone.
  to.known.insert(to.members.emplace_back(news));
}

std::string class_file(const std::string& in, std::size_t number) {
  return text_printf("%s/%zu.news", in.c_str(), number);
}
void eqclass_load(const CommandWords& line) {
  classes.clear();
  folder = line.count() ? line.word(1) : "eqclass";
  // The number of classes read so far is the number of the next file, so reading ends at the first
  // gap: with 0.news, 1.news and 3.news, the last is not read.
  for (std::string path; !(path = find_file_path(class_file(folder, classes.size()))).empty();) {
    const std::optional<std::string> content = read_whole_file(path);
    if (!content) break;
    classes.emplace_back();
    // A member ends at the first blank, tab, backspace or carriage return, so `abc 12` adds `abc`.
    // A line that starts with one of these is skipped.
    for (const std::string& text : string_split(*content, "\n"))
      if (const std::size_t end = text.find_first_of("\b\t\r "); end != 0) add_member(text.substr(0, end));
    output_textf("eq class #%zu of knot length %zu and %zu members\n", classes.size() - 1, classes.back().knot_length,
                 classes.back().members.size());
  }
  output_textf("read %zu equivalence classes from directory %s\n", classes.size(), folder.c_str());
}

void eqclass_save(const CommandWords& line) {
  if (classes.empty()) return report_message("!nothing to save");
  // Without a name the classes go to the folder last loaded from, or to `eqclass` if there was
  // none.
  const std::string& to = line.count() ? line.word(1) : folder;
  for (std::size_t i = 0; i < classes.size(); ++i) {
    std::string content;
    for (const std::string& news : classes[i].members) content += news + "\n";
    // Stops at the first failure; files written before it stay.
    if (!write_whole_file(class_file(to, i), content))
      return report_messagef("!can't open file %s for write", class_file(to, i).c_str());
  }
  output_textf("%zu equivalence classes saved to directory %s\n", classes.size(), to.c_str());
  // Loading goes on to the first gap, so after saving 3 classes an old 3.news would join them.
  if (const std::string next = class_file(to, classes.size()); !find_file_path(next).empty())
    report_messagef("!`%s' is from an earlier save, and `eqclass load' will read it too", next.c_str());
}

/// True when a new class was made.
bool eqclass_locate(bool create) {
  if (!main_engine) return report_failure("!nothing in BFACF engine");
  // Comes first, so that the text describes the link as it is now and not the engine's last state.
  engine_follows_link();
  const std::string news = clk_canonical_news_string(*main_engine, settings.achiral);
  output_text(news + " is ");
  const auto found = std::ranges::find_if(classes, [&](const EqClass& one) { return one.holds(news); });
  if (found != classes.end()) {
    output_textf("in eq class #%d\n", int(found - classes.begin()));
    return false;
  }
  output_text("not found in any eq class\n");
  if (!create) return false;
  // An empty text ends the test before `components[0]` is looked at.
  if (news.empty() || main_engine->components[0].open)
    return report_failure("!only a single closed knot has an eq class");
  output_text("creating new eq class\n");
  classes.emplace_back();
  add_member(news);
  // `locexp` expands only on true, so a knot that is already in a class starts no walk.
  return true;
}

/// Walks from the first member of the last class, until a row of walks has found nothing new.
void eqclass_expand() {
  constexpr int kMovesAtOnce = 1 << 16;  // between two looks at whether the user wants to stop
  if (classes.empty()) return report_message("!null pointer");
  if (classes.back().members.empty()) return report_message("eq class has no knots, nothing to expand");
  std::string start = classes.back().members[0];
  if (settings.achiral && main_engine) {  // a knot of the class may start itself, so that it isn't mirrored
    engine_follows_link();
    if (classes.back().holds(clk_canonical_news_string(*main_engine, true)))
      start = clk_canonical_news_string(*main_engine, false);
  }
  if (!bfacf_load_news(start)) return;
  // Zero moves keep the length of the polygon, which all members of a class must share.
  execute_command("bfacf method move0");
  output_textf("expanding with same limit of %d, bfacf steps of %d and achiral %s\n", settings.same_limit,
               settings.steps, truth(settings.achiral));
  const std::size_t before = classes.back().members.size();
  const Kept filtering(main_engine->energy_filtering, false);  // a class holds knots of all energies
  // Any new member fills the count up again. With the defaults it takes 1000 looks of 108 moves,
  // 108,000 moves in a row without a find, to end the walk. The moves are random, so a rare member
  // can still be missed.
  for (int left = settings.same_limit; left > 0 && !user_interrupt_requested();) {
    for (int i = 0; i < settings.steps; ++i) {
      // Matters only for more than 65,535 steps at a time; shorter rows are covered by the test in
      // the outer loop.
      if (i % kMovesAtOnce == kMovesAtOnce - 1 && user_interrupt_requested()) break;
      perform_move_move0_only(*main_engine);
    }
    main_engine->iterations += settings.steps;
    const std::string news = clk_canonical_news_string(*main_engine, settings.achiral);
    if (classes.back().holds(news)) {
      --left;
    } else {
      left = settings.same_limit;
      add_member(news);
    }
  }
  output_textf("%zu new members\n", classes.back().members.size() - before);
  if (clk_show_engine()) centre_if_wanted();
}

void eqclass_list(const CommandWords& line) {
  if (classes.empty()) return report_message("!nothing to list");
  for (std::size_t i = 0; i < classes.size(); ++i) {
    output_textf("eq class #%zu (%zu members of knot length %zu):\n", i, classes[i].members.size(),
                 classes[i].knot_length);
    // The members themselves are printed only when a number other than 0 is given.
    if (!line.integer(1)) continue;
    for (const std::string& news : classes[i].members) output_text(news + "\n");
  }
}

void eqclass_settings(const CommandWords& line) {
  // All three values are set together; with any other count of words the present ones are just
  // printed.
  if (line.count() == 3) settings = {line.integer(1), line.integer(2), line.integer(3) != 0};
  output_textf("same limit is %d, bfacf steps is %d, achiral is %s\n", settings.same_limit, settings.steps,
               truth(settings.achiral));
}
void eqclass_total(const CommandWords&) {
  std::size_t knots = 0;
  for (const EqClass& one : classes) knots += one.members.size();
  output_textf("%zu knots total in %zu eq classes\t\n", knots, classes.size());
}

constexpr OptionWord<> kWords[] = {
    {"init", [](const CommandWords&) { classes.clear(); }},
    {"settings", eqclass_settings},
    {"load", eqclass_load},
    {"save", eqclass_save},
    {"expand", [](const CommandWords&) { eqclass_expand(); }},
    {"locate", [](const CommandWords& line) { eqclass_locate(line.integer(1)); }},
    {"locexp",
     [](const CommandWords&) {
       if (eqclass_locate(true)) eqclass_expand();
     }},
    {"list", eqclass_list},
    {"total", eqclass_total},
};

void eqclass_command(const CommandWords& line) {
  // The option's name is cut off, so each handler finds its own arguments from word 1 on. Nothing
  // runs when the option isn't found.
  if (const CommandHandler* run = find_option(kWords, line.word(1))) (*run)(line.behind(1));
}

}  // namespace

void register_eqclass_commands() {
  register_command("eqclass", eqclass_command);
}

}  // namespace vortikal
