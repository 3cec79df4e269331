/*
 * Builds scenery objects from model files, copies of the current link, texts and component groups,
 * and writes the models of the scene back to one file. A request first becomes PlaceWords, then a
 * Place, and only then is its model looked up, so a bad place costs no reading. Objects share
 * their models through pointers: `last_file` lets a repeated load reuse the model read last, and
 * `resident` keeps one alive by itself. Commands report their own failures and add nothing in that
 * case.
 */
#include "scenery/objects/loading.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <optional>
#include <system_error>

#include <unistd.h>

#include "command/options.h"
#include "core/files.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"
#include "dynamics/relax/integrators.h"
#include "export/models/obj.h"
#include "render/appearance/component_colours.h"
#include "render/view/stereo.h"
#include "scenery/objects/groups.h"
#include "scenery/objects/scenery.h"

namespace vortikal {

namespace {

EobjPointer resident;  ///< "|" as a name

// On an error this yields the earliest possible time instead of throwing, so a file that has
// vanished doesn't match the time noted when it was read.
std::filesystem::file_time_type write_time(const std::string& path) {
  std::error_code error;
  return std::filesystem::last_write_time(path, error);
}

/// What was read last, while an object still shows it.
struct LoadedFile {
  std::string name, path;
  std::filesystem::file_time_type written;
  unsigned flags = 0;
  double vertex_scale = 1;
  bool old_fancy_normals = false;
  // Weak, so that this record doesn't keep a model alive. Once its last owner is gone, lock()
  // gives null and the file is read again.
  std::weak_ptr<EobjObject> object;

  // The flags and both settings are compared because a model read under other values would differ.
  // The disk is asked last, only when all the rest agrees.
  bool fits(const std::string& wanted) const {
    return name == wanted && flags == scenery.eobj_flags && vertex_scale == eobj_settings.vertex_scale &&
           old_fancy_normals == eobj_settings.old_fancy_normals && written == write_time(path);
  }
};
LoadedFile last_file;

/// What was typed behind the name.
struct PlaceWords {
  int count = 2;  ///< of arguments, with the option and the name
  std::string word;
  double v[4] = {};

  PlaceWords() = default;
  explicit PlaceWords(const CommandWords& line) : count(line.count()), word(line.word(3)) {
    // With five or more arguments a third word other than `mbead` is read as a coordinate, even
    // when it doesn't look like a number.
    const bool begins_with_word = !line.numeric(3) && (count < 5 || match_abbrev(word, "mbead"));
    // A leading word leaves v[0] at 0, so the positions don't shift: in `scenery object NAME bead
    // 12` the 12 is word 4 and lands in v[1].
    for (int i = begins_with_word; i < 4; ++i) v[i] = line.real(3 + i);
  }
};

// With `flags` 0 the object stands free at `location`; `index` and `fraction` matter only for
// attachments.
struct Place {
  Vector3 location;
  Vector4 position_4d;
  unsigned flags = 0;
  int index = 0;
  double fraction = 0;
};

struct IndexMessages {
  const char *component, *bead;
};

// Turns a word and a number into an attachment. The location stays unset here, since it depends on
// what the object is attached to.
std::optional<Place> attached_place(const PlaceWords& words, const IndexMessages& messages) {
  Place place;
  place.flags = scenery_attach_kind(words.word);
  double t = words.v[1];
  if (place.flags == kSceneryArcLength) {
    // The share counts beads: 0.25 of 200 beads is bead 50. A share of 1 would give 200, one past
    // the last bead, so it becomes the end of the last component, which is its first bead if it is
    // closed.
    if (t == 1 && link.component_count > 0) {
      const ComponentRecord& end = link.component[link.component_count - 1];
      t = end.closed ? end.first : end.last;
    } else {
      t *= link.bead_count;
    }
    place.flags = kSceneryBead;
  }
  // The whole part is the number and the rest the way to the next one: 12.25 gives 12 and 0.25.
  // Rounding down turns -0.5 into -1, which the range check refuses.
  place.index = round_to_int(std::floor(t));
  place.fraction = t - std::floor(t);
  const bool on_component = place.flags & (kSceneryFirstBead | kSceneryLastBead | kSceneryCentroid);
  // The limit is the capacity, not the present count, so an object may be attached to a bead or
  // component that the link doesn't have at the moment.
  const int most = on_component ? link.component_capacity : link.bead_capacity;
  if ((on_component || place.flags == kSceneryBead) && (place.index < 0 || place.index > most)) {
    const char* const message = on_component ? messages.component : messages.bead;
    report_message(string_replace_all(message, "%d", std::to_string(place.index)));
    return std::nullopt;
  }
  return place;
}

/// Nothing after a message, or when there is no such point of the knot.
std::optional<Place> find_place(const PlaceWords& words, const IndexMessages& messages) {
  const double* const v = words.v;
  Place place;
  // The number of arguments alone selects the form; it includes the option and the name, so X Y Z
  // makes 5.
  switch (words.count) {
    case 2:
      return place;
    case 4:
      return attached_place(words, messages);
    case 5:
      if (match_abbrev(words.word, "mbead")) {
        Vector3 a, b;
        if (!knot_point_at(a, v[1]) || !knot_point_at(b, v[2])) {
          report_messagef("!no points %g and %g on this link", v[1], v[2]);
          return {};
        }
        // The midpoint is taken once and no attachment is set, so the object stays there when the
        // knot moves.
        const Vector3 m = place.location = vec_midpoint(a, b);
        output_textf("scenery located at (%f, %f, %f) midpoint of beads %.1f and %.1f\n", m.x, m.y, m.z, v[1], v[2]);
        return place;
      }
      place.location = {v[0], v[1], v[2]};
      if (scenery.movable) place.flags = kSceneryFollows;
      return place;
    case 6:
      place.position_4d = {v[0], v[1], v[2], v[3]};
      place.location = project_4d_point(place.position_4d);
      place.flags = kScenery4d;
      return place;
    default:
      report_message("!bad use of this command");
      return {};
  }
}

// The caller still has to fill in the model or the group of the object returned.
SceneryObject& add_object(SceneryObject::Kind kind, const Place& place) {
  SceneryObject& object = scenery_new(kind, place.flags | scenery.orientation);
  object.location = place.location;
  object.position_4d = place.position_4d;
  object.attach_to(place.index, place.fraction);
  return object;
}

/// The tube of a knot as a model; null after a message.
EobjPointer scenery_tube_to_eobj(unsigned flags) {
  if (link.component_count != 1) {
    report_message("!only works for 1 components knots");
    return nullptr;
  }
  std::string text;
  // The tube takes the way through text: it is exported as a model file would be written and read
  // back by the ordinary reader.
  return exportOBJ(text, true) ? eobj_read(text, flags, scenery.alpha) : nullptr;
}

const OptionWord<EobjCopy> kLinkCopies[] = {
    {".comp", EobjCopy::Surfaces}, {".link", EobjCopy::Bands}, {".filament", EobjCopy::Filaments}};

EobjPointer copy_link(std::string_view what) {
  const WithoutGlasses colours;
  EobjPointer object;
  // A name outside the table can only be `.tube` here, because names_link_copy has let it through.
  // A null object leads to the second message, and load then adds nothing.
  if (const EobjCopy* const how = find_option(kLinkCopies, what)) {
    object = eobj_from_components(*how, scenery.eobj_flags);
  } else if ((object = scenery_tube_to_eobj(kEobjSorted | kEobjCulled))) {
    if (scenery.alpha != 1) eobj_set_alpha(*object, scenery.alpha);
    eobj_set_colour_in_range(*object, tube_colour(0), 0, 9999);
  }
  output_text(object ? "Current link installed as scenery object\n" : "Something terrible happened, can't do it!\n");
  return object;
}
bool names_link_copy(std::string_view name) {
  return find_option(kLinkCopies, name) || match_abbrev(name, ".tube");
}

/// Obstacles count where they were read, not where they are drawn.
bool scenery_point_inside(const Vector3& point) {
  return std::ranges::any_of(scenery_objects, [&](const SceneryObject& object) {
    // The kind is tested first, since an object that shows a group has no model to look into.
    return object.kind == SceneryObject::Eobj && eobj_point_in_box(*object.eobj, point);
  });
}

EobjPointer read_model(const std::string& name) {
  if (last_file.fits(name))
    if (EobjPointer object = last_file.object.lock()) {
      if (par.Debug) output_text("data instance of previous scenery object\n");
      return object;
    }
  // Cleared before the attempt, so a failed load leaves no stale record behind.
  last_file = {};
  const std::string path = find_file_or_complain(add_extension(".eobj", name));
  if (path.empty()) return nullptr;
  if (par.verbose >= 2) output_textf("loading `%s'\n", path.c_str());
  // Taken before reading: if the file is rewritten meanwhile, the noted time is too old and the
  // next load reads it again.
  const auto written = write_time(path);
  const std::optional<std::string> text = read_whole_file(path);
  if (!text) {
    report_messagef("!couldn't load `%s'", name.c_str());
    return nullptr;
  }
  EobjPointer object = eobj_read(*text, scenery.eobj_flags, scenery.alpha);
  if (!object) return nullptr;
  last_file = {name,  path, written, scenery.eobj_flags, eobj_settings.vertex_scale, eobj_settings.old_fancy_normals,
               object};
  if (scenery.alpha != 1) eobj_set_alpha(*object, scenery.alpha);
  if (par.verbose >= 4)
    output_textf("EOBJ `%s' %ssuccessfully read\n", object->name.c_str(),
                 object->flags & kEobjObstacle ? "(ACTIVE) " : "");
  return object;
}

EobjPointer find_model(const std::string& name, int count) {
  // Link copies need a name that stands alone. With a place behind it, `.tube` is looked up as a
  // file like any other name.
  if (count == 2 && names_link_copy(name)) return copy_link(name);
  if (!name.starts_with("|")) return read_model(name);
  if (!resident) report_message("!no resident EOBJ loaded");
  return resident;
}

// Beads, texts and components are numbered separately, so kind and number must both agree. The
// fraction is ignored: 12.25 and 12.75 on the same strand count as the same place.
bool scenery_attach_exists(unsigned kind, int index) {
  return std::ranges::any_of(scenery_objects, [&](const SceneryObject& object) {
    const int at = object.is(kSceneryBead)   ? object.point.bead()
                   : object.is(kSceneryText) ? object.text
                                             : object.component.number();
    return (object.flags & kSceneryAttachments) == kind && at == index;
  });
}

bool load(const std::string& name, PlaceWords words) {
  if (words.count < 2) return report_failure("!Needs a filename");
  // This pseudo name only sets the flags for later reads. It succeeds without adding an object,
  // which scenery_load_in_viewport has to allow for.
  if (name == ".flags") {
    if (words.count >= 3) scenery.eobj_flags = unsigned(round_to_int(std::trunc(words.v[0])));
    output_textf("eobj flags set to %d\n", int(scenery.eobj_flags));
    return true;
  }
  const int typed = words.count;
  const bool becomes_resident = typed == 3 && match_abbrev(words.word, "resident");
  if (becomes_resident) output_text("making scenery resident\n");
  // A single word after the name carries no place, so the object goes to the origin. `typed` keeps
  // the real count for find_model.
  if (typed == 3) words.count = 2;
  std::optional<Place> place =
      find_place(words, {"!ridiculous value of %d for component number", "!absurd value of %d for bead number"});
  if (!place) return false;
  const unsigned attachment = place->flags & kSceneryAttachments;
  // Checked before the model is fetched, so an occupied place causes no file to be read.
  if (scenery.avoidance && attachment && scenery_attach_exists(attachment, place->index)) {
    output_textf("something already attached %s %f, ignoring\n", words.word.c_str(), words.v[1]);
    return false;
  }
  const EobjPointer model = find_model(name, typed);
  if (!model) return false;
  if (model->flags & kEobjObstacle) point_in_obstacle = scenery_point_inside;
  // The resident model gets an object too, only far away. The extra pointer keeps the model after
  // that object has been deleted.
  if (becomes_resident) {
    place->location = {108, 16008, 1022};  // out of sight
    resident = model;
  }
  add_object(SceneryObject::Eobj, *place).eobj = model;
  return true;
}

void add_from_text(std::string_view text, unsigned flags) {
  const EobjPointer model = eobj_read(text, flags, scenery.alpha);
  if (model) scenery_new(SceneryObject::Eobj, 0).eobj = model;
}

}  // namespace

bool scenery_load_object(const CommandWords& line) {
  return load(line.word(2), PlaceWords(line));
}

void scenery_load_in_viewport(const CommandWords& line) {
  // Needed here as well, because the count forced to 5 below would pass the same test in load.
  if (line.count() < 2) return report_message("!Needs a filename");
  PlaceWords words(line);
  // Five arguments select the X Y Z form, with Z fixed at 0.
  words.count = 5;
  words.v[2] = 0;
  const std::size_t before = scenery_objects.size();
  // The size is compared because `.flags` succeeds without adding anything; the flag would then
  // hit an older object, or back() would be called on an empty list.
  if (load(line.word(2), words) && scenery_objects.size() > before) scenery_objects.back().flags |= kSceneryViewport;
}

bool scenery_load_object_at(const std::string& name, const Vector3& at) {
  PlaceWords words;
  words.count = 5;
  words.v[0] = at.x, words.v[1] = at.y, words.v[2] = at.z;
  return load(name, words);
}

void scenery_add_group_object(const CommandWords& line, bool relative) {
  if (line.count() < 2) return report_message("!needs an index");
  const std::string& name = line.word(2);
  // A number is taken as an index, so a group whose name is a number can't be reached by that
  // name.
  const int group = line.numeric(2) ? line.integer(2) : group_find(name);
  if (group < 0 || group >= group_count()) return report_messagef("!unknown group name `%s", name.c_str());
  const std::optional<Place> place =
      find_place(PlaceWords(line), {"!illegal value for component number", "!illegal value for bead number"});
  if (!place) return;
  SceneryObject& object = add_object(SceneryObject::Group, *place);
  object.component_group = group;
  // group_draw shifts by the group's own position, and that shift is taken off here: 5 becomes 3
  // for a group at 2.
  if (relative) object.location -= group_position(group);
}

void scenery_load_eobj_file(const std::string& path) {
  if (::access(path.c_str(), R_OK) != 0 || !may_be_read(path))
    return report_messagef("!can't open file %s", path.c_str());
  if (const std::optional<std::string> text = read_whole_file(path)) add_from_text(*text, kEobjSorted);
}

void scenery_add_eobj_from_string(const std::string& text) {
  add_from_text(text, 0);
}

void scenery_save_eobj(const CommandWords& line) {
  // Counted beforehand, because the vertex total stands at the head of the file, ahead of all the
  // parts. Without a single polygon nothing is written, even if there are lines.
  std::size_t total = 0, faces_and_lines = 0, all_faces = 0;
  for (const SceneryObject& object : scenery_objects) {
    if (!object.eobj) continue;
    total += object.eobj->vertices.size();
    faces_and_lines += object.eobj->entities.size();
    all_faces += std::size_t(std::ranges::count(object.eobj->entities, EobjEntity::Polygon, &EobjEntity::kind));
  }
  if (all_faces == 0) return report_message("!nothing to save");
  const std::string name = add_extension(".eobj", line.count() >= 2 ? line.word(2) : "scenery");
  std::string out = "# " + (line.count() >= 3 ? line.word(3) : name) + "\n" + std::to_string(total) + "\n";
  // Two rounds over the same objects, since all parts of the first kind must precede those of the
  // second. `offset` is the number of vertices in earlier objects: after models of 8 and 12
  // vertices the third starts at 20.
  for (const bool faces : {false, true}) {
    int offset = 0;
    for (const SceneryObject& object : scenery_objects) {
      if (!object.eobj) continue;
      eobj_save_part(out, *object.eobj, faces, offset);
      offset += int(object.eobj->vertices.size());
    }
  }
  if (!write_whole_file(name, out)) return;
  if (par.verbose >= 1) output_textf("scenery saved to file `%s'\n", name.c_str());
  if (all_faces < faces_and_lines) output_text("without its lines and points\n");
}

// Objects on show keep their models, as they own a share of them.
void scenery_forget_loaded() {
  last_file = {};
  resident = nullptr;
}

void scenery_forget_last_file() {
  last_file = {};
}

}  // namespace vortikal
