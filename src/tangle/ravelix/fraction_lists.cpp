/*
 * Supplies fractions of tangles from text lists, binary files or the generator. A text list is
 * read when first asked for and then kept; get_abcr_name searches it, and the command zangle loads
 * the knot found. Separately, tsolver_load_zoo_fg fills a RatZoo from tzoo_generate or by running
 * a command. It notes the zoo in tangZoo, because tsolver_tangle_zoo is given a file and a count
 * but no zoo to fill.
 */
#include "tangle/ravelix/fraction_lists.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <optional>

#include "command/command.h"
#include "core/files.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/strings.h"
#include "tangle/ravelix/ravelix.h"

namespace vortikal {

// An index into fzoo that read_fractions uses untested, so it must be 0 or 1.
int current_fzoo = 0;
RatZoo distZoo, f1g1Zoo, f2g2Zoo;

namespace {

constexpr int kMostFractions = 10220;

struct ConwayFractionList {
  const char* name;
  std::vector<ConwayFraction> fractions;
};
std::array<ConwayFractionList, 2> fzoo{{{"ConwayFractions.txt", {}}, {"ConwayFractionsLinks.txt", {}}}};
RatZoo* tangZoo = nullptr;  ///< filled by the last request for tangles

std::optional<ConwayFraction> parse_fraction(const std::string& line) {
  const std::vector<std::string> words = string_split(line, " \t\r");
  // A line holds a name and two integers; further words are ignored.
  if (words.size() < 3) return {};
  const Value p = parse_value(words[1]), q = parse_value(words[2]);
  if (p.kind != kInteger || q.kind != kInteger) return {};
  ConwayFraction fraction{words[0], p.integer, q.integer, false};
  // The marks are taken out of the name wherever they stand, and one is enough: ab* becomes ab
  // with marked set.
  fraction.marked = std::erase_if(fraction.name, [](char c) { return c == '*' || c == '^'; }) > 0;
  return fraction;
}

void read_list(ConwayFractionList& list) {
  // Without the file the list stays empty, so the next request tries again.
  const std::optional<std::string> content = read_whole_file(find_file_or_complain(list.name, FileUse::Own));
  if (!content) return;
  const std::vector<std::string> lines = string_split(*content, "\n", false);
  const int count = parse_value(string_trim(lines[0])).integer;
  if (count < 1 || count > kMostFractions)
    return report_messagef("!Strange value of `%d' found for number of fractions.", count);
  for (int k = 1; k <= count; ++k) {
    // A file with fewer lines than its first line promises ends up here too, as if the absent line
    // were a bad one. Fraction k stands on line k + 1, after the count.
    const auto fraction = k < std::ssize(lines) ? parse_fraction(lines[k]) : std::nullopt;
    if (!fraction) {
      report_messagef("!line #%d contains anomolous information of a disturbing sort!", k + 1);
      // A partly read list would pass for a complete one, since read_fractions just asks whether
      // it is empty.
      return list.fractions.clear();
    }
    list.fractions.push_back(*fraction);
  }
  if (par.Debug || par.verbose >= 3) output_textf("%d fractions read from file `%s'.\n", count, list.name);
}

/// The command `zangle (3/1)`.
void ravelix_load_fraction_knot(const CommandWords& line) {
  const std::vector<std::string> words = string_split(line.word(1), "(/)");
  if (words.size() != 2) return report_messagef("!expecting a fraction like (3/1), not `%s'", line.word(1).c_str());
  const int p = parse_value(words[0]).integer, q = parse_value(words[1]).integer;
  const std::string label = get_abcr_name(p, q);
  if (label.empty()) return report_messagef("!no knot in the list has the fraction %s", line.word(1).c_str());
  std::fprintf(stderr, "%s -> %d %d, %s\n", line.word(1).c_str(), p, q, label.c_str());
  run_command({"load", label});
}

}  // namespace

const std::vector<ConwayFraction>& read_fractions() {
  ConwayFractionList& list = fzoo[current_fzoo];
  if (list.fractions.empty()) read_list(list);
  return list.fractions;
}

// The pair must match as it stands, without reduction: 6 and 2 don't find 3 and 1. The first match
// counts.
std::string get_abcr_name(int p, int q) {
  for (const ConwayFraction& fraction : read_fractions())
    if (fraction.p == p && fraction.q == q) return fraction.label();
  return "";
}

bool tsolver_read_fractions(const std::string& file, int count, RatZoo& zoo) {
  // Cleared before anything can fail, so after a failure the zoo is empty and holds no old
  // fractions.
  zoo.fractions.clear();
  const std::optional<std::string> content = read_whole_file(find_file_path(file));
  if (!content) return report_failure("!Can't open file.");
  // This counts whole pairs. A file may hold more than asked for; the surplus is ignored.
  const long found = long(content->size() / sizeof(Fraction));
  if (count < 0 || found < count) {
    const bool half = content->size() % sizeof(Fraction) >= sizeof(int);
    return report_failure(text_printf("!End of file reached before end of data (got %ld pairs, expecting %d), %d %d",
                                      found, count, half, 0));
  }
  for (long k = 0; k < count; ++k) {
    int pair[2];
    // The bytes needn't be aligned for an int, so they are copied. They must be in the machine's
    // own byte order, and Fraction must be as large as two ints; with 4-byte ints pair 3 starts at
    // byte 24.
    std::memcpy(pair, content->data() + k * long(sizeof pair), sizeof pair);
    zoo.fractions.emplace_back(pair[0], pair[1]);
  }
  output_textf("%d fractions read (old method)\n", count);
  return true;
}

bool tsolver_load_zoo_fg(RatZoo& zoo, int count) {
  // This must come before the command below runs, as tsolver_tangle_zoo refuses to work without
  // it.
  tangZoo = &zoo;
  if (ravelix_uses_programs()) {
    const std::string line = text_printf("construct tzoo %d %d", count, zoo.offset);
    output_text(">>> using old method tzoo: " + line + "\n");
    execute_command(line);
    // The command's own result isn't used; success means that the zoo holds fractions afterwards.
    return !zoo.fractions.empty();
  }
  // The page is generated apart from the zoo, so a failure here leaves the zoo's fractions as they
  // were.
  std::vector<Fraction> page = tzoo_generate(count, zoo.offset);
  if (page.empty()) return report_failure(text_printf("!%s", kTangleZooError));
  output_textf("reading %d tangles (new method)\n", count);
  zoo.fractions = std::move(page);
  output_textf("%d fractions read (new method)\n", count);
  return true;
}

void tsolver_tangle_zoo(const std::string& file, int count) {
  if (!tangZoo) return report_message("!rstz: null pointer");
  tsolver_read_fractions(file, count, *tangZoo);
}

void register_fraction_lists() {
  register_command("zangle", ravelix_load_fraction_knot, kHarmless);
}

}  // namespace vortikal
