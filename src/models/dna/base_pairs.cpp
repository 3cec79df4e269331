/*
 * Gives the beads of the link a frame and perhaps a letter, and draws a slab or a base shape at
 * each visible one. The options of one command set frames and letters, and sections of knot files
 * save and restore them. The list of triads may be shorter than the link: readers stop at its end,
 * and commands that fill the whole link resize it first. Commands check their input before they
 * call belongings_change, and change triads only after that. Texts that show the letters are
 * renewed whenever the letters differ from those last shown.
 */
#include "models/dna/base_pairs.h"

#include <algorithm>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include <GL/gl.h>

#include "bridge/sound/speech.h"
#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "command/trust.h"
#include "core/belongings.h"
#include "core/geometry.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "knotio/objects/sections.h"
#include "models/dna/base_shapes.h"
#include "panel/text/txt_objects.h"
#include "platform/gl_objects.h"
#include "platform/process.h"
#include "render/appearance/colour.h"
#include "render/appearance/materials.h"
#include "render/camera/rotate.h"
#include "render/draw/draw_knot.h"
#include "render/specials/special_items.h"

namespace vortikal {

namespace {

// The place of a letter in this string is its number in BasePairTriad::base, and also the label of
// the shape that stands for it.
constexpr std::string_view kLetters = "ATGC";
/// Voices of `say`, and what comes near them in the other speech programs.
constexpr struct {
  const char *name, *variant;
} kVoices[] = {
    {"Pipe Organ", "en+m7"}, {"Good News", "en+f3"}, {"Bad News", "en+croak"}, {"Cellos", "en+m3"}, {"Bells", "en+f5"}};
constexpr double kStartScale = 5.0 / 17;

struct BasePairTriad {
  Frame frame;
  int base = -1;  ///< of kLetters; -1: none
};
std::vector<BasePairTriad> triads;  ///< of the first beads of the link, or of all

struct {
  Vector3 dimensions{0.9, 0.4, 0.1};  ///< a quarter of the slab's sides, before scaling
  double scale = kStartScale;
  bool fancy = false;  ///< shapes in place of slabs
  int voice = 0;
} settings;
WindowDisplayList slab_list, axes_list;

// Beads skipped by growing get the default frame and no letter. The reference is good only until
// the list grows again.
BasePairTriad& triad_of(int bead) {
  if (bead >= std::ssize(triads)) triads.resize(bead + 1);
  return triads[bead];
}

/// Empty when its beads have none.
std::string letters_of(int component) {
  // Beads without a letter are left out, so a place in the result is not a bead number: A, none, G
  // gives "AG".
  const ComponentRecord& c = link.component[component];
  std::string letters;
  for (int b = c.first; b <= std::min(c.last, int(triads.size()) - 1); ++b)
    if (triads[b].base >= 0) letters += kLetters[triads[b].base];
  return letters;
}

bool has_letters() {
  return std::ranges::any_of(triads, [](const BasePairTriad& triad) { return triad.base >= 0; });
}

// Drawing.

void draw_slab() {
  // With the first dimension at 0.9 the slab reaches from -1.8 to 1.8 there, which is 3.6 before
  // scaling. The sizes go into the display list, so a change of them must invalidate it.
  const Vector3 half = 2 * settings.dimensions;
  // Saves the material, since gl_matte would otherwise take the highlights from what is drawn
  // later.
  glPushAttrib(GL_LIGHTING_BIT);
  gl_matte();
  glBegin(GL_QUADS);
  for (const int axis : {2, 0, 1})
    for (const int side : {1, -1}) {
      Vector3 normal;
      normal[axis] = side;
      glNormal3d(normal.x, normal.y, normal.z);
      for (const auto& [p, q] : {std::pair(-1, -1), {1, -1}, {1, 1}, {-1, 1}}) {
        Vector3 corner;
        corner[axis] = side * half[axis];
        // The factor `side` mirrors the far face, so that both faces of a pair run
        // counterclockwise as seen from outside.
        corner[(axis + 1) % 3] = side * p * half[(axis + 1) % 3];
        corner[(axis + 2) % 3] = q * half[(axis + 2) % 3];
        glVertex3d(corner.x, corner.y, corner.z);
      }
    }
  glEnd();
  glPopAttrib();
}
// Each axis uses its own coordinates as red, green and blue. Without lighting and texture these
// colours appear unchanged.
void draw_axes() {
  glPushAttrib(GL_ENABLE_BIT);
  glDisable(GL_LIGHTING);
  glDisable(GL_TEXTURE_2D);
  glBegin(GL_LINES);
  for (const Vector3& axis : {kAxisX, kAxisY, kAxisZ}) {
    const Colour seen = colour_for_both_eyes({axis.x, axis.y, axis.z});
    glColor3d(seen.red, seen.green, seen.blue);
    glVertex3d(0, 0, 0);
    glVertex3d(axis.x, axis.y, axis.z);
  }
  glEnd();
  glPopAttrib();
}

void bptriad_draw() {
  if (!program.graphics || triads.empty()) return;
  static bool greys = false;  // as the lists have them
  // Colours are stored inside the display lists, so a switch of anaglyph_greys makes both the axes
  // and the base shapes stale. The exchange remembers the new state and compares the old one in a
  // single step.
  if (std::exchange(greys, anaglyph_greys) != anaglyph_greys) axes_list.invalidate(), atoms_changed();
  glPushAttrib(GL_ENABLE_BIT | GL_LIGHTING_BIT | GL_CURRENT_BIT);
  glDisable(GL_TEXTURE_2D);
  anaglyph_greys ? use_material(kBoxMaterial, colour_for_both_eyes(material_colour(kBoxMaterial)))
                 : use_material(kBoxMaterial);
  // The component number k only moves forward along with b, which works because components hold
  // consecutive beads in rising order. The end is the smaller of both counts, since either list
  // may be the shorter one.
  for (int b = 0, k = 0, end = std::min(link.bead_count, int(triads.size())); b < end; ++b) {
    while (b > link.component[k].last) ++k;
    if (link.component[k].hidden()) continue;
    const auto& [u, v, w] = triads[b].frame;
    const Vector3& p = link.position[b];
    glPushMatrix();
    glTranslated(p.x, p.y, p.z);
    gl_mult_frame(u, v, w);
    // Drawn before glScaled, so the axes keep their length whatever the scale of the slabs.
    if (!settings.fancy) axes_list.draw(draw_axes);
    glScaled(settings.scale, settings.scale, settings.scale);
    // A bead without a letter borrows shape 0. Where the wanted shape has no atoms,
    // draw_base_shape returns false and the slab takes its place, even in fancy mode.
    if (!settings.fancy || !draw_base_shape(std::max(triads[b].base, 0))) slab_list.draw(draw_slab);
    glPopMatrix();
  }
  glPopAttrib();
}

/// False after a message.
bool has_beads() {
  if (link.bead_count == 0) report_message("!nothing loaded");
  return link.bead_count > 0;
}

// Frames.

void bptriad_world(const CommandWords& line) {
  Frame frame;
  if (line.count() == 4) {
    frame.w = vec_unit(line.vector(2));
    if (vec_is_zero(frame.w)) return report_message("!a direction can't be null");
    vec_unit_perp(frame.u, frame.v, frame.w);
  }
  if (!has_beads()) return;
  belongings_change();
  triads.resize(link.bead_count);
  for (BasePairTriad& triad : triads) triad.frame = frame;
}

/// The next frame along a chain: w follows the tangent, and the others turn as little as they can. Where two beads
/// coincide the frame stays as it is.
Frame carried_on(const Frame& before, const Vector3& tangent) {
  // The test for exactly zero works because the tangent is either a unit vector or null.
  if (vec_length2(tangent) == 0) return before;
  Frame frame;
  // For u, v, w along x, y, z and a tangent along x, v x tangent gives u = -z; then v stays y and
  // w becomes x, the tangent.
  frame.u = vec_unit(vec_cross(before.v, tangent));
  // The cross product is null when the tangent lies along v. The old u is then perpendicular to
  // the tangent and can be kept, while v and w are rebuilt from it.
  if (vec_length2(frame.u) < 0.5) frame.u = before.u;  // the chain turns by a right angle, about u
  frame.v = vec_cross(tangent, frame.u);
  frame.w = vec_cross(frame.u, frame.v);
  return frame;
}
// Serves both `standard` and `twist`. Each frame is derived from the one before, so the extra
// angle adds up: with 36 degrees on a straight chain, the tenth bead after the first has made a
// full turn.
void bptriad_standard(const CommandWords& line) {
  const double degrees = line.real(2);
  if (!has_beads()) return;
  belongings_change();
  triads.resize(link.bead_count);
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    // The last bead takes the direction of the segment that leads to it, not of the one that
    // link.next would give.
    const auto tangent = [&c](int bead) {
      const int from = bead == c.last && bead > c.first ? bead - 1 : bead;
      return vec_unit(link.position[link.next[from]] - link.position[from]);
    };
    // If the first two beads coincide, w keeps its default. Otherwise only w has been replaced,
    // and the frame must be made orthonormal before it is carried along.
    Frame frame;
    if (const Vector3 w = tangent(c.first); vec_length2(w) > 0) frame.w = w;
    frame_orthonormalize(frame);
    triads[c.first].frame = frame;
    for (int b = c.first + 1; b <= c.last; ++b) {
      frame = carried_on(frame, tangent(b));
      if (degrees != 0) frame_rotate_w(frame, degrees * kDegree);
      triads[b].frame = frame;
    }
  }
}

/// With u along a, and v in the plane of both.
Frame frame_from(const Vector3& a, const Vector3& b) {
  // The vector b need not be perpendicular to a: a = (2, 0, 0) and b = (1, 1, 0) give u = x, w = z
  // and v = y. Parallel or null vectors give no usable frame, so callers must test for that before
  // or after.
  const Vector3 u = vec_unit(a), w = vec_unit(vec_cross(u, b));
  return {u, vec_cross(w, u), w};
}
void bptriad_set(const CommandWords& line) {
  const int index = line.integer(2);
  // The limit is the number of triads, not of beads, so a bead has no frame to show or set until
  // some command or file has made one.
  if (index < 0 || index >= std::ssize(triads)) return report_messagef("!absurd value of %d for index", index);
  Frame& f = triads[index].frame;
  if (line.count() == 2) {
    vec_print_labelled("u = (", f.u);
    vec_print_labelled("), v = (", f.v);
    vec_print_labelled("), w = (", f.w);
    return output_text(")\n");
  }
  if (line.count() != 8) return report_message("!usage: bptriad set INDEX x1 y1 z1 x2 y2 z2");
  const Vector3 a = line.vector(3), b = line.vector(6);
  // Tested before belongings_change, as frame_from can't make a frame of such vectors.
  if (vec_parallel(a, b)) return report_message("!vectors are either (anti-)parallel or one is null!");
  belongings_change();
  f = frame_from(a, b);
}

// Letters.

/// What `dna txt` shows. Nothing before it is typed, and once its texts have been deleted.
std::optional<std::string> shown_letters;
constexpr std::string_view kTextGroup = "779";  // of bp-txt.vxc
constexpr std::size_t kMostShown = 155;         // in a line
// The semicolon after each component, even one without letters, keeps "AT" and "GC" apart from
// "ATG" and "C": "AT;GC;" is not "ATG;C;".
std::string letters_of_link() {
  std::string letters;
  for (int k = 0; k < link.component_count; ++k) letters += letters_of(k) + ";";
  return letters;
}

void show_letters() {
  // Remembered before anything is drawn and also when no letters are left, so that
  // shown_letters_follow has something to compare with and can bring the texts back once there are
  // letters again.
  shown_letters = letters_of_link();
  if (!has_letters()) return txt_delete_group(kTextGroup);
  read_own_script("bp-txt.vxc");
  for (int k = 0; k < link.component_count; ++k)
    if (const std::string letters = letters_of(k); !letters.empty() && letters.size() <= kMostShown)
      execute_commandf("txt 10 a \"%d: %s\"", k, letters.c_str());
  execute_command("txt pop");
}
void bptriad_txt() {
  if (!has_letters()) return report_message("!no component has letters");
  show_letters();
  for (int k = 0; k < link.component_count; ++k)
    if (letters_of(k).size() > kMostShown) report_messagef("component %d has too many letters to show", k);
}

/// The texts tell the letters of the present link, also of one that `undo` brings back. Those that the user has deleted
/// or switched off since stay so.
void shown_letters_follow() {
  // Returns at once when the texts were never asked for or the letters are the same, so it can be
  // called after any change of the link.
  if (!shown_letters || letters_of_link() == *shown_letters) return;
  // A string of semicolons alone means that no texts were due. Their absence then doesn't count as
  // a deletion by the user.
  const bool had_texts = shown_letters->find_first_of(kLetters) != std::string::npos;
  const auto text = std::ranges::find(txt_objects, kTextGroup, &TxtObject::group);
  if (had_texts && text == txt_objects.end()) return shown_letters.reset();
  // The first text of the group speaks for all. Without earlier texts the iterator may be the end,
  // and it is not read.
  const unsigned off = had_texts ? text->flags & kTxtOff : 0;
  const Kept<bool> shown(txt_defaults.shown);
  run_with_own_rights(show_letters);
  for (TxtObject& object : txt_objects)
    if (object.group == kTextGroup) object.flags |= off;
}

/// Letters from a word that runs on through the whole link, or at random with random frames.
void bptriad_assign_bases(const std::string* word) {
  // A null pointer asks for random letters and frames; with a word the frames are left alone. The
  // word is checked to its end before any triad changes.
  std::vector<int> bases;
  if (word) {
    if (word->empty()) return report_message("!specify a word");
    for (const char c : *word) {
      const std::size_t base = std::string_view("ATGCatgc0123").find(c);
      if (base == std::string_view::npos) return report_messagef("!`%c' is none of A, T, G and C", c);
      // The three groups of four share their order, so the remainder is the base: 'g' at place 6
      // and '2' at place 10 both give 2, which is G.
      bases.push_back(int(base % 4));
    }
  }
  if (!has_beads()) return;
  belongings_change();
  triads.resize(link.bead_count);
  // Not reset between components: "ATG" over two components of 4 beads gives ATGA and TGAT.
  std::size_t place = 0;
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    for (int b = c.first; b <= c.last; ++b) {
      BasePairTriad& triad = triads[b];
      triad.base = word ? bases[place++ % bases.size()] : random_int_range(0, 4);
      if (!word) triad.frame = frame_random();
    }
    if (c.beads() <= 199) output_textf("#%d: %s\n", k, letters_of(k).c_str());
  }
  shown_letters_follow();
}

void bptriad_sing(const CommandWords& line) {
  const int k = line.integer(2);
  // An invalid number gives an empty string and so ends in the same message as a component without
  // letters.
  const std::string letters = valid_component(k) ? letters_of(k) : "";
  if (letters.empty()) return report_messagef("!component %d has no letters", k);
  std::vector<std::string> arguments{speech_program(), "-v",
                                     line.count() > 2 ? line.word(3) : kVoices[settings.voice].name};
  // `say` speaks all its words, the other programs just the first one.
  const bool many_words = arguments[0] == "say";
  for (const auto& [name, variant] : kVoices)
    if (!many_words && arguments[2] == name) arguments[2] = variant;
  // At most 108 letters are spoken. `say` gets each as an argument of its own. For the others the
  // first letter becomes the fourth argument, and later ones are appended to it, as in "A T G".
  for (const char letter : letters.substr(0, 108))
    if (many_words || arguments.size() == 3)
      arguments.push_back(std::string(1, letter));
    else
      arguments.back() += std::string(" ") + letter;
  std::string shown;
  for (const std::string& argument : arguments) shown += (shown.empty() ? "" : " ") + argument;
  output_textf("\n\n>>>%s<<<\n\n", shown.c_str());
  start_program(arguments);
}

// The command.

void set_dimensions(const CommandWords& line) {
  Vector3& d = settings.dimensions;
  if (line.count() == 4) {
    d = line.vector(2);
    slab_list.invalidate();
  }
  output_textf("dimensions are (%f, %f, %f)\n", d.x, d.y, d.z);
}
void set_scale(const CommandWords& line) {
  // The scale is applied at drawing time, outside the display list, so unlike the dimensions it
  // needs no invalidation.
  if (line.count() > 1) settings.scale = line.real(2);
  output_textf("scale is %f\n", settings.scale);
}
void set_voice(const CommandWords& line) {
  // Numbers beyond the table are clamped: 9 selects the last voice, number 4.
  settings.voice = std::clamp(line.integer(2), 0, int(std::size(kVoices)) - 1);
  output_textf("voice set to %s\n", kVoices[settings.voice].name);
}
void bptriad_draw_mode(const CommandWords& line) {
  // Any word that matches neither `toggle` nor `fancy` brings back the slabs.
  settings.fancy = match_abbrev(line.word(2), "toggle") ? !settings.fancy : match_abbrev(line.word(2), "fancy");
}

const OptionWord<> kOptions[] = {{"dimensions", set_dimensions},
                                 {"atom", bptriad_atom_command},
                                 {"base", bptriad_base_command},
                                 {"randomize", [](const CommandWords&) { bptriad_assign_bases(nullptr); }},
                                 {"world", bptriad_world},
                                 {"set", bptriad_set},
                                 {"scale", set_scale},
                                 {"standard", bptriad_standard},
                                 {"twist", bptriad_standard},
                                 {"txt", [](const CommandWords&) { bptriad_txt(); }},
                                 {"sing", bptriad_sing},
                                 {"voice", set_voice},
                                 {"draw", bptriad_draw_mode},
                                 {"sequence", [](const CommandWords& words) { bptriad_assign_bases(&words.word(2)); }}};

void bptriad_command(const CommandWords& line) {
  if (!run_option(kOptions, line)) report_messagef("!unknown option `%s'", line.word(1).c_str());
}

// Sections of knot files, one for each component. Triads are saved as u and v.

constexpr std::uint32_t kSavedTriad = 24;

// Writes the tag, the length in bytes and then six floats of four bytes for each bead: 10 beads
// take 240 bytes. A component that reaches beyond the triads gets no section at all.
void tria_section_write(ByteWriter& out, int k) {
  const ComponentRecord& c = link.component[k];
  if (c.last >= std::ssize(triads)) return;
  out.text("TRIA");
  out.write_unsigned_be(kSavedTriad * std::uint32_t(c.beads()));
  for (int b = c.first; b <= c.last; ++b)
    for (const Vector3& v : {triads[b].frame.u, triads[b].frame.v})
      for (int axis = 0; axis < 3; ++axis) out.write_float_be(float(v[axis]));
}
bool tria_section_read(ByteReader& in) {
  const ComponentRecord* c = component_being_read();
  if (!c) return false;
  // Fewer triads than beads are accepted and the other beads stay as they are; bytes that don't
  // fill a whole triad are ignored.
  const std::size_t count = in.left() / kSavedTriad;
  if (count > std::size_t(c->beads())) {
    report_messagef("!too many triads (%d)", c->first + int(count));
    return false;
  }
  for (int b = c->first; b < c->first + int(count); ++b) {
    Vector3 u, v;
    for (Vector3* vector : {&u, &v})
      for (int axis = 0; axis < 3; ++axis) (*vector)[axis] = in.read_float_be();
    // Rebuilds w and removes the rounding of the saved floats. Null or parallel vectors fail the
    // test and are replaced by the default frame.
    const Frame f = frame_from(u, v);
    triad_of(b).frame = frame_is_orthonormal(f) ? f : Frame{};
  }
  return true;
}

/// In files, for a bead without a letter. Those that refining puts between others have none.
constexpr char kNoLetter = 'N';

void atgc_section_write(ByteWriter& out, int k) {
  if (letters_of(k).empty()) return;
  // One character for each bead, so that places in the file match beads: A, none, G is written as
  // "ANG", where letters_of would give "AG".
  std::string letters(std::size_t(link.component[k].beads()), kNoLetter);
  for (int b = link.component[k].first, i = 0; i < std::ssize(letters) && b < std::ssize(triads); ++b, ++i)
    if (triads[b].base >= 0) letters[i] = kLetters[triads[b].base];
  write_section(out, "ATGC", letters);
}
bool atgc_section_read(ByteReader& in) {
  const ComponentRecord* c = component_being_read();
  if (!c) return false;
  // Letters in the last component mean that every section the link can use has been read.
  if (!letters_of(link.component_count - 1).empty()) {
    report_messagef("!too many ATGC sections (%d)", link.component_count + 1);
    return false;
  }
  const std::string text(in.take(in.left()));
  // The whole text is checked before the first letter is stored, so a rejected section changes no
  // bead.
  if (text.find_first_not_of(std::string(kLetters) + kNoLetter) != text.npos) {
    report_message("!read failed");
    return false;
  }
  for (int i = 0; i < std::min(c->beads(), int(text.size())); ++i)
    if (text[i] != kNoLetter) triad_of(c->first + i).base = int(kLetters.find(text[i]));
  return true;
}

// The triads, the dimensions, the voice and the choice between slabs and shapes survive a reset.
void bptriad_reset() {
  reset_atom_solid();
  settings.scale = kStartScale;
  shown_letters.reset();
}

/// A bead that is put between others looks like one of them, but no base is made up. The copy of a whole component has
/// its bases, too.
void bases_follow(int old_bead_count, const NewBeadNumber& number) {
  // The triads must move to their new numbers first, as the loops below use new bead numbers.
  bead_values<triads>().follow(old_bead_count, number);
  // A bead is a copy if the old bead it comes from lives on under another number.
  const auto is_copy = [&number](int b) { return number.self_or_heir(number.origins[b]) != b; };
  for (int k = 0; k < link.component_count && !triads.empty(); ++k) {
    const ComponentRecord& c = link.component[k];
    // Whole means that all beads are copies and their origins run on without a gap. New beads 10
    // to 12 with origins 0 to 2, which live on elsewhere, keep their letters; a single bead put
    // between 4 and 5 loses its letter.
    bool whole = true;
    for (int b = c.first; b <= c.last; ++b)
      whole = whole && is_copy(b) && number.origins[b] == number.origins[c.first] + b - c.first;
    for (int b = c.first; b <= std::min(c.last, int(triads.size()) - 1); ++b)
      if (!whole && is_copy(b)) triads[b].base = -1;
  }
  shown_letters_follow();  // a component that was only reversed or shifted is no new link
}

void bases_turn(const Frame& turn, int first, int last) {
  for (int b = first; b <= std::min(last, int(triads.size()) - 1); ++b) {
    Frame& f = triads[b].frame;
    // v is not turned but computed afterwards, so both u and w must be finished first.
    for (Vector3* axis : {&f.u, &f.w}) *axis = frame_to_local(*axis, turn.u, turn.v, turn.w);
    f.v = vec_cross(f.w, f.u);  // right-handed, also in a mirror
  }
}

}  // namespace

void register_base_pairs() {
  register_command("dna,bptriad", bptriad_command);
  register_draw_layer(kTriadLayer, bptriad_draw);
  register_knot_section({.tag = "TRIA", .read = tria_section_read, .write_component = tria_section_write});
  register_knot_section({.tag = "ATGC", .read = atgc_section_read, .write_component = atgc_section_write});
  // The usual handling of bead values, with only the renumbering replaced. bases_follow asks
  // bead_values for the usual one itself and then corrects the letters.
  Belonging bases = bead_values<triads>();
  bases.follow = bases_follow;
  register_belonging(bases);
  beads_turned_hooks.add(0, bases_turn);
  add_reset_hook(ResetStep::Models, bptriad_reset);
  knot_changed_hooks.add(KnotChangedStep::Motion, shown_letters_follow);
}

}  // namespace vortikal
