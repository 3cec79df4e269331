#pragma once

#include <list>
#include <optional>
#include <string>
#include <string_view>

#include "command/command.h"
#include "command/trust.h"
#include "core/kept_beads.h"
#include "core/vector.h"
#include "render/appearance/colour.h"

namespace vortikal {

// Short texts over the view: labels at a place of the window, labels that follow a point, a bead or a component,
// running timers, and buttons that run a command line. New ones are made like the settings say.

enum TxtFlags : unsigned {
  kTxtWindow = 0x2,     ///< placed in pixels of the window; only these can be buttons
  kTxtBead = 0x8,       ///< follows a bead
  kTxtBegin = 0x10,     ///< follows the first bead of a component
  kTxtEnd = 0x20,       ///< follows the last bead of a component
  kTxtWorld = 0x40,     ///< stands at a point of the scene
  kTxtLifted = 0x200,   ///< moved towards the viewer
  kTxtFill = 0x1000,    ///< on a box
  kTxtSelect = 0x4000,  ///< a click selects it in place of the rest of its group
  kTxtSelected = 0x8000,
  kTxtOff = 0x10000,     ///< neither drawn nor clicked
  kTxtDowker = 0x20000,  ///< shows the DT code of the link
  kTxtSilent = 0x40000,  ///< its command line prints nothing
  kTxtTimer = 0x80000,
  kTxtXingInfo = 0x100000,  ///< shows the number of crossings and the writhe
  kTxtXingSign = 0x200000   ///< shows how the two strands that it stands between cross
};
inline constexpr unsigned kTxtKinds = kTxtBead | kTxtBegin | kTxtEnd | kTxtWorld;
/// Texts that tell something new in every frame.
inline constexpr unsigned kTxtLive = kTxtDowker | kTxtXingInfo | kTxtXingSign | kTxtTimer;

enum class TxtAlignment { Left, Right, Centre };

/// What new objects take over, and `txt push` keeps. Times are seconds, lengths pixels.
struct TxtState {
  std::optional<Colour> colour;  ///< without one, texts are white, or dark where white can't be read
  Colour fill_colour{0.25, 0.41, 0.88, 0.6};
  bool fill = false, select = false, silent = false;
  unsigned flags = 0;
  std::string group = "0";
  TxtAlignment alignment = TxtAlignment::Left;
  int font = 1;  ///< of `draw_text_font`
  double lineskip = 25, fixed_width = 0;
  double lift = 0;  ///< units of the link
  double expire = 1.08e12, hide_delay = 5.2, awake_delay = -1.08;
  bool awake_after_timer = false;  ///< the delay counts from the start of the user's stopwatch
  double depth = 0.05;
  bool operator==(const TxtState&) const = default;
};
struct TxtDefaults : TxtState {
  Colour selected_colour{0, 0, 0, 1}, selected_fill_colour{1, 0.73, 0, 0.7}, border_colour{0, 0, 0, 1};
  double alpha = 1;  ///< of colours that are given without one
  bool border = false, clobber = false;
  double hspace = 5;
  char space = 0;  ///< stands for a blank in texts
  bool shown = false, xing_labels = false;
  bool autohide = false;  ///< texts and the cursor vanish while the mouse is still
  bool operator==(const TxtDefaults&) const = default;
};
extern TxtDefaults txt_defaults;

struct TxtObject {
  int id = 0;       ///< as it is listed; `txt init' begins anew
  long serial = 0;  ///< no other text has ever had it
  unsigned flags = 0;
  std::string group, text;
  StoredLine action;
  /// Pixels and depth, or a point of the scene. For what follows the link, pixels beside it; its depth unless that is
  /// 0.
  Vector3 position;
  double x_fraction = 0, y_fraction = 0;  ///< of the window's size; added to the pixels
  std::optional<KeptPoint> crossed;       ///< it stands in the middle between both
  KeptPoint point;                        ///< that it follows
  KeptComponent component;                ///< or this
  double lift = 0;
  std::optional<Colour> colour;
  Colour fill_colour, selected_colour, selected_fill_colour;
  int font = 1;
  TxtAlignment alignment = TxtAlignment::Left;
  double width = 0, fixed_width = 0;  ///< of the box without its margins
  double margin = 0;                  ///< half the width of an M
  double expiry = 0, awake = 0, started = 0, hide_delay = 0;

  bool is(unsigned flag) const { return flags & flag; }
  bool is_button() const { return !action.empty() && !is(kTxtKinds); }
  /// Also measures the text.
  void set_text(std::string_view new_text);
  /// The text stays, whatever it showed before.
  void set_lasting_text(std::string_view new_text);
  bool operator==(const TxtObject&) const = default;
};
extern std::list<TxtObject> txt_objects;

/// The place as it was typed: numbers, or letters that place it beside the object before.
struct TxtPlace {
  std::string x_word, y_word;
  Vector3 position;
};
/// The kind is one of the flags; `index` is the component, or the bead with a fraction behind it. "TIMER" makes a
/// timer. Null after a message.
TxtObject* txt_create(TxtFlags kind, double index, std::string text, const std::string& action, const TxtPlace& place);

/// Grey while the view is an anaglyph, so that both eyes see it.
Colour txt_colour(const Colour& colour);

void txt_delete_group(std::string_view group);
void txt_unselect_group(std::string_view group);
/// The next object that stands below the one before is placed at this height instead.
void txt_set_next_y(double y);
/// What has been added, changed or deleted since `before` is so, and all else is as `other` has it: each text and each
/// setting by itself. A text that both have changed is as `other` has it, or a link's would stay in a button of the
/// user's.
TxtDefaults merged(const TxtDefaults& now, const TxtDefaults& before, const TxtDefaults& other);
std::list<TxtObject> merged(const std::list<TxtObject>& now, const std::list<TxtObject>& before,
                            const std::list<TxtObject>& other);
/// Deletes all and brings the start values back.
void txt_reset();

}  // namespace vortikal
