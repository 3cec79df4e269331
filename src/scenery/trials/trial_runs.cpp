/*
 * Measures random unknots and writes a row of numbers for each to a CSV file. data_test chooses
 * the action by the count of words and works on two shared structs, the settings and the open
 * file. A file must be open before run_trials will start. The settings may change between runs
 * into the same file, which is why each row repeats them.
 */
#include "scenery/trials/trial_runs.h"

#include <cstdio>
#include <string>
#include <utility>

#include "construct/shaping/bead_map.h"
#include "core/bounds.h"
#include "core/files.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "dynamics/measures/crossing_measures.h"
#include "dynamics/measures/shape_measures.h"

namespace vortikal {

namespace {

/// The crossings of a random polygon grow with the square of its segments: these have a million in every view.
constexpr int kMostTrialSegments = 3000;

struct TrialSettings {
  int segments = 100;
  double radius = 10;  ///< of the sphere around each unknot
  int views = 500;     ///< random directions for each measure
} settings;

// The trial number runs on through several runs into one file and starts again at 0 when a new
// file is opened.
struct {
  GrowingFile stream;
  int trial = 0;
} data;

void print_trial_settings() {
  output_textf("Nsegs = %d, Radius = %.2f, Views = %d\n\t", settings.segments, settings.radius, settings.views);
}

void open_data_file(const std::string& base) {
  if (data.stream) return report_message("!You must do a `test data close' first!");
  const std::string name = base + ".csv";
  data.stream = GrowingFile(name);
  if (!data.stream) return report_messagef("!Can't open file `%s' for output!", name.c_str());
  data.trial = 0;
  output_textf("File `%s' opened to receive data!\n", name.c_str());
  print_trial_settings();
}
void close_data_file() {
  if (!data.stream) return report_message("!no data file opened");
  // The stream is taken out before its state is looked at, so a failed file doesn't block the
  // opening of the next one.
  const GrowingFile file = std::exchange(data.stream, {});
  if (!file.whole()) return report_messagef("!can't write file `%s'", file.name().c_str());
  output_textf("Data file `%s' closed.\n", file.name().c_str());
}

/// The first commands of the first run are shown, so that one sees what is done.
void echo(const std::string& line) {
  // Counts over the life of the program. With graphics a trial echoes four lines, so nine cover
  // two trials and the first line of a third.
  static int echoed = 0;
  if (echoed >= 9) return;
  std::fprintf(stderr, "%s\n", line.c_str());
  ++echoed;
}
void run_echoed_command(const std::string& line) {
  echo(line);
  execute_command(line);
}

void run_trials(int n) {
  if (!data.stream) return report_message("!Data file not opened.");
  if (n < 1 || n > 10000) return report_messagef("!Absurd value of %d for number of trials.", n);
  output_textf("Doing %d trials with parameters ", n);
  print_trial_settings();
  // No messages, and each new unknot replaces the last; both hold for the length of the run.
  const Kept verbose(par.verbose, 0), replaces(par.new_link, 1);
  for (int i = 0; i < n && !user_interrupt_requested(); ++i) {
    run_echoed_command(text_printf("unknot %d", settings.segments));
    // The command gives no result here, so the link itself is checked; otherwise a wrong link
    // would be measured and recorded.
    if (link.component_count != 1 || link.bead_count != settings.segments) {
      report_messagef("!can't make an unknot of %d segments", settings.segments);
      break;
    }
    run_echoed_command("jitter 1.0e19");
    // Not by the command, which would tell every time that strands have passed through each other.
    echo(text_printf("fitto sphere %f", settings.radius));
    // The huge jitter leaves little of the old positions, and this keeps just the direction of
    // each bead: with radius 10, (0, 0, 5) goes to (0, 0, 10).
    map_beads([](const Vector3& p) { return settings.radius * vec_unit(p); });
    if (program.graphics) run_echoed_command("disp t");
    const double length = component_edge_stats(0).total, crossings = acn_brute_force(settings.views),
                 bridges = average_bridge_number(settings.views, 0);
    if (user_interrupt_requested()) break;  // these means are of fewer views than the row would say
    data.stream.write(text_printf("%d, %f, %f, %f, %d, %f, %d\n", data.trial++, length, crossings, bridges,
                                  settings.segments, settings.radius, settings.views));
    // Flushed row by row, so an interrupted run keeps the rows it has finished.
    if (!data.stream.flush()) break;
    show_progress(i, n);
  }
}

void choose_trials(const TrialSettings& chosen) {
  if (!count_in_bounds("the number of segments", chosen.segments, 3, kMostTrialSegments) ||
      !count_in_bounds("the number of views", chosen.views, 1, 1'000'000))
    return;
  if (chosen.radius <= 0 || chosen.radius > 1e9) return report_message("!the radius must be positive, at most 1e9");
  // Reached after all three values have passed, so a refused line changes none of them.
  settings = chosen;
  print_trial_settings();
}

}  // namespace

void data_test(const CommandWords& line) {
  switch (line.count()) {
    case 0:
      return print_trial_settings();
    case 1:
      // A word that matches `close` as an abbreviation closes the file, so it can't serve as the
      // name of one.
      return match_abbrev(line.word(1), "close") ? close_data_file() : open_data_file(line.word(1));
    case 2:
      if (match_abbrev(line.word(1), "run")) run_trials(line.integer(2));
      return;
    case 3:
      return choose_trials({line.integer(1), line.real(2), line.integer(3)});
  }
}

}  // namespace vortikal
