/*
 * Turns the diagram of a single closed knot, seen along z, into the METAFONT source of one
 * character. mf_write_char checks the link and the command words, has KnotCharacter build the text
 * and writes it only once it is complete. KnotCharacter works in stages on one table with an entry
 * per bead: crossings first, then the pauses between them, then pen positions, then strokes. The
 * order matters, because pauses are found from the crossings and strokes run from pause to pause.
 */
#include "dynamics/invariants/metafont.h"

#include <algorithm>
#include <cctype>
#include <optional>
#include <string>
#include <vector>

#include "command/command.h"
#include "core/files.h"
#include "core/link.h"
#include "core/output.h"
#include "core/parameters.h"
#include "dynamics/measures/crossing_search.h"

namespace vortikal {

namespace {

enum class Place { None, Over, Under };

/// What a bead's cylinder does in the picture; each crosses at most one other.
struct Bridge {
  int other = -1;  ///< the cylinder that it crosses
  Place place = Place::None;
  bool pause = false;  ///< two strokes meet at the bead
};

/// The body of one character: pen positions around the crossings, and strokes that leave a gap in the lower strands.
class KnotCharacter {
 public:
  KnotCharacter() : bridges_(link.bead_count), defined_(link.bead_count) {}

  /// Nothing after a message.
  std::optional<std::string> mf_compute() {
    output_text("Finding crossings ... ");
    if (!find_crossings()) return {};
    output_text("done.\nFinding bridges ");
    list_bridges();
    find_pauses();
    for (int i = 0; i < link.bead_count; ++i) mf_point_defs(i);
    output_text("\n");
    // A crossing is drawn once, from its upper cylinder. The lower stroke has to come first, since
    // the upper one erases its path through it before it is drawn.
    for (int i = 0; i < link.bead_count; ++i) {
      if (bridges_[i].place != Place::Over) continue;
      mf_stringdraw(bridges_[i].other, false);
      mf_stringdraw(i, true);
    }
    return text_;
  }

 private:
  bool find_crossings() {
    CrossingSearch search;
    for (const auto& [a, b, tilted] : search.find(link.position)) {
      // The table holds one partner per cylinder, so a cylinder that already has one ends the
      // computation. Error 1 means that a was taken, error 2 that b was.
      for (int bead : {a, b})
        if (bridges_[bead].other >= 0) {
          report_double_crossing(bead == a ? 1 : 2, a, b);
          return false;
        }
      // Equal heights count as a over b, so exactly one cylinder of a pair is Over and mf_compute
      // draws the crossing once.
      const bool a_over = height(a, b) >= height(b, a);
      bridges_[a] = {b, a_over ? Place::Over : Place::Under};
      bridges_[b] = {a, a_over ? Place::Under : Place::Over};
    }
    return true;
  }
  /// Of the cylinder a where it crosses b in the picture.
  static double height(int a, int b) {
    const Vector3 &p = link.position[a], &q = link.position[b], u = link.position[link.next[a]] - p,
                  v = link.position[link.next[b]] - q;
    // Solves p + s u = q + t v in the picture for s and goes that far along u. With p = (0,0,0), u
    // = (2,0,2), q = (1,-1,5), v = (0,2,0), turn is 4, s is 2/4 and the height 1. Cylinders
    // parallel in the picture have no such s, and the start bead's height stands in.
    const double turn = vec_cross(u, v).z;
    return turn == 0 ? p.z : p.z + vec_cross(q - p, v).z / turn * u.z;
  }
  void report_double_crossing(int error, int i, int j) const {
    const Bridge &a = bridges_[i], &b = bridges_[j];
    report_message("!Catastrophic failure of mechanism.");
    output_textf(
        "Error #%d: i = %d, j = %d\nbridge [%d].type = %d, bridge [%d].type = %d,   itype = %d, jtype = %d.\n"
        "bridge [%d].other = %d, bridge [%d].other = %d.\n",
        error, i, j, i, int(a.place), j, int(b.place), height(i, j) >= height(j, i) ? 1 : 2,
        height(i, j) >= height(j, i) ? 2 : 1, i, a.other, j, b.other);
  }

  bool crosses(int bead) const { return bridges_[bead].other >= 0; }
  /// The list begins where the knot has a free stretch.
  void list_bridges() const {
    // Looks for a bead with no crossing on its own cylinder, the one before or the two after. If
    // there is none, start ends at bead_count and the remainder taken below makes the list begin
    // at bead 0.
    int start = 0;
    while (start < link.bead_count && (crosses(start) || crosses(link.prev[start]) || crosses(link.next[start]) ||
                                       crosses(link.next[link.next[start]])))
      ++start;
    if (start == link.bead_count) report_message("!Hideous data.  Total failure of computation.");
    // Shows the beads around number 0, six on either side. The sum below stays positive because
    // mf_write_char turns away knots of fewer than 7 beads.
    for (int i = -6; par.Debug && i < 6; ++i) {
      const int bead = (i + link.bead_count) % link.bead_count;
      output_textf("%4d:  %d\n", bead, int(bridges_[bead].place));
    }
    int number = 0;
    for (int i = 0, bead = start % link.bead_count; i < link.bead_count; ++i, bead = link.next[bead])
      if (crosses(bead))
        output_textf(" %d:%d:%d:%s", ++number, bead, bridges_[bead].other,
                     bridges_[bead].place == Place::Over ? "over " : "under ");
    output_textf(" done.\nFound %d crossings.\n", number);
  }

  /// Strokes meet halfway between two crossings; for neighbouring cylinders that is the bead which they share.
  void find_pauses() {
    for (int i = 0; i < link.bead_count; ++i) {
      if (!crosses(i)) continue;
      // Counts the cylinders up to the next crossing. From 3 to 8 it is 5 steps, so the pause
      // falls on bead 3 + 2 = 5; from 3 to 4 it is 1 step, which the maximum turns into bead 4.
      int steps = 1, bead = link.next[i];
      for (; !crosses(bead); bead = link.next[bead]) ++steps;
      bridges_[(i + std::max(steps / 2, 1)) % link.bead_count].pause = true;
    }
  }

  void define_point(int i) {
    if (defined_[i]) return;
    defined_[i] = true;
    const Vector3& p = link.position[i];
    // Maps -10 to 10 onto the character's width and height: x = 5 becomes 0.75w.
    text_ += text_printf("p%d = (%fw, %fh);\n", i, (p.x + 10) / 20, (p.y + 10) / 20);
  }
  void mf_point_defs(int i) {
    if (!crosses(i) && !bridges_[i].pause) return;
    output_textf("%d:%c ", i, bridges_[i].pause ? 'm' : bridges_[i].place == Place::Over ? 'o' : 'u');
    // The neighbours are needed too: the angle below and the strokes refer to them, though they
    // may have no pen position of their own.
    for (int bead : {i, link.prev[i], link.next[i]}) define_point(bead);
    // The pen stands at right angles to the line from the previous bead to the next, which serves
    // as the direction of the strand here.
    text_ += text_printf("theta%d := angle (p%d - p%d);\nvxpenpos%d (thin, thick, theta%d + 90);\n", i, link.next[i],
                         link.prev[i], i, i);
    text_ += text_printf("labels (%d, %dl, %dr);\n", i, i, i);
  }

  void mf_stringdraw(int through, bool erase_first) {
    // The start bead of the cylinder may itself be a pause, so the way back begins there. The way
    // forward begins one bead later, which keeps the two ends apart. Both loops end because
    // find_pauses has set a pause between successive crossings.
    int from = through, to = link.next[through];
    while (!bridges_[from].pause) from = link.prev[from];
    while (!bridges_[to].pause) to = link.next[to];
    output_textf("%sfrom %d via %d to %d.\n", erase_first ? "ERASE: " : "DRAW:  ", from, through, to);
    const std::string stroke =
        text_printf("stringdraw (%d, %d, %d, %d, %d, %d, %d, %d, %d);\n", from, through, to, link.next[from],
                    link.prev[from], link.next[through], link.prev[through], link.next[to], link.prev[to]);
    if (erase_first) text_ += "erase " + stroke;
    text_ += stroke;
  }

  std::vector<Bridge> bridges_;
  std::vector<bool> defined_;  ///< METAFONT takes each equation once
  std::string text_;
};

std::string character_comment(int code) {
  // A quotation mark would end the METAFONT string early. The range is tested before the character
  // functions, which are undefined for most negative numbers.
  const char* kind = code == '"' || code < 0 || code > 126 ? nullptr
                     : std::isalpha(code)                  ? "letter"
                     : std::isdigit(code)                  ? "numeral"
                     : std::ispunct(code)                  ? "punctuation"
                                                           : nullptr;
  return kind ? text_printf("\"The %s %c\";\n", kind, code) : "\n";
}

// Code of the character written last; it moves on only after a successful commit, so a failed
// command doesn't use up a number.
int last_code = -1;

void mf_write_char(const CommandWords& line) {
  if (link.bead_count < 7) return;
  if (link.component_count != 1) return report_message("!must be a proper knot");
  if (!link.component[0].closed) return report_message("not defined for open-ended knots");
  const std::string mode = line.count() > 2 ? line.word(3) : "a";
  if (mode != "a" && mode != "w") return report_messagef("!unknown option `%s', choose from: a w", mode.c_str());
  bool quoted = line.kind(1) == kWord;
  int code = quoted ? static_cast<unsigned char>(line.word(1)[0]) : line.integer(1);
  if (line.count() == 0) {
    code = last_code + 1;
    // Codes 32 to 126 are written as a quoted character, except the quotation mark itself. After
    // 64 comes 65, written as "A"; the very first default is 0, written as a number.
    quoted = last_code >= 31 && last_code <= 125 && code != '"';
  }
  OutputFile file(add_extension(".mf", line.count() > 1 ? line.word(2) : "knotchar"), mode == "a");
  if (!file) return;
  const std::optional<std::string> body = KnotCharacter().mf_compute();
  if (!body) return;
  file.write(quoted ? text_printf("\nbeginknotchar (\"%c\");  ", code) : text_printf("\nbeginknotchar (%d);  ", code));
  file.write(character_comment(code) + *body + "endchar;\n\n");
  if (!file.commit()) return;
  output_textf("Data written to file `%s' as character [%d].\n", file.path().c_str(), code);
  last_code = code;
}

}  // namespace

void register_metafont_command() {
  register_command("mf", mf_write_char);
}

}  // namespace vortikal
