#pragma once

#include <string_view>
#include <vector>

#include "panel/toolkit/panel_objects.h"

namespace vortikal {

/// The pages of the control panel by number. A mask holds bit 1 << number.
enum ControlPanelId {
  kMainPanel = 0,
  k4DPanel = 1,
  kSketchPanel = 2,
  kSurfPanel = 3,
  kDispPanel = 4,
  kViewPanel = 5,
  kLuaPanel = 6,
  kEditPanel = 7,
  kDemoAPanel = 8,
  kRavelixPanel = 9,
  kPaintPanel = 10,
  kDemoBPanel = 11,
  kDynaPanel = 12,
  kBenchPanel = 13,
  kTanglePanel = 14,
  kLorenzPanel = 15,
  kCatPanel = 16,
  kPcompPanel = 17,
  kLatticePanel = 18,
  kConsPanel = 19,
  kMapPanel = 20,
  kExportPanel = 21,
  kCompPanel = 22,
  kCelticPanel = 23,
  kReservedPanel = 31
};
constexpr unsigned panel_mask(int panel) {
  return 1u << panel;
}

/// What a module does for a page. A page may have several records, for several sub-panels; all that fit are run.
struct PanelPage {
  int panel;
  unsigned subpanels = kEverySubpanel;
  void (*build)() = nullptr;  ///< makes the objects, once, before the page is shown first
  void (*enter)() = nullptr;
  void (*leave)() = nullptr;
  void (*refresh)() = nullptr;  ///< before each drawing: for switches that show something else than an int
  std::string_view title = {};  ///< of the view window while the page is shown
  /// While it is shown.
  void (*chosen_again)() = nullptr;
};
void register_panel_page(const PanelPage& page);
/// Whether some module or script has put something on the page.
bool panel_has_content(int panel);

/// Shows a page; masks of one bit each.
void set_panel(unsigned panel, unsigned subpanel);
/// Shows a page with the sub-panel that it showed last.
void set_panel_last_subpanel(int panel_mask);
/// What the next start is to show: a page that a stranger's line has brought up doesn't count.
unsigned chosen_panel();
unsigned current_panel();
unsigned current_subpanel();
/// The sub-panel mask that each panel showed last.
std::vector<unsigned>& last_subpanels();

/// For idle work that has changed what the panel shows; commands, clicks and keys need not call it. The panel is drawn
/// again with the next frame.
void update_control_panel();
/// Brings everything that the page shows up to date; part of each drawing.
void refresh_panel();
/// True once the panel can be used: its window has been opened and events are handled.
bool panel_ready();
/// Opens its window again when the user has closed it.
void reopen_panel();
/// What the panel shows now, in order of creation.
std::vector<PanelObject*> visible_panel_objects();
/// Clicks a button as the mouse would, without its state.
void click_panel_button(PanelObject& object);
/// The button whose click is answered was also the last one before.
bool button_clicked_again();

// The left button on the page, wherever it is shown.

/// In panel units.
struct PanelPoint {
  double x, y;
};
/// False on the background, where nothing happens.
bool panel_overlay_press(PanelPoint p);
/// In the view beside the page: it ends the typing of a number, as a press on the page does.
void panel_press_elsewhere();
void panel_drag_motion(PanelPoint p);
void panel_overlay_release(PanelPoint p);
struct PanelGrab;
const PanelGrab& panel_grab();
/// Keys while the grab is that of typing.
void type_into_slider(unsigned char key);
void move_slider_cursor(bool right);

void set_panel_angle(double radians);
double panel_angle();
/// Off: nothing is drawn, and the mouse does nothing.
void switch_panel(bool on);
bool panel_is_on();
void draw_panel_now();

void register_panel_window();

}  // namespace vortikal
