/*
 * Turns the signed crossings of the present projection into linking numbers and writhe, for
 * console commands and other code. A command first checks the link, then takes a crossing list
 * from `link_diagram`; the signs are summed per pair of components into a matrix, from which a
 * single pair, a plain list or a full table with totals is printed. Off the diagonal that matrix
 * holds doubled linking numbers, so each output halves them. A `Measurement` is marked as answered
 * once its result is certain, and early returns leave it unanswered. The choice between "new" and
 * "old" persists from one `lnknum` to the next.
 */
#include "dynamics/measures/linking.h"

#include <algorithm>
#include <cstdlib>

#include "command/arguments.h"
#include "command/command.h"
#include "command/harmless.h"
#include "core/files.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"
#include "dynamics/measures/crossings.h"
#include "dynamics/measures/data_recording.h"

namespace vortikal {

namespace {

/// The method "new" looks only at crossings between components.
bool inter_component_only = false;

/// A table of this many components doesn't fit on the console.
constexpr int kTooWide = 28;

std::string console_table(const std::vector<int>& matrix, int n) {
  std::string table = "     ";
  for (int j = 0; j < n; ++j) table += text_printf("%5d", j);
  for (int i = 0; i < n; ++i) {
    // The label is five columns wide, like the blank start of the heading, and 5 * i spaces skip
    // the empty lower half: row 2 starts ten columns further in, under heading 2.
    table += text_printf("\n%4d:", i) + std::string(5 * i, ' ');
    // The diagonal is the sum of a component's crossings with itself, which isn't doubled and so
    // isn't halved.
    for (int j = i; j < n; ++j) table += text_printf("%5d", matrix[i * n + j] / (i == j ? 1 : 2));
  }
  return table + '\n';
}

bool print_linking_table(const std::vector<int>& matrix, const std::string& file_name) {
  const int n = link.component_count;
  if (n < kTooWide) output_text(console_table(matrix, n));
  std::string file_text;
  int total = 0, unsigned_total = 0;
  for (int i = 0; i < n; ++i) {
    for (int j = i + 1; j < n; ++j) {
      const int entry = matrix[std::size_t(i) * n + j];
      // Halving an odd sum would silently drop a half. Leaving here comes before the file, the
      // totals and the records, so none of them is made from such data.
      if (entry % 2 != 0) return report_failure("!bad data in xing info");
      total += entry / 2;
      unsigned_total += std::abs(entry / 2);
      // With sums -2, 4 and 0 for the pairs 0-1, 0-2 and 1-2, the lines are "-1 2", "0" and an
      // empty one; the totals are 1 signed and 3 unsigned.
      file_text += std::to_string(entry / 2) + " ";
    }
    file_text += '\n';
  }
  if (!file_name.empty() && !write_whole_file(file_name, file_text)) return false;
  output_textf("total linking numbers are %d (signed) and %d (unsigned)\n", total, unsigned_total);
  data_record_int('L', total);
  data_record_int('U', unsigned_total);
  // Unlike the two totals, the matrix is handed over with its doubled entries.
  data_record_int_matrix('F', matrix, n);
  return true;
}

void choose_method(const CommandWords& line) {
  if (line.count() == 2) {
    const bool wants_new = match_abbrev(line.word(2), "new");
    if (!wants_new && !match_abbrev(line.word(2), "old"))
      return report_message("!unknown option, choose one of: new   old\n");
    inter_component_only = wants_new;
  }
  output_textf("using %s method to compute linking number\n", inter_component_only ? "new" : "old");
}

void print_writhe(int sum) {
  output_textf("writhe is %d\n", sum);
  data_record_int('w', sum);
}

/// `lnknum`, `lnknum A B`, `lnknum ?`, `lnknum FILE`, `lnknum method new`
void linking_command(const CommandWords& line) {
  if (match_abbrev(line.word(1), "method")) return choose_method(line);
  Measurement measurement("LUF"), writhe("w");
  if (!xing_check_link()) return;
  const std::optional<XingList> list = link_diagram(inter_component_only);
  if (!list) return;
  writhe.answered();  // one that was measured before stays when only the components are refused

  const bool pair = line.count() == 2;
  // Sorting lets one test on each end cover both numbers and leads to the filled upper half:
  // `lnknum 3 1` reads row 1, column 3. Without a pair both are 0 and unused.
  const auto [low, high] =
      std::minmax({pair ? component_argument(line, 1) : 0, pair ? component_argument(line, 2) : 0});
  if (pair && (low < 0 || high >= link.component_count))
    return report_messagef("!no component with that number (%d)", low < 0 ? low : high);
  if (pair && low == high) return report_message("!a linking number takes two different components");

  const std::vector<int> matrix = linking_matrix(*list);
  const std::size_t n = link.component_count;
  if (pair) {
    output_textf("linking number of #%d with #%d is %d\n", low, high, matrix[low * n + high] / 2);
  } else if (line.count() == 1 && line.word(1) == "?") {
    // No test for odd sums is made here, so a sum of 3 shows as 1.500000.
    for (std::size_t i = 0; i < n; ++i)
      for (std::size_t j = i + 1; j < n; ++j) output_textf("%zu, %zu: %f\n", i, j, matrix[i * n + j] / 2.0);
  } else if (!print_linking_table(matrix, line.count() == 1 ? line.word(1) : "")) {
    return;
  }
  measurement.answered();
  // Under "new" the crossings of a component with itself are left out, so the sum would not be the
  // writhe of the whole diagram.
  if (!inter_component_only) print_writhe(list->writhe);
}

void writhe_command(const CommandWords&) {
  Measurement measurement("w");
  const std::optional<XingList> list = xing_check_link(false) ? link_diagram() : std::nullopt;
  if (!list) return;
  measurement.answered();
  print_writhe(list->writhe);
}

}  // namespace

std::vector<int> linking_matrix(const XingList& list) {
  const std::size_t n = link.component_count;
  std::vector<int> matrix(n * n);
  for (const XingRecord& xing : list.xings) {
    // Sorted, both kinds of crossing meet in one entry: 0 over 2 and 2 over 0, each of sign 1,
    // give 2 in row 0, column 2, a linking number of 1. The list must belong to the present link,
    // whose beads tell the components.
    const auto [i, j] = std::minmax({component_of_bead(xing.over_cyl), component_of_bead(xing.under_cyl)});
    matrix[i * n + j] += xing.sign;
  }
  return matrix;
}

int projection_writhe() {
  const std::optional<XingList> list = xing_check_link(false) ? link_diagram() : std::nullopt;
  // A diagram whose signs cancel gives 0 too, so a caller can't tell failure from the value alone.
  return list ? list->writhe : 0;
}

void register_linking_commands() {
  register_command("lnknum,lnknumber,lnkn", linking_command, only_numbers);
  register_command("writhe", writhe_command, kHarmless);
  register_command("clwrithe", [](const CommandWords&) { output_text("clwrithe is being implemented...\n"); });
  register_command("signature,sig,sign", [](const CommandWords&) { report_message("not implemented yet!!!"); });
}

}  // namespace vortikal
