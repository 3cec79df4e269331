/*
 * Turns the pointer's position into values that steer the twist, the tube radius and the start
 * angle while the mapper is enabled. Before a frame, each mapped parameter gets its channel's
 * value, scaled by the channel's multiplier and offset and then stretched onto the target's range.
 * The commands, the sliders and the frame step share the one mapper, the sliders through pointers
 * into it. Sliders have to exist before they can be bound to other channels, so the page and the
 * command `channels' both build them through the same call, which does its work only the first
 * time.
 */
#include "bridge/peers/procomp.h"

#include <array>
#include <cctype>
#include <string>

#include <GL/glx.h>
#include <X11/Xlib.h>

#include "app/shell/display.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/options.h"
#include "command/parameters.h"
#include "command/reset.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "panel/toolkit/panel_window.h"

namespace vortikal {

namespace {

constexpr int kChannels = 8;  // A to H
constexpr unsigned kPage = panel_mask(kPcompPanel);

// Multiplier and offset belong to a channel, not to a target: two targets on the same channel
// share them. The multipliers are written out because an empty initializer would make them 0 and
// flatten the input.
struct ProCompMapper {
  int enabled = 0;
  bool ends_at_reset = false;
  int radius_channel = -1, twist_channel = -1, hstart_channel = -1;  // -1: none
  double radius_min = 0.1, radius_max = 2;                           // at mapped values of 0 and 1
  double hstart_min = 0, hstart_max = 360;
  std::array<double, kChannels> multiplier{1, 1, 1, 1, 1, 1, 1, 1}, offset{};
} mapper;

struct SliderPair {
  PanelObject *multiplier = nullptr, *offset = nullptr;
};
std::array<SliderPair, 4> slots;  // of the page; empty until it is built

// The range check keeps the argument of isprint between 1 and 192, which it can take as an
// unsigned char. Channel 2 gives C; numbers beyond the eight channels still get a character for
// the error message.
char letter_of(int channel) {
  const int letter = 'A' + channel;
  return channel > -'A' && channel < 128 && std::isprint(letter) ? char(letter) : '?';
}

/// The pointer stands in for the device: pixels from the top left corner of the screen, zeros without windows.
void read_input_channels(int& a, int& b) {
  a = b = 0;
  Display* display = program.graphics ? glXGetCurrentDisplay() : nullptr;
  if (!display) return;
  Window root, child;
  int x, y;
  unsigned keys;
  XQueryPointer(display, DefaultRootWindow(display), &root, &child, &a, &b, &x, &y, &keys);
}

// Only the first two channels have a source, the other six stay 0. A grows from left to right:
// with a screen width of 1921, x = 480 gives 480 / 1920 = 0.25. B is flipped so that it grows
// upwards, which makes it 1, not 0, when there are no windows.
std::array<double, kChannels> channel_values() {
  int a, b;
  read_input_channels(a, b);
  return {a / (screen_width() - 1.0), 1 - b / (screen_height() - 1.0)};
}

/// Before every frame.
void procomp_update() {
  if (!mapper.enabled) return;
  const auto channel = channel_values();
  // With the default settings a radius channel at 0.5 gives (1 * 0.5 + 0) * (2 - 0.1) + 0.1 =
  // 1.05. Nothing is clamped, so a multiplier or offset can push the result outside low and high.
  // An unmapped target keeps its parameter untouched.
  const auto drive = [&](const char* parameter, int i, double low, double high) {
    if (i >= 0) param_set(parameter, (mapper.multiplier[i] * channel[i] + mapper.offset[i]) * (high - low) + low);
  };
  drive("twist", mapper.twist_channel, 0, 1);
  drive("cyl-rad", mapper.radius_channel, mapper.radius_min, mapper.radius_max);
  drive("hstart", mapper.hstart_channel, mapper.hstart_min, mapper.hstart_max);
}

// The unused argument lets the button take this as its callback.
void procomp_print_state(int = 0) {
  output_textf("ProComp simulator is %s", mapper.enabled ? "enabled." : "disabled.");
  output_text(mapper.ends_at_reset ? "  Use command `reset' to disable.\n"
                                   : "  Use command `ProComp disable' to disable.\n");
}

// The page.

void procomp_add_panel() {
  // A filled first slot marks the page as built; without this check the command `channels' would
  // add a second set of sliders.
  if (slots[0].multiplier) return;
  output_text("\n\nAdding ProComp control panel objects.\n");
  double y = 272;
  // Each call moves 12 down before it places the slider, so the first lies at 260 and the twelfth
  // at 128; the button follows at 116. The slider keeps the address of the value, which therefore
  // has to outlive the page.
  const auto add = [&](double& value, const std::string& label, double min, double max) {
    return new_slider(kLinear | kHorizontal, &value, nullptr, label, nullptr, kPage, 4, y -= 12, 10, 152, min, max);
  };
  for (int i = 0; i < int(slots.size()); ++i) {
    slots[i].multiplier = add(mapper.multiplier[i], text_printf(" m%c", letter_of(i)), -5, 5);
    slots[i].offset = add(mapper.offset[i], text_printf(" b%c", letter_of(i)), -4, 4);
  }
  add(mapper.radius_min, " cylmin", -3, 5);
  add(mapper.radius_max, " cylmax", -3, 5);
  add(mapper.hstart_min, " hstamin", -360, 360);
  add(mapper.hstart_max, " hstamax", -360, 360);
  new_button(&mapper.enabled, procomp_print_state, 0, "disable", "enable", 0xff00ff00, 0xff0000ff, kPage, 4, y - 12, 22,
             10);
}

// Points an existing pair of sliders at another channel's numbers and leaves the numbers
// themselves alone. Only the first letter of the word counts, in either case. Several pairs may
// show the same channel.
void procomp_set_slider_channel(const std::string& word, SliderPair& slot) {
  const int channel = std::tolower(static_cast<unsigned char>(word[0])) - 'a';
  if (channel < 0 || channel >= kChannels)
    return report_messagef("!no channel `%s', choose one of the letters A to H", word.c_str());
  const auto bind = [&](PanelObject& object, char kind, double& value) {
    PanelSlider& slider = *object.slider();
    slider.value = &value;
    // Taken from the new channel, since the old initial value belonged to the channel shown
    // before.
    slider.initial = value;
    slider.label = text_printf(" %c%c", kind, letter_of(channel));
  };
  bind(*slot.multiplier, 'm', mapper.multiplier[channel]);
  bind(*slot.offset, 'b', mapper.offset[channel]);
  output_textf("%s %s\n", slot.multiplier->slider()->label.c_str(), slot.offset->slider()->label.c_str());
}

// Commands.

void print_mappings() {
  const auto print_scaled = [](const char* name, int i, double low, double high) {
    if (i < 0) return;
    output_textf("%s <-- (%f * channel%c + (%f)) * (%f - %f) + (%f)\n", name, mapper.multiplier[i], letter_of(i),
                 mapper.offset[i], high, low, low);
  };
  print_scaled("cyl", mapper.radius_channel, mapper.radius_min, mapper.radius_max);
  if (const int i = mapper.twist_channel; i >= 0)
    output_textf("twist <-- %f * channel%c + (%f)\n", mapper.multiplier[i], letter_of(i), mapper.offset[i]);
  print_scaled("hstart", mapper.hstart_channel, mapper.hstart_min, mapper.hstart_max);
  procomp_print_state();
}

// Takes a channel, a target, a multiplier and an offset; with fewer than these four words it frees
// the channel from every target instead. For example, `PCmap b cyl 2 -0.5' makes channel 1 drive
// the radius with 2 * B - 0.5.
void pcmap_command(const CommandWords& line) {
  if (line.count() == 0) return print_mappings();
  const unsigned char first = line.word(1)[0];
  const int channel = std::isalpha(first) ? std::tolower(first) - 'a' : line.integer(1);
  if (channel < 0 || channel >= kChannels)
    return report_messagef("!Bad value of %c (%d) for channel number (use A-H, a-h, or 0-7).", letter_of(channel),
                           channel);
  const OptionWord<int*> targets[] = {
      {"twist", &mapper.twist_channel}, {"cyl", &mapper.radius_channel}, {"hstart", &mapper.hstart_channel}};
  if (line.count() < 4) {
    output_textf("Channel%c unmapped.\n", letter_of(channel));
    // A channel may drive several targets, so the search doesn't stop at the first match.
    for (const auto& target : targets)
      if (*target.meaning == channel) *target.meaning = -1;
    return;
  }
  if (int* const* target = find_option(targets, line.word(2))) {
    const double multiplier = line.real(3), offset = line.real(4);
    **target = channel;
    // This also changes the scaling of any other target that the channel already drives.
    mapper.multiplier[channel] = multiplier;
    mapper.offset[channel] = offset;
    return update_control_panel();
  }
  report_messagef("!Unrecognized option: `%s' (choose one of `cyl', `twist', `hstart').", line.word(2).c_str());
}

void pccom_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (match_abbrev(word, "enable")) {
    // Set anew by every `enable': a plain one clears what an earlier `enable 1' asked for.
    mapper.ends_at_reset = line.count() == 2 && line.integer(2) != 0;
    mapper.enabled = 1;
  } else if (match_abbrev(word, "disable")) {
    mapper.enabled = 0;
  } else if (match_abbrev(word, "channels")) {
    // The count includes the word `channels' itself, so the letters are words 2 to 5.
    if (line.count() != 5) return report_message("!Needs four arguments.");
    procomp_add_panel();
    for (int i = 0; i < int(slots.size()); ++i) procomp_set_slider_channel(line.word(i + 2), slots[i]);
    update_control_panel();
  } else if (line.count() > 0) {
    return report_message("!Unknown option, choose one of (enable, disable, channels), or no arguments.");
  }
  // Read afresh, so the values show even while the mapper is disabled.
  const auto c = channel_values();
  output_textf("A = %f, B = %f, C = %f, D = %f, ", c[0], c[1], c[2], c[3]);
  output_textf("E = %f, F = %f, G = %f, H = %f\n", c[4], c[5], c[6], c[7]);
  procomp_print_state();
}

// Clears only the switch; mappings, multipliers and offsets survive a reset.
void procomp_reset() {
  if (mapper.ends_at_reset) mapper.enabled = 0;
}

}  // namespace

void register_procomp_commands() {
  register_command("PCmap", pcmap_command);
  register_command("PCcom", pccom_command);
  on_draw(DrawStep::Prepare, procomp_update);
  add_reset_hook(ResetStep::Others, procomp_reset);
  register_panel_page({.panel = kPcompPanel,
                       .build =
                           [] {
                             procomp_add_panel();
                             read_own_script("init_procomp.vxc");
                           },
                       .enter =
                           [] {
                             output_text(
                                 "See the file `ProComp_README.html' in the Vortikal resource directory for commands "
                                 "and options.\n");
                           }});
}

}  // namespace vortikal
