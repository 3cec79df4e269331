/*
 * Keeps the values for trials of `carc` and turns `entangling` lines into calls of it. Words that
 * begin with a dash set, show or use one value of the shared state; other lines have their dot
 * words replaced from that state and go on to `construct carc`. A run of trials starts with
 * `-init`, each `-nvalid` counts one trial and leaves the number from which `.rand` and `.step`
 * choose, and `-average` sums up. The pass phrase is looked up at the first command, before any
 * option can need it.
 */
#include "models/dna/entangling.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <optional>
#include <vector>

#include <sys/stat.h>

#include "command/command.h"
#include "command/options.h"
#include "command/parameters.h"
#include "command/secrets.h"
#include "construct/links/constructors.h"
#include "core/files.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/strings.h"
#include "dynamics/measures/knot_codes.h"
#include "render/view/link_zoom.h"

namespace vortikal {

namespace {

/// Holds the phrase of this installation in its first line; the user's own file of this name comes first.
constexpr const char* kPhraseFile = "entangling-phrase.txt";

struct {
  // No value means that the installation's file hasn't been read yet, an empty string that there
  // is no phrase. Options use it without a check because entangling_command fills it first.
  std::optional<std::string> phrase;  ///< for parameter-info files; never shown
  double tmax = 102.2, thin = 0.2;
  std::string strength = "strong";
  int nvalid = 0;  ///< segmentations that are valid
  int trials = 0;
  long total = 0;
  int step = 0;  ///< the present segmentation, from 0
} state;

std::string phrase_of_installation() {
  std::string path = find_file_path(std::string("&") + kPhraseFile, FileUse::Own);
  if (path.empty()) path = find_file_path(kPhraseFile, FileUse::Own);
  if (path.empty()) return {};
  const std::string text = read_whole_file(path).value_or("");
  // In a file without a line break `find` gives npos, and the whole text is taken.
  return string_trim(text.substr(0, text.find('\n')));
}

// The answer tells only whether there is a phrase. Empty quotes take away the one that is set, and
// it isn't looked up again in this run.
void set_phrase(const CommandWords& line) {
  if (line.count() > 2) return report_message("!a pass phrase with blanks needs quotes");
  if (line.count() == 2) state.phrase = line.word(2);
  output_text(state.phrase->empty() ? "No pass phrase is set.\n" : "A pass phrase is set.\n");
}
void set_tmax(const CommandWords& line) {
  if (line.count() == 2) state.tmax = line.real(2);
  output_textf("tmax is %f\n", state.tmax);
}
void record_trial(const CommandWords& line) {
  if (line.count() == 2) state.nvalid = line.integer(2);
  output_textf("Number of valid segmentations is %d\n", state.nvalid);
  ++state.trials;
  // The total is what `-average` divides: trials with 4 and 7 segmentations give 5.5.
  state.total += state.nvalid;
}
void write_info(const CommandWords& line) {
  if (line.count() != 2) return report_messagef("!Unknown option `%s'", line.word(1).c_str());
  OutputFile file(line.word(2));
  if (!file) return;
  ::fchmod(::fileno(file.stream()), 0600);
  // The file is narrowed to its owner before the phrase goes in; the other order would leave the
  // phrase under the wider mode for a moment. Without a phrase an `a` fills the second line.
  file.write("0 0\n" + (state.phrase->empty() ? "a" : *state.phrase) + "\n");
  file.commit();
}
void show_average(const CommandWords&) {
  if (state.trials < 1) return report_message("!No trials have been run.");
  output_textf("Average is %f after %d trials\n", double(state.total) / state.trials, state.trials);
}
void start_trials(const CommandWords&) {
  output_text("Starting new trial run.\n");
  // The number of valid segmentations and the present one stay, so a constructor line can still
  // use them.
  state.trials = 0, state.total = 0;
}
void set_thin(const CommandWords& line) {
  if (line.count() == 2) state.thin = line.real(2);
  output_textf("Entangling `thin' value set to %.2f\n", state.thin);
}
void use_thin(const CommandWords&) {
  param_set("cyl-rad", state.thin);
  output_text("`entangling -thin X' changes the thin value for the rest of this run.\n");
}
// Only the first letter counts, so `v` is enough for "very strong". An unknown word leaves the old
// strength.
void set_strength(const CommandWords& line) {
  if (line.count() == 2) {
    const std::string& word = line.word(2);
    const char* strength = word.starts_with('s')   ? "strong"
                           : word.starts_with('w') ? "weak"
                           : word.starts_with('v') ? "very strong"
                                                   : nullptr;
    if (!strength) return report_messagef("!Unknown entangling strength `%s'", word.c_str());
    state.strength = strength;
  }
  output_textf("Default entangling strength set to `%s'.\n", state.strength.c_str());
}
void random_unknot(const CommandWords& line) {
  // Each step of 1 makes the unknot 23 percent longer: 1 gives 102 beads, 5 gives 234 and -3 gives
  // 45.
  const int beads = round_to_int(std::pow(1.23, line.real(2) - 1) * 102.2);
  const ErrorWatch errors;
  execute_commandf("unknot %d", beads);
  // Without this return the script would work on whatever link is there after a failed `unknot`.
  if (errors.failed()) return;
  {
    const SilentScope silence;  // that the strands will fold is what this is for
    read_own_script("ent-randomize.vxc");
  }
  zoom_out_to_link();  // long ones have grown larger than the view
  output_textf("The same as `unknot %d; <ent-randomize.vxc'.\n", beads);
  output_text("Values from -3 to about 9 are reasonable, doesn't have to be an integer.\n");
}

/// The special words of a constructor line give way to what they stand for; nothing after a message.
std::optional<std::vector<std::string>> constructor_words(const CommandWords& line) {
  std::vector<std::string> words;
  for (int i = 1; i <= line.count(); ++i) {
    const std::string& word = line.word(i);
    if (word == ".rand") {
      state.step = random_int_range(0, state.nvalid);
      // The state counts segmentations from 0, the constructor line from 1.
      words.push_back(std::to_string(state.step + 1));
    } else if (word == ".first") {
      state.step = 0;
      words.push_back("1");
    } else if (word == ".tmax") {
      words.insert(words.end(), {"tmax", text_printf("%.0f", state.tmax)});
    } else if (word == ".nvalid") {
      words.insert(words.end(), {"nvalid", std::to_string(state.nvalid)});
    } else if (word == ".step" && line.numeric(i + 1)) {
      // The number is the divisor of the modulo below, so it has to be at least 1.
      if (state.nvalid < 1) {
        report_messagef("!Absurd value of `%d' for number of valid segmentations.", state.nvalid);
        return {};
      }
      // The step wraps round in both directions: with 5 segmentations, -1 from the first leads to
      // the last, written as 5. The sum is made in doubles, where a large step can't overflow, and
      // `++i` uses up the number so that it isn't passed on.
      state.step = int(fmod_floor(double(state.step) + line.integer(++i), state.nvalid));
      words.push_back(std::to_string(state.step + 1));
    } else if (word == ".buttons") {
      words.insert(words.end(), {"buttons", text_printf("%f", state.thin)});
    } else if (word.starts_with('.')) {
      // A `.step` without a number behind it ends up here as well.
      report_messagef("!Unknown option `%s'", word.c_str());
      return {};
    } else {
      words.push_back(word);
    }
  }
  return words;
}

void run_carc(const CommandWords& line) {
  const auto words = constructor_words(line);
  if (!words) return;
  std::vector<std::string> command{"construct", "carc", std::to_string(kConstructorCaller)};
  command.insert(command.end(), words->begin(), words->end());
  const CommandWords whole(std::move(command));
  if (par.Debug) output_text("construct " + whole.text_from(1) + "\n");
  run_command(whole);
}

const OptionWord<> kOptions[] = {{"-password", set_phrase}, {"-tmax", set_tmax},        {"-nvalid", record_trial},
                                 {"-pinfo", write_info},    {"-average", show_average}, {"-init", start_trials},
                                 {"-thin", set_thin},       {"-setthin", use_thin},     {"-entstrength", set_strength},
                                 {"-random", random_unknot}};

void entangling_command(const CommandWords& line) {
  if (!state.phrase) state.phrase = phrase_of_installation();
  const std::string& word = line.word(1);
  if (!word.starts_with('-')) return run_carc(line);
  if (!run_option(kOptions, line)) report_messagef("!Unknown option `%s'", word.c_str());
}

}  // namespace

void register_entangling_commands() {
  register_command("entangling", entangling_command);
  register_secret_option("entangling", "-password");
  // Others get the phrase through this function; before the first `entangling` command it is
  // empty.
  entangling_phrase = [] { return state.phrase.value_or(""); };
}

}  // namespace vortikal
