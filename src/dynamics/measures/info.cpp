/*
 * Answers questions about the loaded link as text: summaries, spans, per-component fields, bead
 * coordinates and component ends, plus a search for non-ASCII bytes in a file. The handlers read
 * the global link without changing it. Two of them are driven by tables that pair a letter or word
 * with a function making the text for one component, so a new report is mostly a new table entry.
 * Plain `info` also feeds the volume and radius of the link to the recorded data.
 */
#include "dynamics/measures/info.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstdio>
#include <functional>

#include "command/arguments.h"
#include "command/command.h"
#include "command/harmless.h"
#include "command/options.h"
#include "core/files.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"
#include "dynamics/measures/data_recording.h"
#include "dynamics/measures/shape_measures.h"
#include "knotio/objects/file_names.h"
#include "render/appearance/colour.h"
#include "render/appearance/component_colours.h"
#include "render/camera/camera.h"

namespace vortikal {

// May stay empty; coords_command tests it before the call.
Slot<void(const CommandWords&)> list_graph;

namespace {

// Ends in a blank, not a newline, so that several fields can be joined into one row; position_line
// makes a row of its own.
std::string vector_text(const Vector3& v) {
  return text_printf("%f %f %f ", v.x, v.y, v.z);
}
std::string position_line(const Vector3& p) {
  return text_printf("%f %f %f\n", p.x, p.y, p.z);
}

/// The components that a line names from this argument on: one or two, else all. None after a message.
ComponentRange named_components(const CommandWords& line, int argument) {
  const int n = line.count();
  // `argument` is the place of the first component word and n that of the last word. For `info
  // -full ib 3 5` they are 3 and 4, so both words are read; with no component word, or more than
  // two, all components are taken.
  if (n != argument && n != argument + 1) return all_components();
  // A range that can't be read becomes the default one, over which the callers' loops do nothing.
  return read_component_range(line, argument, n).value_or(ComponentRange{}).clipped();
}

// info -full

Vector3 direction_from(int bead) {
  // Not normalised: its length is the length of the edge, which coords_command prints.
  return link.position[link.next[bead]] - link.position[bead];
}

/// Beads where the link turns, and the first ones of open components.
std::vector<bool> mark_corners() {
  // One flag per bead of the whole link, indexed by global bead number and not by place in a
  // component.
  std::vector<bool> corner(link.bead_count);
  for (int k = 0; k < link.component_count; ++k)
    if (const ComponentRecord& c = link.component[k]; !c.closed && c.beads() > 0) corner[c.first] = true;
  for_each_cylinder([&](int i, int) {
    // A bead is a corner if the cylinder that ends there and the one that starts there aren't
    // parallel. The first bead of an open component has no cylinder that ends in it, which is why
    // it was marked beforehand.
    const int end = link.next[i];
    if (!vec_parallel(direction_from(i), direction_from(end))) corner[end] = true;
  });
  return corner;
}

/// The shortest and the longest straight run, in cylinders, and the beads where they start.
std::string edge_runs(const ComponentRecord& c, const std::vector<bool>& corner) {
  // These starting values are printed if nothing replaces them: a component of up to three beads
  // gives 1022 0 0 0, a longer one without any corner 1022 0 0 1022.
  int shortest = 1022, longest = 0, shortest_start = 0, longest_start = 0;
  if (c.beads() > 3) {
    longest_start = 1022;
    for (int v = c.first; v <= last_cylinder(c); ++v) {
      // Runs are measured only from corners; starting in the middle of a straight piece would give
      // too short a run.
      if (!corner[v]) continue;
      const Vector3 along = direction_from(v);
      // Bounds the walk below: once round a closed component, or up to the last bead of an open
      // one.
      const int most = c.closed ? c.beads() : c.last - v;
      int run = 0;
      // Compares with the first cylinder of the run, not with the previous one, so small bends
      // can't add up unnoticed.
      for (int i = v; run < most && vec_parallel(along, direction_from(i)); i = link.next[i]) ++run;
      // Strict comparisons keep the first of equal runs. A square of 8 beads with corners at 0, 2,
      // 4 and 6 gives 2 2 0 0.
      if (run > longest) longest = run, longest_start = v;
      if (run < shortest) shortest = run, shortest_start = v;
    }
  }
  return text_printf("%d %d %d %d ", shortest, longest, shortest_start, longest_start);
}

int right_angle_turns(const ComponentRecord& c) {
  int turns = 0;
  // The two ends of an open component have no angle and are left out.
  for (int i = c.closed ? c.first : c.first + 1, end = c.closed ? c.last : c.last - 1; i <= end; ++i)
    turns += std::abs(bead_angle(i) - 90) <= 0.1;
  return turns;
}

// One printable field. `text` gets the component's index and record and returns its part of the
// row with a blank at the end. It is a std::function because one entry carries captured data.
struct ComponentField {
  char letter;
  const char* meaning;
  std::function<std::string(int k, const ComponentRecord& c)> text;
};
/// In the order in which they are printed.
std::vector<ComponentField> component_fields() {
  // Built anew at each call, since the last entry captures the corners of the link as it is now; a
  // table kept from earlier would describe an old link. The corners are computed even if `e` isn't
  // asked for.
  return {
      {'i', "component index", [](int k, auto&) { return text_printf("%d ", k); }},
      {'b', "number of beads", [](int, auto& c) { return text_printf("%d ", c.beads()); }},
      {'m', "centre of mass", [](int k, auto&) { return vector_text(component_centroid(k)); }},
      {'s', "span (xmin ymin zmin xmax ymax zmax)",
       [](int k, auto&) {
         // Six numbers: the low corner, then the high one.
         const Box box = component_bbox(k);
         return vector_text(box.low) + vector_text(box.high);
       }},
      {'v', "view coordinates of centre of mass",
       [](int k, auto&) { return vector_text(view_project(component_centroid(k))); }},
      {'c', "rgb colour",
       [](int k, auto&) {
         const Colour c = component_colour(k);
         return vector_text({c.red, c.green, c.blue});
       }},
      {'h', "hsv colour",
       [](int k, auto&) {
         const Colour c = component_colour(k);
         const Hsv hsv = rgb_to_hsv(c.red, c.green, c.blue);
         return vector_text({hsv.hue, hsv.saturation, hsv.value});
       }},
      {'r', "cylinder radius", [](int, auto&) { return std::string("? "); }},
      {'f', "index of first bead", [](int, auto& c) { return text_printf("%d ", c.first); }},
      {'l', "index of last bead", [](int, auto& c) { return text_printf("%d ", c.last); }},
      {'o', "open or closed", [](int, auto& c) { return std::string(c.closed ? "c " : "o "); }},
      {'L', "geometric length", [](int k, auto&) { return text_printf("%f ", component_edge_stats(k).total); }},
      {'R', "number of right angle turns", [](int, auto& c) { return text_printf("%d ", right_angle_turns(c)); }},
      {'e', "edge run info (4 numbers)", [corner = mark_corners()](int, auto& c) { return edge_runs(c, corner); }},
  };
}

void print_full_usage() {
  std::string text =
      "Usage: info -full i|b|m|s|v|c|r|f|l|o|L|R [[componentA] componentB]\n"
      "  outputs information on a per-component basis where\n";
  // Lists the letters from the same table that prints them, so a new field shows up here by
  // itself.
  for (const ComponentField& field : component_fields())
    text += text_printf("    %c - %s\n", field.letter, field.meaning);
  output_text(text +
              "  information is written in the order shown above, \n"
              "  not it the order a user specifies on the command line\n");
}

/// `info -full LETTERS [A [B]]`
void print_full(const CommandWords& line) {
  const std::string& letters = line.word(2);
  const int n = line.count();
  // Three words name one component and four name two; then these words must be integers, or the
  // usage is shown.
  const bool ranged = n == 3 || n == 4;
  if (letters.empty() || !std::isalpha((unsigned char)letters[0]) || (ranged && line.kind(3) != kInteger) ||
      (n == 4 && line.kind(4) != kInteger))
    return print_full_usage();
  if (link.bead_count == 0) return output_text("nothing loaded\n");
  const std::vector<ComponentField> fields = component_fields();
  // All letters are tested before the first row is printed, so a wrong one gives a message and no
  // partial output. Blanks among the letters are allowed.
  for (char letter : letters)
    if (letter != ' ' && std::none_of(fields.begin(), fields.end(), [&](auto& f) { return f.letter == letter; }))
      return report_messagef("!unknown option `%c' (3)", letter);
  const auto [first, last] = named_components(line, 3);
  for (int k = first; k <= last; ++k) {
    std::string text;
    // The table sets the order and each field appears at most once: both `bi` and `bib` print the
    // index and then the number of beads.
    for (const ComponentField& field : fields)
      if (letters.find(field.letter) != letters.npos) text += field.text(k, link.component[k]);
    output_text(text + "\n");
  }
}

void print_spans() {
  for (int k = 0; k < link.component_count; ++k) {
    // A row holds the index, low corner, high corner, size along the axes and radius, 11 numbers
    // in all. The blanks between them come from vector_text.
    const Extent e = component_bbox_centroid_radius(k);
    output_textf("%d %s%s%s%f\n", k, vector_text(e.box.low).c_str(), vector_text(e.box.high).c_str(),
                 vector_text(e.box.high - e.box.low).c_str(), e.radius);
  }
}

// The volume of the box, not of the tube; 0 for a link that lies flat in a plane along two axes.
double volume(const Box& box) {
  const Vector3 size = box.high - box.low;
  return size.x * size.y * size.z;
}

void info_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  // Comes before the measurement is set up, so that the full listing has no part in the recorded
  // data.
  if (word == "-full") return print_full(line);
  // Only the plain summary measures V and R. The other dash words pass an empty name.
  Measurement measurement(word.starts_with('-') ? "" : "VR");
  // Stands before `-last` too, so without a component even the name of the last file isn't shown.
  if (link.component_count == 0) return output_text("nothing loaded\n");
  if (word == "-span") return print_spans();
  if (word == "-last") {
    if (!last_loaded_name.empty()) output_text(last_loaded_name + "\n");
    return;
  }
  if (word.starts_with('-')) return report_messagef("!invalid filename `%s'", word.c_str());
  // A word without a dash is the style, and the next one the prefix of each line.
  output_text(tube_statistics(word, line.word(2)));
  measurement.answered();
  const Extent extent = knot_bbox_centroid_radius();
  // Recorded from a fresh extent, since tube_statistics returns only text.
  data_record_value('V', volume(extent.box));
  data_record_value('R', extent.radius);
}

// coords

/// How much the link bends at a bead, in degrees; 0 is straight.
double bend(int bead) {
  return 180 - bead_angle(bead);
}

void coords_command(const CommandWords& line) {
  // In this mode the whole command goes to the hook, file names and `-list` included.
  if (par.HVA && list_graph) return list_graph(line);
  std::string text;
  // Without a word the list shows neighbours, edge length and bend, and goes to the output. With a
  // file name the same loop yields bare positions under component headings, for the file.
  const bool with_neighbours = line.count() == 0;
  if (line.word(1) == "-list") {
    // Collected into one text over all beads in index order, without component headings.
    for (int i = 0; i < link.bead_count; ++i) text += position_line(link.position[i]);
    return output_text(text);
  }
  for (int k = 0; k < link.component_count; ++k) {
    text += text_printf("Component %d:\n", k);
    for (int i = link.component[k].first; i <= link.component[k].last; ++i) {
      const Vector3& p = link.position[i];
      text += with_neighbours
                  ? text_printf("%3d <-- %3d --> %3d   loc = (%.3f, %.3f, %.3f)  %.3f bend %f\n", link.prev[i], i,
                                link.next[i], p.x, p.y, p.z, vec_length(direction_from(i)), bend(i))
                  : position_line(p);
    }
  }
  if (with_neighbours) return output_text(text);
  // The test for an empty link comes first, so that no file is written for it.
  if (!nothing_to_write(link.bead_count) && write_whole_file(line.word(1), text))
    output_textf("data output to file `%s'\n", line.word(1).c_str());
}

// cominf

constexpr const char* kCominfUsage =
    "Usage:\n  cominf first|last|ends|cofm [[start_component] end_component]\n    outputs information about "
    "components\n\n"
    "  cominf cofm\n    output centres of mass for all components\n"
    "  cominf cofm 6\n    output centre of mass for component 6\n"
    "  cominf cofm 3 5\n    output centres of mass for components 3 to 5\n\n"
    "  and similarly for the other options, all the above output vector locations\n\n"
    "  cominf bends [[start_component] end_component]\n    works the same and ends but outputs bead numbers rather "
    "than "
    "locations\n";

/// A bead at an end, with the direction out of the component there.
std::string end_line(int bead, int neighbour) {
  const Vector3& p = link.position[bead];
  // Points from the neighbour to the end bead, thus away from the component, with length 1.
  const Vector3 out = vec_unit(p - link.position[neighbour]);
  return text_printf("%d %f %f %f %f %f %f\n", bead, p.x, p.y, p.z, out.x, out.y, out.z);
}

// Each report returns complete lines, so the results for several components can simply be joined.
const OptionWord<std::string (*)(int k, const ComponentRecord& c)> kReports[] = {
    {"first", [](int, const ComponentRecord& c) { return position_line(link.position[c.first]); }},
    {"last", [](int, const ComponentRecord& c) { return position_line(link.position[c.last]); }},
    {"ends",
     [](int, const ComponentRecord& c) {
       return position_line(link.position[c.first]) + position_line(link.position[c.last]);
     }},
    {"cofm", [](int k, const ComponentRecord&) { return position_line(component_centroid(k)); }},
    {"bends",
     [](int, const ComponentRecord& c) {
       // The first bead's inner neighbour is the next one, the last bead's the previous one;
       // swapped, the directions would no longer point along the component's own ends.
       return end_line(c.first, link.next[c.first]) + end_line(c.last, link.prev[c.last]);
     }},
};

void cominf_command(const CommandWords& line) {
  if (link.component_count == 0) return output_text("nothing to list\n");
  if (line.count() == 0) return output_text(kCominfUsage);
  const auto [first, last] = named_components(line, 2);
  const std::string& word = line.word(1);
  // The bool acts as 0 or 1 and so drops one leading dash: `-ends` and `ends` are the same. Words
  // must match in full.
  if (const auto* report = find_option(kReports, word.substr(word.starts_with('-')), match_whole)) {
    std::string text;
    for (int k = first; k <= last; ++k) text += (*report)(k, link.component[k]);
    return output_text(text);
  }
  report_messagef("!unknown option `%s'\n", word.c_str());
  output_text(kCominfUsage);
}

/// `ca FILE`: finds bytes that aren't ASCII.
void ca_command(const CommandWords& line) {
  // An empty path means that the search has already complained, so nothing is read.
  const std::string path = find_file_or_complain(line.word(1));
  const std::optional<std::string> content = path.empty() ? std::nullopt : read_whole_file(path);
  if (!content) return;
  int found = 0;
  for (std::size_t i = 0; i < content->size(); ++i) {
    // A plain char may be signed; without the cast the bytes from 128 on could turn negative and
    // pass as ASCII.
    const int byte = (unsigned char)(*content)[i];
    if (byte < 128) continue;
    std::printf("non-ascii character %d found at position %zu\n", byte, i);
    ++found;
  }
  // Brings the lines printed directly out before the total, which takes another route.
  std::fflush(stdout);
  output_textf("%d of %zu found\n", found, content->size());
}

}  // namespace

// Sums over all components, then formats either one row of 16 numbers or five labelled lines. The
// extent and radius are those of the whole link.
std::string tube_statistics(std::string_view style, std::string_view prefix) {
  const Extent e = knot_bbox_centroid_radius();
  const Vector3 &low = e.box.low, &high = e.box.high, &centre = e.centroid;
  // The setting is shown only if there is no component. Otherwise the loop overwrites it, and the
  // last component's number remains.
  int around = par.nsegments;
  long along = 0, polygons = 0;
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    around = sides_of_tube(c);
    const long sections = long(path_points_per_bead(c)) * c.beads();
    along += sections;
    // Uses each component's own number of sides. Two components of 10 beads with 4 sections per
    // bead and 6 and 8 sides give 80 sections and 240 + 320 = 560 polygons, with 8 shown as the
    // short direction.
    polygons += around * sections;
  }
  if (match_abbrev(style, "short"))
    return text_printf("%d %d %d %ld %ld %.4g %.4g %.4g %.4g %.4g %.4g %.4g %.4g %.4g %.4g %.4g\n",
                       link.component_count, link.bead_count, around, along, polygons, low.x, high.x, low.y, high.y,
                       low.z, high.z, centre.x, centre.y, centre.z, e.radius, volume(e.box));
  // The blank belongs to the start of every line, so an empty prefix still indents by one.
  const std::string start = std::string(prefix) + " ";
  return start + text_printf("%s, %d beads\n", count_noun(link.component_count, "component").c_str(), link.bead_count) +
         start +
         text_printf("Number of sections: short direction (nseg) = %d,  long direction (ncur * nbeads) = %ld\n", around,
                     along) +
         start + text_printf("Total number of polygons (nseg * ncur * nbeads) = %ld.\n", polygons) + start +
         text_printf("Link extent: x (%.4g, %.4g), y (%.4g, %.4g), z (%.4g, %.4g).\n", low.x, high.x, low.y, high.y,
                     low.z, high.z) +
         start +
         text_printf("Centre of mass = (%.4g, %.4g, %.4g), R = %.4g, V = %.4g\n", centre.x, centre.y, centre.z,
                     e.radius, volume(e.box));
}

void register_info_commands() {
  register_command("info,information", info_command, kHarmless);
  register_command("coords", coords_command, only_numbers);
  register_command("cominf", cominf_command, kHarmless);
  register_command("ca", ca_command, kHarmless);
}

}  // namespace vortikal
