// The command lines that draw a graph of knots: each edge is a component, edges that share a knot are joined at their
// ends, and a click on one solves the tangle equations of its two knots.

#include <algorithm>
#include <map>
#include <string>
#include <utility>

#include "core/files.h"
#include "core/kept.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/strings.h"
#include "tangle/solver/knot_distance.h"
#include "tangle/solver/knot_list.h"

namespace vortikal::KnotDistance {

namespace {

constexpr char kVersion[] = "Oct 21 2026";
constexpr int kMostBeads = 30000;
constexpr const char* kColours[] = {"red", "orange", "yellow", "green", "blue", "purple", "SaddleBrown", "SlateGray"};

/// The text and the number of each line's arguments are checked by the compiler through text_printf.
#define SAY(...) say(text_printf(__VA_ARGS__))

// The slot must be from 0 to one less than the size of the list, as nothing checks it here; the -1
// of check_for_rational must not get this far.
const KnotSlot& knot(int slot) {
  return RationalKnotList()[slot];
}

/// One of the two scripts beside the main one: the pictures of the knots, and the texts alone.
class SideFile {
 public:
  SideFile(const Graph& graph, const char* name, const char* what)
      : short_name_(text_printf("%s%02d.vxc", name, graph.file_number)),
        path_(graph.folder + "/" + short_name_),
        what_(what),
        text_(text_printf("%% Knot Distance Version %s\n", kVersion)) {}
  // The text only grows in memory; write() puts it on disk in one go, so a script that is given up
  // halfway leaves no half-filled side file.
  void add(const std::string& text) { text_ += text; }
  const std::string& short_name() const { return short_name_; }
  /// False after an error.
  bool write() const {
    const OutputCapture unheard;             // errors leave by the error text, also from the outside program
    const Kept noclobber(par.noclobber, 0);  // the file is the program's own
    return write_whole_file(path_, text_) || errorAbort(text_printf("Can't open %s file `%s'\n", what_, path_.c_str()));
  }

 private:
  // The order of these two matters: members are initialised as they are declared, and path_ is
  // built from short_name_. File number 7 gives a short name such as __3drpImages07.vxc, which is
  // also what the buttons of the main script refer to.
  std::string short_name_, path_;
  const char* what_;
  std::string text_;
};

// Sends the main script out through say while both side files grow in memory, so that one pass
// over the edges feeds all three. It keeps a reference to the graph, which must outlive it. drawn_
// and thin_tubes_ carry over from one edge to the next, so one Writer serves for one call of
// write().
class Writer {
 public:
  explicit Writer(const Graph& graph)
      : graph_(graph),
        edges_(int(graph.edges.size())),
        glue_(graph.relax ? "glue" : "nop"),
        images_(graph, "__3drpImages", "images"),
        notes_(graph, "__3drpAnnote", "annote") {}

  // The order is that of the finished scripts. Beads are allocated before lines are laid, and the
  // side files get their headings before add_edge appends to them. Both ways through the
  // shortest() test end in "silent=f", which undoes the "silent=t" of start().
  bool write() {
    start();
    lay_lines();
    start_side_files();
    say("txt voff 0.0 0.6 .6\nselect init");
    for (int k = 0; k < edges_; ++k) add_edge(k);
    add_colours();
    say("txt on\nselect on");
    if (graph_.relax) say("go");
    add_buttons();
    if (shortest())
      add_path_titles();
    else
      say("silent=f");
    if (!shortest() && graph_.relax)
      say("echo;echo;echo *** Click the `fix positions' button to stop relaxing and fix positions\necho");
    // Puts the usual tubes back if the last picture was of a closed tangle, so that the thin ones
    // don't outlast the images script.
    use_thin_tubes(false);
    images_.add(text_printf("\nparrestore\nload &__3drpTemp%02d.k\nscenery on\ntex mode norm\n", graph_.file_number));
    notes_.add("\ntxt on\nselect on\n");
    if (images_.write()) notes_.write();  // the graph is whole without them, and the error is told
    // This goes to say directly, since SAY would take the percent sign for the start of a
    // conversion.
    say("%ravelix action copy");
    const auto& [p1, q1, p2, q2] = graph_.numbers;
    if (shortest()) SAY("ravelix action memo %d %d %d %d", p1, q1, p2, q2);
    say("new=t\nverbose=t\nhistory update");
    return true;
  }

 private:
  // A graph with both flags counts as one of neighbours, so it gets neither the path titles nor
  // the "reverse" button.
  bool shortest() const { return graph_.flags & kShortest && !(graph_.flags & kNeighbours); }
  void say_both(const std::string& text) {
    say(text);
    notes_.add(text);
  }

  void start() {
    // Small graphs still get 3000 beads: 10 edges of 50 beads need only 500. The product fits an
    // int because write_graph_script has already refused anything above kMostBeads.
    const int beads = std::max(edges_ * graph_.beads, 3000);
    say("reset all\nsilent=t\nverbose=f\ntxt init\ntxt font 2\ntxt centre\ndelete "
        "all\nsilent=t\nfixcofm=t\ncyl-rad=.1\n"
        "clust=.4");
    SAY("alloc bead %d\nalloc comp %d\ngo beadlimit %d\ndstep=7\nitsave=t", beads, std::max(edges_, 1000), beads);
  }

  /// A flat graph that is too large for the window, between its titles and its buttons, is seen from farther away.
  void zoom_out() {
    constexpr double kUsualZoom = 0.35, kHalfWidth = 14.5, kHalfHeight = 9.5;
    // Starting from 1 means that a small graph is never enlarged. A knot at x = 29 gives an excess
    // of 29 / 14.5 = 2, hence a scale of 0.35 / 2 = 0.175.
    double excess = 1;
    for (const Vector3& p : graph_.places)
      excess = std::max({excess, std::abs(p.x) / kHalfWidth, std::abs(p.y) / kHalfHeight});
    if (excess > 1) SAY("vscale=%f", kUsualZoom / excess);
  }

  void lay_lines() {
    if (graph_.relax) say("force 1\ncoll a\nvelf=t");
    SAY("new=f\nline num %d", graph_.beads);
    if (graph_.relax) {
      // When the graph is to be relaxed, the places don't matter yet: one line is laid and copied
      // for the other edges, then all are jittered. Otherwise each edge gets its own line between
      // the places of its two knots, looked up by slot number.
      say("mode sk\nline");
      if (edges_ > 1) SAY("#%d dupl", edges_ - 1);
      say("jitter 999999\nfitto 12");
    } else {
      say("mode ck");
      for (const Edge& edge : graph_.edges) {
        const Vector3 &a = graph_.places[edge.a], &b = graph_.places[edge.b];
        SAY("line %f %f %f %f %f %f", a.x, a.y, a.z, b.x, b.y, b.z);
      }
      zoom_out();
    }
    // Finds the first edge that touches the root and which of its ends does, 'b' for edge.a and
    // 'e' for edge.b, the same letters as in add_end. Function 1 uses that end in its "trans"
    // command. If no edge touches the root, the beginning of edge 0 is taken.
    int root_edge = 0;
    char root_end = 'b';
    for (int k = 0; k < edges_; ++k) {
      const Edge& edge = graph_.edges[k];
      if (edge.a != graph_.root && edge.b != graph_.root) continue;
      root_edge = k;
      root_end = edge.a == graph_.root ? 'b' : 'e';
      break;
    }
    SAY("func silent\nfunc 1 \"go 0;%s fix;align ax;trans %ccomp %d 0 0 0;select on;untran;save &__3drpTemp%02d.k "
        "LOCC\"",
        glue_, root_end, root_edge, graph_.file_number);
  }

  void start_side_files() {
    // What the numbers mean depends on the kind of graph. For shortest paths they are the two
    // fractions p1/q1 and p2/q2; for neighbours p1 is a slot, whose fraction is looked up;
    // otherwise only p1 is written.
    const auto& [p1, q1, p2, q2] = graph_.numbers;
    if (shortest())
      images_.add(text_printf("%% %s\n%% %d %d %d %d\n%% %d %d %d\n", graph_.word.c_str(), p1, q1, p2, q2,
                              graph_.distance, graph_.nodes, edges_));
    else if (graph_.flags & kNeighbours)
      images_.add(text_printf("%% %s%03d-%d\n%% %d %d\n", graph_.word.c_str(), p1, q1, knot(p1).p, knot(p1).q));
    else
      images_.add(text_printf("%% %s%03d\n", graph_.word.c_str(), p1));
    // The graph and the parameters are saved before any knot is loaded for its picture. The
    // closing lines that write() adds restore both from the same numbered file, so the two names
    // must agree.
    images_.add(text_printf("save &__3drpTemp%02d.k LOCC\nparsave\ncolour off\nscenery init\nscenery offset 0 0 .5\n",
                            graph_.file_number));
    notes_.add("txt init\ntxt font 2\ntxt centre\n\ntxt voff 0.0 0.6 .6\nselect init\n");
  }

  /// Joins the end to one that shows the same knot already, or writes the knot's name there.
  void add_end(int k, int slot, bool first) {
    const char letter = first ? 'f' : 'l', text_letter = first ? 'b' : 'e';
    // The first end at a knot is remembered and labelled, and every later one is joined to it.
    // With edges 0 from slot 5 to 7 and 1 from 7 to 9, the first end of edge 1 finds (0, 'l') and
    // gives "glue l0 f1".
    const auto [place, fresh] = drawn_.try_emplace(slot, std::pair(k, letter));
    if (!fresh) return SAY("%s %c%d %c%d", glue_, place->second.second, place->second.first, letter, k);
    const int p = knot(slot).p, q = knot(slot).q;
    // Such a slot gets the text "nr" and no picture. It has to be caught before knot_name, whose
    // result is used below without a test; a valid slot's own fraction has a name.
    if (!knot(slot).valid()) return say_both(text_printf("txt %ccomp %d nr\n", text_letter, k));
    say_both(text_printf("txt %ccomp %d \"%s\"\n", text_letter, k, knot_name(p, q)->c_str()));
    const std::string load = knot_load_command(p, q, graph_.flags & kKnotFiles);
    // The width must be set before the snapshot line is added, as it applies to the snapshots
    // after it.
    use_thin_tubes(load.starts_with("tangle"));
    images_.add(text_printf("%s\nfitto 10\nscenery snapshot %ccomp %d\n", load.c_str(), text_letter, k));
  }

  /// A closed tangle has its strands so near each other that the usual tubes of a snapshot would melt together.
  void use_thin_tubes(bool thin) {
    // Writes a line only when the width changes, so a run of pictures of one kind needs just one.
    if (std::exchange(thin_tubes_, thin) != thin) images_.add(thin ? "scenery sncyl .35\n" : "scenery sncyl .9\n");
  }

  void add_edge(int k) {
    const Edge& edge = graph_.edges[k];
    const KnotSlot &a = knot(edge.a), &b = knot(edge.b);
    // Both fractions must be valid for the click to start a solve with them; otherwise the edge
    // only says that it isn't solvable.
    if (a.valid() && b.valid())
      say_both(
          text_printf("select action %d \"set A/B to %d/%d and Z/V to %d/%d and solve\" \"txt init;scenery "
                      "off;select off;mode s;colour off;ravelix %d %d %d %d\"\n",
                      k, a.p, a.q, b.p, b.q, a.p, a.q, b.p, b.q));
    else
      say_both(text_printf("select action %d \"not solvable\"\n", k));
    add_end(k, edge.a, true);
    add_end(k, edge.b, false);
  }

  // Writes one command for each run of edges with the same colour, and the last run is SlateGray
  // whatever its number. Colours 0 0 1 1 2 give "0 1 red", "2 3 orange" and "4 4 SlateGray". Edges
  // of one colour should therefore stand together, and a run before the last needs a number from 0
  // to 7.
  void add_colours() {
    int start = 0, end = 0, colour = 0;
    for (int k = 0; k < edges_; ++k) {
      const int next = graph_.edges[k].colour;
      if (next != colour) {
        SAY("colour %d %d %s", start, end, kColours[colour]);
        start = k;
        colour = next;
      }
      end = k;
    }
    SAY("colour %d %d SlateGray", start, edges_ - 1);
  }

  void add_buttons() {
    const auto& [p1, q1, p2, q2] = graph_.numbers;
    say("txt clobber on\ntxt left\ntxt font 2\ntxt fcolour hsv:102.2/.4/.4 .6\ntxt fill on\ntxt lineskip -22");
    SAY("txt 20 20 \"load images\" \"<&%s\"", images_.short_name().c_str());
    if (graph_.relax)
      say("txt 20 a \"fix positions\" \"func exec 1;func exec c 2\"\ntxt 20 a \"relax more\" \"go;func exec c 1\"\n"
          "txt 20 a \"jitter\" \"jitter 11;go;func exec c 1\"");
    // 1503 is the last slot, one less than kKnotSlots, and has to change along with it.
    say("txt right;txt -20 20 \"random knot pair\" \"ravelix 3dr short \\ri1503 \\ri1503\"");
    if (shortest()) {
      const char kind = graph_.flags & kKnotFiles ? 'r' : 'c';
      SAY("txt -20 45 \"reverse\" \"pars;ravelix 3dr short  %d %d %d %d;parr\"", p2, q2, p1, q1);
      // The format reads as %c followed by "at", so 'r' makes "rat" and 'c' makes "cat", in the
      // label and in the option alike.
      SAY("txt centre\n;txt c 20 \"show in %cat mode\" \"ravelix option %cat;pars;ravelix 3dr short %d %d %d "
          "%d;parr;<&%s\"",
          kind, kind, p1, q1, p2, q2, images_.short_name().c_str());
    }
    say("func c 1 \"echo *** Click the `fix positions' button to stop relaxing and fix positions\n"
        "func c 2 \"echo *** Click the `relax more' button if the knot is not sufficiently relaxed\n"
        "func c 3 \"echo *** Vortikal suggests clicking the `relax more' button now");
  }

  void add_path_titles() {
    const auto& [p1, q1, p2, q2] = graph_.numbers;
    // Both fractions must be exactly those of slots, since knot_name has nothing to give for
    // others.
    SAY("txt fill off\ncolour all SwedishBlue\ntxt font 4\ntxt centre\ntxt c -20 \"Paths between knots %s and %s\"",
        knot_name(p1, q1, true)->c_str(), knot_name(p2, q2, true)->c_str());
    notes_.add(
        text_printf("txt fill off\ncolour all SwedishBlue\ntxt font 4\ntxt centre\ntxt c -20 \"Shortest paths "
                    "between knots %d/%d and %d/%d\"\n",
                    p1, q1, p2, q2));
    say_both(text_printf("txt font 3\ntxt c -50 \"Distance is %d\"\n", graph_.distance));
    say_both(
        text_printf("txt c -68 \"Graph has %d nodes and %s\"\n", graph_.nodes, count_noun(edges_, "edge").c_str()));
    // Defines function 1 anew for path graphs, with a turn of 45 about z and without the shift to
    // the root that lay_lines gave it.
    SAY("func 1 \"go 0;%s fix;align ax;select on;untran;about z 45;save &__3drpTemp%02d.k LOCC\"\nsave "
        "&__3drpTemp%02d.k LOCC\nsilent=f",
        glue_, graph_.file_number, graph_.file_number);
    if (graph_.relax)
      say("echo -n \"Embedding graph, please wait...  \"\necho -f\nDraw=f\ntimer start\nago until 333 6\nDraw=t\nfunc "
          "exec 1\necho -n \"Took \"\ntimer check\npar iter\nfunc exec c 2");
  }

  const Graph& graph_;
  int edges_;
  const char* glue_;
  SideFile images_, notes_;
  bool thin_tubes_ = false;
  std::map<int, std::pair<int, char>> drawn_;  ///< edge and end where a knot stands
};

}  // namespace

bool write_graph_script(const Graph& graph) {
  // The product is taken as a long so that a huge graph can't overflow before it is refused. 300
  // edges of 100 beads make exactly 30000 and still pass.
  if (long(graph.edges.size()) * graph.beads > kMostBeads) return errorAbort("bead limit exceeded");
  return Writer(graph).write();
}

}  // namespace vortikal::KnotDistance
