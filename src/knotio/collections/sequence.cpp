#include "knotio/collections/sequence.h"

#include <algorithm>
#include <filesystem>
#include <memory>
#include <optional>
#include <utility>

#include "app/shell/display.h"
#include "command/command.h"
#include "command/conditions.h"
#include "core/files.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"
#include "knotio/collections/sequence_file.h"
#include "knotio/files/object_file.h"
#include "knotio/files/read_knot.h"
#include "knotio/objects/scene.h"
#include "knotio/objects/snapshots.h"
#include "render/draw/draw_knot.h"

namespace vortikal {

namespace {

constexpr int kMostVertices = 100'000'000;  // that `numv` accepts, so that the values of a line can be counted

struct {
  std::shared_ptr<SequenceFile> file;  ///< a command line in it may close it while it is being read
  std::string name;
  int count = 0;  ///< of the knots and pairs that were told of
  bool pairs = false;
} sequence;
struct {
  std::string name;  ///< empty: no file is open for writing
  GrowingFile file;  ///< begins with the first knot, so that an old one isn't replaced by nothing
} output;

bool at_end() {
  return !sequence.file || sequence.file->ended();
}
void close_sequence() {
  sequence_ran_out = false;
  output_text("closing sequence `" + sequence.name + "'\n");
  sequence = {};
}
void close_output() {
  if (output.name.empty()) return;
  const GrowingFile file = std::exchange(output, {}).file;
  if (!nothing_to_write(bool(file)) && file.whole()) output_text("write sequence closed\n");
}

/// The copy in memory that the first knot of a pair leaves.
constexpr char kFirstOfPair[] = "Wexa";

// Of a pair the second knot comes first in the link. These two answer how many beads the knot has that was read last,
// and nothing when none was loaded.

std::optional<int> load_next_knot() {
  const std::optional<Knot> knot = sequence.pairs ? sequence.file->next_pair() : sequence.file->next();
  if (!knot) return {};
  if (sequence.pairs) {
    Knot first = *knot;
    first.filaments.erase(first.filaments.begin(), first.filaments.begin() + first.numFilaments() / 2);
    snapshot_store(kFirstOfPair, first);
  }
  if (!knot_to_scene(*knot)) return {};
  recolour_after_load();
  return knot->filaments[0].numVertices();
}
std::optional<int> load_next_knot_file() {
  const std::shared_ptr<SequenceFile> file = sequence.file;
  const bool pairs = sequence.pairs;
  const std::optional<std::string_view> first = file->next_knot_file();
  const std::optional<std::string_view> last = first && pairs ? file->next_knot_file() : first;
  if (!last) return {};
  ByteReader in(*first);
  if (Knot knot; pairs && knot_read_binary(in, knot)) snapshot_store(kFirstOfPair, knot);
  if (show_knot_file(*last)) {
    const int beads = link.bead_count;
    if (!pairs || show_knot_file(*first, true)) return beads;
  }
  return file->bad_knot_file();
}

/// False when none came; then the link is as it was.
bool load_next() {
  const bool pairs = sequence.pairs;
  // Paths come without a word, and the two lattice knots of a pair as one.
  const bool tells_each = !sequence.file->holds_short_paths() && !(pairs && sequence.file->on_lattice());
  const std::optional<int> beads = sequence.file->holds_knot_files() ? load_next_knot_file() : load_next_knot();
  if (!beads) return false;
  const auto tell = [](const char* what, int vertices) {
    output_textf("%s #%d loaded with %d vertices\n", what, ++sequence.count, vertices);
  };
  if (tells_each && pairs) tell("Knot", link.bead_count - *beads);
  if (tells_each) tell("Knot", *beads);
  if (pairs && par.verbose) tell("2SAP", link.bead_count);
  return true;
}

void sequence_open(const std::string& name, bool pairs) {
  if (sequence.file) close_sequence();
  std::optional<std::string> content = read_whole_file(find_file_or_complain(name));
  if (!content) return;
  sequence = {std::make_shared<SequenceFile>(std::move(*content)), name, 0, pairs};
  output_textf("Sequence `%s' opened as %s\n", name.c_str(), std::string(sequence.file->format()).c_str());
  if (sequence.file->on_lattice()) ensure_default_draw_style();
  load_next();
}

void open_words(const CommandWords& line, bool pairs) {
  if (line.count() == 2)
    sequence_open(line.word(2), pairs);
  else if (sequence.file)
    output_text("Sequence `" + sequence.name + "' is open\n");
}
void close_words() {
  if (!output.name.empty()) return close_output();
  sequence.file ? close_sequence() : report_message("!no sequence opened");
}
void write_words(const CommandWords& line) {
  if (line.word(2).empty()) return report_message("!needs a file name");
  close_output();
  // The first knot may come when the user is in another folder.
  if (OutputFile(line.word(2))) output.name = std::filesystem::absolute(path_for_writing(line.word(2)));
}
void set_most_vertices(const CommandWords& line) {
  if (line.count() == 2) {
    if (line.integer(2) < 1) return report_message("!number of vertices should be greater than 1");
    sequence_value_limit = 3 * std::min(line.integer(2), kMostVertices) + 22;
  }
  output_textf("maximum number of vertices is about %d\n", sequence_value_limit / 3);
}

void sequence_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (match_abbrev(word, "open")) return open_words(line, false);
  if (match_abbrev_nocase(word, "2SAP")) return open_words(line, true);
  if (match_abbrev(word, "next") || word == "+") {
    // Whoever measures one knot after the other shall not measure the last one twice.
    if (!at_end() && !load_next() && !sequence.file->holds_short_paths()) delete_all_components();
    sequence_ran_out = at_end();
    return;
  }
  if (match_abbrev(word, "close")) return close_words();
  if (match_abbrev(word, "write")) return write_words(line);
  if (match_abbrev(word, "numv")) return set_most_vertices(line);
  report_messagef("!unknown option `%s'", word.c_str());
}

}  // namespace

bool sequence_write(std::string_view record) {
  if (output.name.empty()) return report_failure("!no sequence open for writing");
  if (!output.file) output.file = GrowingFile(output.name);
  output.file.write(record);
  return output.file.flush();
}

void register_sequence_command() {
  register_command("sequence,sequ,seq", sequence_command);
  register_condition("endseq", [] { return double(at_end()); });
  on_exit(close_output);
}

}  // namespace vortikal
