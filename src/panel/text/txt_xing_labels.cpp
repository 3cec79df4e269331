/*
 * Puts a number and a sign beside each crossing as text objects, and on request one line with the
 * ribbon numbers. They share one group, and a new set first deletes the old one, so labels don't
 * pile up. Registration hands the functions to hooks, and a change of the knot deletes the labels.
 * The style is set in txt_defaults itself, since new texts take theirs from there.
 */
#include "panel/text/txt_xing_labels.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "app/shell/windows.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/time.h"
#include "dynamics/measures/knot_codes.h"
#include "panel/text/txt_objects.h"

namespace vortikal {

namespace {

constexpr const char* kGroup = "1849920988";

void txt_xing_label(const XingLabel& label) {
  constexpr double kDistance = 18;  // pixels
  const auto put = [&](const std::string& text, double angle, unsigned flags = 0) {
    const Vector3 place{kDistance * std::cos(angle), kDistance * std::sin(angle), txt_defaults.depth};
    TxtObject* const object = txt_create(kTxtBead, label.over, text, "", {"", "", place});
    // Null comes after a message. With a second point the text stands between both strands, not on
    // the upper one.
    if (object) object->crossed = KeptPoint(label.under), object->flags |= flags;
  };
  put(std::to_string(std::abs(label.number)), label.angle);
  // A quarter turn on from the number: at angle 0 that is at (18, 0) and the sign at (0, 18).
  put(label.sign == 1 ? "+" : "-", label.angle + kPi / 2, kTxtXingSign);
}

std::string ribbon_text(const RibbonNumbers& twice) {
  // An odd doubled number would be a half. Doubled 4, 2, 2 gives 2, 1, 1, but 3, 2, 1 gives the
  // question mark.
  if ((twice.lk | twice.tw | twice.wr) & 1) return "?";
  return text_printf("Lk = %d, Tw = %d, Wr = %d", twice.lk / 2, twice.tw / 2, twice.wr / 2);
}

void txt_xing_label_group(const std::vector<XingLabel>& labels, const std::optional<RibbonNumbers>& ribbon) {
  TxtState& style = txt_defaults;
  const Kept users_style(style);
  const auto old = std::ranges::find(txt_objects, kGroup, &TxtObject::group);
  if (old != txt_objects.end()) {  // made anew in every frame that shows the code, they don't wait anew
    // What is left of the old wait: awake at 12 s, with the clock at 10 s, leaves 2 s. It must be
    // read before the group is deleted.
    style.awake_delay = old->awake - elapsed_seconds();
    style.awake_after_timer = false;
  }
  txt_delete_xing_labels();
  style.group = kGroup;
  style.alignment = TxtAlignment::Centre;
  style.font = 1;
  style.fill = style.select = false;
  for (const XingLabel& label : labels) txt_xing_label(label);
  if (ribbon) {
    style.font = 2;
    style.colour.reset();
    txt_create(kTxtWindow, 0, ribbon_text(*ribbon), "", {"c", "", {0, 108, txt_defaults.depth}});
  }
}

}  // namespace

void txt_delete_xing_labels() {
  txt_delete_group(kGroup);
}

void register_txt_xing_labels() {
  xing_labels_wanted = [] { return txt_defaults.xing_labels; };
  show_xing_labels = txt_xing_label_group;
  knot_changed_hooks.add(KnotChangedStep::Motion, txt_delete_xing_labels);
}

}  // namespace vortikal
