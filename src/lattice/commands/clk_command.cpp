/*
 * Runs the lines of the commands `clk` and `bfacf`. The first word is matched against one ordered
 * list, which turns an abbreviation into a full word; the engine is then brought in step with the
 * link unless the option does without; last, the full word is looked up in the option tables of
 * the other modules and its function called. The list and the tables therefore have to agree on
 * the spelling. The conditions `tight` and `taut` bring the engine up to date in the same way
 * before they measure.
 */
#include <algorithm>

#include "command/conditions.h"
#include "core/output.h"
#include "core/strings.h"
#include "lattice/commands/clk_options.h"
#include "lattice/commands/clk_running.h"
#include "lattice/commands/settings.h"
#include "lattice/commands/shown_knot.h"
#include "lattice/engine/sites.h"

namespace vortikal {

namespace {

/// Abbreviations fit the first of these that they begin.
constexpr std::string_view kOrder[] = {
    "init",    "size",     "mar11",   "sfreeze",     "canload", "load",     "minedges",   "combine",     "prestep",
    "step",    "tstep",    "ntarget", "target",      "nap",     "z",        "q",          "zlen",        "prob",
    "copy",    "astep",    "freeze",  "thaw",        "efreeze", "vxinfo",   "distance",   "check",       "centre",
    "center",  "energy",   "epar",    "equilateral", "write",   "search",   "news",       "object",      "fill",
    "image",   "clear",    "ldslab",  "fitslab",     "info",    "sphere",   "box",        "invert",      "dilate",
    "wall",    "smbox",    "squish",  "curb",        "latshow", "show",     "statistics", "color",       "colour",
    "length",  "recentre", "plot",    "zoik",        "method",  "jitter",   "run",        "runtolength", "sequence",
    "nedges",  "stop",     "setstep", "test",        "tclasp",  "parsites", "mfunction",  "recombo",     "fcoffset",
    "ereport", "hash",     "stick",   "nsticks",     "stos",    "vtos",     "moves",      "entropy",
};
// These stand early in kOrder. If they could be shortened, `m` would mean mar11 instead of
// minedges, and `c` canload instead of combine.
constexpr std::string_view kNeverAbbreviated[] = {"mar11", "sfreeze", "canload"};
/// A file to combine with may follow; with more words it is `copy` that an abbreviation means.
constexpr std::string_view kShortLineOnly = "combine";

bool fits(const CommandWords& line, std::string_view option) {
  const std::string& word = line.word(1);
  if (std::ranges::count(kNeverAbbreviated, option)) return word == option;
  // The count includes the option itself: `clk c file` has two words and means combine, `clk c 1
  // 2` has three and falls through to copy.
  return match_abbrev(word, option) && (option != kShortLineOnly || line.count() <= 2);
}

/// They don't go on with the engine's knot, or want it as it is.
constexpr std::string_view kForAnyLink[] = {"init", "size", "load", "combine"};

void clk_command(const CommandWords& line) {
  const auto* option = std::ranges::find_if(kOrder, [&](std::string_view word) { return fits(line, word); });
  if (option == std::end(kOrder)) return report_messagef("!clk: unknown option `%s'", line.word(1).c_str());
  const OwnWork own(&kLatticeRun);
  // The order of the tests matters: for the words of kForAnyLink engine_follows_link isn't called
  // at all, and its answer false has consequences only during a run.
  if (!std::ranges::count(kForAnyLink, *option) && !engine_follows_link(*option != "copy") && lattice.running) {
    end_borrowing(kLatticeRun);  // which might take the user's edit back
    if (*option == "step") return;
  }
  // Compares full words only. A word of kOrder that stands in no table would end here without a
  // message, so a new option has to be entered in both places.
  for (const ClkOptions& family : {clk_loading_options(), clk_run_options(), clk_report_options(), clk_chance_options(),
                                   clk_site_options(), clk_recombination_options()})
    for (const auto& [word, run, numbers] : family)
      if (word == *option && numbers_follow(line, word, numbers)) return run(line.behind(1));
}

// Without an engine the answer is 0, after a message, so a condition on it counts as not
// fulfilled.
double is_tight() {
  if (!main_engine) {
    report_message("!nothing loaded to check, do a `bfacf load' first");
    return 0;
  }
  engine_follows_link();
  refill_after_edits();
  return clk_is_tight(*main_engine);
}

}  // namespace

void register_clk_commands() {
  register_command("clk,bfacf", clk_command);
  register_condition("tight", is_tight);
  register_condition("taut", is_tight);
}

}  // namespace vortikal
