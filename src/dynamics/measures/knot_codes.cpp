/*
 * Turns the crossings of the link's projection into a Dowker-Thistlethwaite (DT) code or an
 * extended Gauss code. One engine does the work for commands and other modules alike: it gets the
 * diagram, applies the limit, labels the passages, checks parity, writes the code and then hands
 * it to the output, the recorded data and any files, as a request says. Labels must be set before
 * a code is written, since the DT walk uses them as indices. The kind of code and the open files
 * are shared state, so callers that want another kind switch it for the length of a scope.
 */
#include "dynamics/measures/knot_codes.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cstdlib>
#include <utility>

#include <sys/stat.h>

#include "command/command.h"
#include "command/harmless.h"
#include "command/options.h"
#include "command/reset.h"
#include "command/trust.h"
#include "core/files.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"
#include "dynamics/measures/data_recording.h"
#include "dynamics/measures/diagram.h"

namespace vortikal {

// The first is asked each time a code is computed; only on yes are labels made and given to the
// second. The third supplies the phrase line in the header of a file.
Slot<bool()> xing_labels_wanted;
Slot<void(const std::vector<XingLabel>&, const std::optional<RibbonNumbers>&)> show_xing_labels;
Slot<std::string()> entangling_phrase;

namespace {

// Serves as the limit and also as the mark that the user has set none: messages about the limit
// are left out when it is equal to this.
constexpr int kNoLimit = 1555111987;
/// From this many crossings on a code that another module wants is left empty.
constexpr int kTooLongForOthers = 989;
/// Two strands of a ribbon that cross within this many beads belong to its twist.
constexpr int kRibbonWindow = 7;

/// What `dowker` prints: the DT code, or the extended Gauss code after `dowker -compute gauss`.
enum class KnotCode { Dowker, Gauss };

// Outlives a command. A reset restores only the kind of code, the letters and the ribbon mode.
struct {
  KnotCode code = KnotCode::Dowker;
  int convention = 1;     ///< sign of the DT numbers
  bool letters = false;   ///< DT numbers as letters
  bool no_blank = false;  ///< a link without crossings gives circles in the Gauss file, not an empty line
  int limit = kNoLimit;   ///< of crossings
  bool ribbon = false;    ///< labels tell the two strands' linking number, twist and writhe
} settings;

// Files that get one line for every code.

struct CodeFile {
  GrowingFile stream;

  bool open(const std::string& name) {
    stream = GrowingFile(name);
    return bool(stream);
  }
  void write(std::string_view text) {
    if (secure_level() >= 2) return;  // the file is the user's
    stream.write(text);
    // Flushed after each code, so that the file can be followed while codes are still being added.
    stream.flush();
  }
};
struct {
  CodeFile codes, lengths, orientations;  ///< the last two only for DT codes
  int computed = 0, written = 0, bad_parity = 0;
} files;

std::string file_message(const char* verb) {
  // Length files exist only for DT codes, so an unopened one tells that this is a Gauss file,
  // whatever the settings say now.
  if (!files.lengths.stream)
    return text_printf("%s extended gauss codes to the file `%s'\n", verb, files.codes.stream.name().c_str());
  return text_printf("%s dowker / length / orientation to files `%s' / `%s' / `%s'\n", verb,
                     files.codes.stream.name().c_str(), files.lengths.stream.name().c_str(),
                     files.orientations.stream.name().c_str());
}

void dowker_files_close() {
  if (!files.codes.stream) return;
  // The crossing numbers were all written on one line, which ends here.
  files.lengths.write("\n");
  if (files.codes.stream.whole() && files.lengths.stream.whole() && files.orientations.stream.whole())
    output_text(file_message("wrote"));
  else
    report_message("!some codes have not reached their files");
  // Moved out only now because file_message reads the names from `files`. The counts are needed
  // below, after the shared state has been cleared.
  const auto [codes, lengths, orientations, computed, written, bad] = std::move(files);
  files = {};
  if (settings.limit != kNoLimit && computed > 0)
    output_textf("DTC/ECG number of xings limit was %d, wrote %d of %d codes calculated (%.1f%%)\n", settings.limit,
                 written, computed, 100.0 * written / computed);
  // Quiet requests can find bad parity without counting as computed, hence the guard against
  // dividing by 0.
  if (bad > 0)
    output_textf("%d of %d codes had bad parity sums (%.3f%%)\n", bad, computed, 100.0 * bad / std::max(computed, 1));
}

void dowker_files_open(const CommandWords& line) {
  dowker_files_close();
  files = {};  // the counts begin with the files
  bool opened;
  if (settings.code == KnotCode::Gauss) {
    const std::string name = line.count() < 2 ? "gauss" : line.word(2);
    // A name that ends in .txt is kept; `gauss` gets the extension .egc.
    opened = files.codes.open(has_extension(".txt", name) ? name : add_extension(".egc", name));
  } else {
    const std::string base = line.count() < 2 ? "knot" : line.word(2);
    // One base name gives three files: `a` leads to dowker_a, crossings_a and orient_a, each with
    // .txt. Three names after `open` make a count of 4 and are taken as they are, apart from the
    // extension.
    std::array<std::string, 3> names{"dowker_" + base, "crossings_" + base, "orient_" + base};
    if (line.count() >= 4) names = {line.word(2), line.word(3), line.word(4)};
    for (std::string& name : names) name = add_extension(".txt", name);
    // Stops at the first file that fails; the ones already opened are let go at the end by
    // clearing `files`.
    opened = files.codes.open(names[0]) && files.lengths.open(names[1]) && files.orientations.open(names[2]);
    if (!opened) report_message("!Couldn't open one or more output files");
  }
  if (opened)
    output_text(file_message("writing"));
  else
    files = {};
}

// Computing a code.

struct Request {
  bool quiet = false;           ///< for a text in the view or a sound: the user and his files hear nothing of it
  bool record = true;           ///< as the code in the rows of `data`
  bool details = false;         ///< every passage, each with a line about its crossing
  std::string file = {};        ///< gets the code too; empty for none
  bool with_phrase = false;     ///< the file also gets the pass phrase
  // Setting this also makes the engine skip codes that are too long for others, which leaves the
  // string as the caller passed it.
  std::string* code = nullptr;  ///< another module wants the code
  std::string* summary = nullptr;
};

/// Calls back for every passage of a walk along all components: with the crossing's index, whether the strand lies over
/// the other one, its component, and the place of the passage within that, from 0.
template <class Callback>
void walk(const XingList& list, Callback callback) {
  // Each crossing comes up twice, once on its upper and once on its lower strand. The places
  // restart at 0 for each component, and one without crossings gives no call.
  for (int k = 0; k < link.component_count; ++k)
    for (int i = link.component[k].first, place = 0; i <= link.component[k].last; ++i)
      for (int id : list.along(i)) callback(id, i == list.xings[id].over_cyl, k, place++);
}

/// The same in the order of the labels.
template <class Callback>
void walk_by_label(const XingList& list, Callback callback) {
  struct Passage {
    int id = 0;
    bool over = false;
    int component = 0;
  };
  // Needs label_passages to have run: the labels must be 1 to 2N without gaps, as each is used as
  // an index. Lower labels are stored negative, so a crossing with 3 and -6 fills slots 2 and 5.
  std::vector<Passage> passages(2 * list.xings.size());
  walk(list, [&](int id, bool over, int k, int) {
    passages[(over ? list.xings[id].dt_over : -list.xings[id].dt_under) - 1] = {id, over, k};
  });
  int place = 0;
  for (std::size_t i = 0; i < passages.size(); ++i) {
    const auto& [id, over, k] = passages[i];
    // Labels of a component are consecutive, so a change of component marks its first passage.
    place = i > 0 && passages[i - 1].component == k ? place + 1 : 0;
    callback(id, over, k, place);
  }
}

/// A DT code pairs odd labels with even ones. That is so for a knot; a link has components whose labels must begin one
/// passage later.
std::vector<bool> late_components(const XingList& list) {
  struct Place {
    int component = 0, place = 0;
  };
  // Index 0 is the lower passage of a crossing, index 1 the upper one.
  std::vector<std::array<Place, 2>> passages(list.xings.size());
  walk(list, [&](int id, bool over, int k, int place) { passages[id][over] = {k, place}; });
  std::vector<bool> late(link.component_count), known(link.component_count);
  for (int k = 0; k < link.component_count; ++k) {
    // A component that no earlier one has reached starts a new group and is not late; everything
    // linked to it by crossings follows from it.
    bool found = !known[k];
    known[k] = true;
    // Repeats the pass as long as it reaches a new component, since a chain of components may need
    // several passes.
    while (std::exchange(found, false))  // those that cross a known one
      for (auto [a, b] : passages) {
        if (known[a.component] == known[b.component]) continue;
        if (known[b.component]) std::swap(a, b);
        // A label is odd at an even place, and being late swaps that. Two passages at place 0 with
        // a not late would both be odd; the sum 0 is even, so b becomes late and its label even.
        late[b.component] = (late[a.component] + a.place + b.place) % 2 == 0;
        found = known[b.component] = true;
      }
  }
  return late;
}

std::string code_item(KnotCode kind, const XingRecord& xing, bool over) {
  // Upper passages are `a` and lower ones `b`, then the crossing's number and sign, as in a1+.
  if (kind == KnotCode::Gauss) return text_printf("%c%d%c", over ? 'a' : 'b', xing.visit, xing.sign > 0 ? '+' : '-');
  // Prints the label of the other passage at the same crossing. Lower labels are negative, so the
  // sign tells which strand is on top, and the convention can flip it.
  const int number = (over ? xing.dt_under : xing.dt_over) * settings.convention;
  if (!settings.letters) return text_printf("%d ", number);
  const int size = std::abs(number);
  // Even numbers map to letters by halves: 2 is `a`, 4 is `b`, and -4 is `B`. Sizes above 51 give
  // a question mark.
  return {size > 51 ? '?' : char((number < 0 ? 'A' : 'a') - 1 + size / 2)};
}

std::string detail_line(const XingRecord& x) {
  return text_printf(" %d  %d %d  %f %f  %f %f %f  %f\n", x.sign, x.under_cyl, x.over_cyl, x.t_under, x.t_over, x.x,
                     x.y, x.z, x.angle);
}

/// How often the walk, taken as a ring, comes from an upper to a lower passage.
int count_bridges(const XingList& list) {
  std::vector<bool> over;
  walk(list, [&](int, bool is_over, int, int) { over.push_back(is_over); });
  int bridges = 0;
  // The passage before the first is the last one. Alternating over and under through six passages
  // gives 3; no crossings give 0. The components of a link are joined into one ring.
  for (std::size_t i = 0; i < over.size(); ++i) bridges += over[i ? i - 1 : over.size() - 1] && !over[i];
  return bridges;
}

void show_labels(const XingList& list) {
  std::vector<XingLabel> labels;
  std::optional<RibbonNumbers> ribbon;
  if (settings.ribbon) ribbon.emplace();
  for (const XingRecord& xing : list.xings) {
    // Gauss codes label both strands with the same number; DT codes replace it by the two
    // passages' own labels.
    int first = xing.visit, second = xing.visit;
    if (settings.code == KnotCode::Dowker) {
      first = xing.dt_under, second = xing.dt_over;
    } else if (ribbon) {
      const ComponentRecord& over = link.component[component_of_bead(xing.over_cyl)];
      const ComponentRecord& under = link.component[component_of_bead(xing.under_cyl)];
      // The ribbon numbers are about two strands, so crossings of a component with itself get no
      // label and no count.
      if (&over == &under) continue;
      // Compares places within the two components, taken round a ring as long as component 0, so
      // the strands are expected to have matching beads.
      const bool near = in_cyclic_window(xing.over_cyl - over.first, xing.under_cyl - under.first,
                                         link.component[0].beads(), kRibbonWindow);
      first = second = near;
      // Each sign goes to the linking number and to exactly one of twist and writhe, so Lk = Tw +
      // Wr holds by construction.
      ribbon->lk += xing.sign;
      (near ? ribbon->tw : ribbon->wr) += xing.sign;
    }
    // Cylinder number and position along it in one value. The cap keeps t = 1 on cylinder 7 at
    // 7.999999, as 8 would mean the next cylinder.
    const double over = xing.over_cyl + std::min(xing.t_over, 0.999999),
                 under = xing.under_cyl + std::min(xing.t_under, 0.999999);
    labels.push_back({xing.sign, first, xing.angle, over, under});
    // The second strand's label lies half a turn round the crossing from the first.
    labels.push_back({xing.sign, second, xing.angle + kPi, over, under});
  }
  show_xing_labels(labels, ribbon);
}

/// What a link without crossings gives in a Gauss file: a circle for each component.
std::string circles() {
  // Each circle is written as a crossing with itself, so three components give
  // a1+b1+|a2+b2+|a3+b3+.
  std::string text = "a1+b1+";
  for (int k = 2; k <= link.component_count; ++k) text += text_printf("|a%d+b%d+", k, k);
  return text;
}

std::string file_header(const Request& request, int crossings) {
  if (settings.code == KnotCode::Gauss) return "";
  std::string text = text_printf("%d %d\n", link.bead_count, link.component_count);
  if (request.with_phrase) {
    const std::string phrase = entangling_phrase();
    text += (phrase.empty() ? "a" : phrase) + "\n";
  }
  return text + text_printf("found %d crossings using `%s' projection\n", crossings, xing_projection_name().data());
}

struct CodeTexts {
  std::string code, orientation;
  std::string shown;  ///< the code, between the lines about the crossings if they are wanted
};
CodeTexts write_code(const XingList& list, KnotCode kind, bool details = false) {
  CodeTexts texts;
  int component = 0;
  const auto add = [&](int id, bool over, int k, int place) {
    const XingRecord& xing = list.xings[id];
    // One bar for each component boundary passed since the last passage. If component 1 has no
    // crossings, going from 0 to 2 gives two bars.
    std::string item(k - component, '|');
    component = k;
    // Even places carry the odd labels, and a DT code lists only their partners. Crossings
    // labelled 1 and -4, 3 and -6, 5 and -2 give "-4 -6 -2 ". With details every passage is shown.
    if (details || kind == KnotCode::Gauss || place % 2 == 0) {
      item += code_item(kind, xing, over);
      texts.orientation += text_printf("%d ", xing.sign);
    }
    texts.code += item;
    texts.shown += item;
    if (details) texts.shown += detail_line(xing);
  };
  if (kind == KnotCode::Gauss)
    walk(list, add);
  else
    walk_by_label(list, add);
  // Bars for components without crossings at the end: if only the first of three has passages, two
  // are missing. The maximum covers a link without components.
  const std::string rest(std::max(0, link.component_count - 1 - component), '|');
  texts.code += rest;
  texts.shown += rest;
  return texts;
}

// Returns early on failure; the request's file is committed only at the very end, and the strings
// for the caller are set only once a code exists.
void dowker_engine(const Request& request) {
  Measurement measurement(request.record ? "d" : "");
  if (!xing_check_link()) return;
  std::optional<OutputFile> info;
  if (!request.file.empty()) {
    info.emplace(request.file);
    if (!*info) return;
    // Only the owner may read the file that holds the phrase; set before anything is written to
    // it.
    if (request.with_phrase) ::fchmod(::fileno(info->stream()), 0600);
  }
  std::optional<XingList> diagram = link_diagram();
  if (!diagram) return;
  XingList& list = *diagram;
  // Counted before the limit is applied, so that the closing message can compare codes calculated
  // with codes written.
  if (!request.quiet) ++files.computed;
  if (list.count() > settings.limit) {
    report_messagef("!number of crossings (%d) exceeds maximum allowed (%d)", list.count(), settings.limit);
    return;
  }

  CodeTexts texts;
  if (!request.code || list.count() < kTooLongForOthers) {
    // The order matters: the parity test, the labels in the view and the DT walk all read what
    // this sets.
    label_passages(list);
    if (!parity_is_good(list)) return;
    if (xing_labels_wanted()) show_labels(list);
    texts = write_code(list, settings.code, request.details);
    if (!request.quiet) {
      output_text(texts.shown + "\n");
      if (par.verbose >= 2)
        output_textf("Crossing number is %d   Bridge number is %d   (%s-projection)\n", list.count(),
                     count_bridges(list), xing_projection_name().data());
    }
    if (request.record) {
      data_record_string('d', "!");
      data_record_string('d', texts.code);
    }
    measurement.answered();
    if (!request.quiet) ++files.written;
    if (request.code) *request.code = texts.code;
    if (request.summary)
      *request.summary =
          text_printf("%d crossing%c   writhe %d", list.count(), list.count() == 1 ? ' ' : 's', list.writhe);
  }
  if (request.quiet) return;  // the files get what the user has asked for

  const bool as_circles = settings.code == KnotCode::Gauss && list.count() == 0 && settings.no_blank;
  // If the code was skipped as too long, its text is empty and an empty line goes here, while the
  // crossing number below is still written.
  files.codes.write((as_circles ? circles() : texts.code) + "\n");
  files.orientations.write(texts.orientation + "\n");
  files.lengths.write(text_printf("%d ", list.count()));
  if (info) {
    // Lines with details already end in a newline; a plain code needs one.
    info->write(file_header(request, list.count()) + texts.shown + (request.details ? "" : "\n"));
    if (info->commit())
      output_textf("%s code written to file `%s'\n", settings.code == KnotCode::Gauss ? "extended Gauss" : "Dowker",
                   request.file.c_str());
  }
}

// The words of the commands `dowker` and `gauss`.

void choose_projection(const CommandWords& line) {
  xing_projection_option(line.count() == 2 ? line.word(2) : "");
}
void choose_convention(const CommandWords& line) {
  if (line.count() >= 2) {
    const char sign = line.word(2).empty() ? ' ' : line.word(2)[0];
    if (sign != '+' && sign != '-') return report_message("!unknown option, choose one of:  +  -");
    settings.convention = sign == '+' ? 1 : -1;
  }
  output_textf("DT code convention is %s\n", settings.convention > 0 ? "positive" : "negative");
}
void choose_no_blank(const CommandWords& line) {
  if (line.count() >= 2) settings.no_blank = line.real(2) != 0;
  output_textf("%swriting blank lines for zero-crossing knots\n", settings.no_blank ? "not " : "");
}
void choose_limit(const CommandWords& line) {
  // The number is read as long and clamped, since it may not fit an int. A word without digits
  // reads as 0, which lets only diagrams without crossings through.
  if (line.count() >= 2)
    settings.limit = int(std::clamp<long>(std::strtol(line.word(2).c_str(), nullptr, 10), INT_MIN, INT_MAX));
  output_textf("DT/gauss max number of xings is %d\n", settings.limit);
  if (settings.limit >= kTooManyCrossings && settings.limit != kNoLimit) tell_crossing_limit();
}
void choose_code(const CommandWords& line) {
  // DT codes need three files and Gauss codes one, so the kind is not changed here while they are
  // open.
  if (files.codes.stream) return report_message("!operation not allowed whilst writing to data file(s)");
  const bool ribbon = match_abbrev(line.word(2), "lktwwr");
  settings.code = ribbon || match_abbrev(line.word(2), "gauss") ? KnotCode::Gauss : KnotCode::Dowker;
  if (ribbon) {
    // Stays on when another kind is chosen later; only a reset turns it off.
    settings.ribbon = true;
    output_text("computing Lk=Tw+Wr\n");
  }
  output_text(settings.code == KnotCode::Gauss ? "computing extended gauss codes\n" : "computing DT codes\n");
}
void choose_letters(const CommandWords& line) {
  if (line.count() >= 2) settings.letters = line.real(2) != 0;
  output_textf("showing %s DT codes\n", settings.letters ? "alphabetic" : "numeric");
}

/// Each may also begin with '-'.
const OptionWord<> kOptions[] = {
    {"projection", choose_projection},
    {"project", choose_projection},
    {"proj", choose_projection},
    {"open", dowker_files_open},
    {"close",
     [](const CommandWords&) {
       if (!files.codes.stream) report_message("!no data file(s) opened");
       dowker_files_close();
     }},
    {"convention", choose_convention},
    {"noblank", choose_no_blank},
    {"maxxings", choose_limit},
    {"compute", choose_code},
    {"alpha", choose_letters},
};

/// `dowker [FILE]`, `dowker -info [FILE]`, or one of the options.
void code_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  // Options must match in full, with or without a dash, so that an abbreviation can still be a
  // file name.
  if (const auto* handler = find_option(kOptions, word.substr(word.starts_with('-')), match_whole))
    return (*handler)(line);
  Request request;
  if (word == "-info" || word == "-pinfo") {
    request.details = true;
    request.with_phrase = word == "-pinfo";
    if (line.count() == 2) request.file = line.word(2);
  } else if (line.count() == 1 && word != "-diagram") {
    request.file = word;
  }
  dowker_engine(request);
}

void gauss_command(const CommandWords& line) {
  settings.code = KnotCode::Dowker;  // afterwards, whatever it was before
  // Switches to Gauss until the end of this function and then restores the value set just above,
  // also when the command leaves early.
  const Kept afterwards(settings.code, KnotCode::Gauss);
  code_command(line);
}

}  // namespace

// Gives whichever kind is chosen at the time; gauss_code_string relies on that. Failures are
// silent and leave the string empty. In ribbon mode the engine still runs, so the labels are
// updated, but the text is a blank.
std::string dowker_code_string(std::string* summary) {
  std::string code;
  const SilentScope silent;
  dowker_engine({.quiet = true, .record = false, .code = &code, .summary = summary});
  return settings.ribbon ? " " : code;
}
std::string gauss_code_string() {
  const Kept before(settings.code, KnotCode::Gauss);
  return dowker_code_string();
}
// Unlike the quiet variant this prints and records the code and adds it to open files. The result
// is empty after a failure or for too many crossings.
std::string dowker_code_into() {
  std::string code;
  dowker_engine({.code = &code});
  return code;
}
void show_knot_code() {
  dowker_engine({.record = false});
}
bool code_files_open() {
  return bool(files.codes.stream);
}

// The walk takes its components from the global link, so the positions must be places for that
// link's beads.
int count_bridges(const std::vector<Vector3>& positions) {
  return count_bridges(find_diagram(positions));
}

// Takes a copy because labelling changes the list.
std::string gauss_code(XingList list) {
  label_passages(list);
  return write_code(list, KnotCode::Gauss).code;
}
void label_passages(XingList& list) {
  // `label` counts all passages, 1 to 2N, and `met` numbers the crossings in the order they are
  // first reached. Crossings must come with visit 0 to be numbered.
  int label = 0, met = 0;
  walk(list, [&](int id, bool over, int, int) {
    XingRecord& xing = list.xings[id];
    ++label;
    (over ? xing.dt_over : xing.dt_under) = over ? label : -label;
    if (xing.visit == 0) xing.visit = ++met;
  });
  // A single component needs no shift.
  if (link.component_count < 2) return;
  const std::vector<bool> late = late_components(list);
  std::vector<int> passages(link.component_count);
  walk(list, [&](int, bool, int k, int) { ++passages[k]; });
  walk(list, [&](int id, bool over, int k, int place) {
    if (!late[k]) return;
    // Starting one passage later is a cyclic shift: labels 5 6 7 8 become 8 5 6 7. The first
    // passage goes to the end and the rest move down by one, so the component keeps its block of
    // labels.
    const int later = place == 0 ? passages[k] - 1 : -1;
    (over ? list.xings[id].dt_over : list.xings[id].dt_under) += over ? later : -later;
  });
}
bool parity_is_good(const XingList& list) {
  if (link.component_count != 1) return true;
  // The labels of a crossing must be one odd and one even, so their sum is odd. Testing for 0
  // works for negative sums too: 1 and -4 give -3, whose remainder is -1.
  const auto bad = [](const XingRecord& xing) { return (xing.dt_over + xing.dt_under) % 2 == 0; };
  if (std::none_of(list.xings.begin(), list.xings.end(), bad)) return true;
  ++files.bad_parity;
  // Keeps the link that caused the failure in a file for inspection.
  if (par.duc) {
    execute_command("meta -info");
    execute_command("save __badknot-parity.k");
  }
  return report_failure("!xing had bad parity labelling");
}
bool in_cyclic_window(int i, int j, int n, int w) {
  // Distance on a ring of n places: for n = 100, places 2 and 98 are 96 apart one way and 4 the
  // other, so they lie within a window of 7. The maximum avoids a remainder by 0.
  const int apart = std::abs(i - j) % std::max(n, 1);
  return std::min(apart, n - apart) <= w;
}

void register_knot_code_commands() {
  register_command("dowker,dtcode", code_command, only_numbers);
  register_command("gauss", gauss_command, only_numbers);
  // Open files, convention, limit and blank-line setting survive a reset.
  add_reset_hook(ResetStep::Crossings, [] {
    settings.code = KnotCode::Dowker;
    settings.ribbon = settings.letters = false;
  });
}

}  // namespace vortikal
