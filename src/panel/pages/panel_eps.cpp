/*
 * Writes the visible page of the panel as PostScript: a header with the limits of the figure, a
 * prolog from a separate file, then a group of lines for each slider, button or radio group.
 * Coordinates stay in panel units, and a single translate and scale turns them into points.
 * Operands are written before the procedure name, as PostScript takes them from its stack, so
 * their order must fit the procedures of the prolog.
 */
#include "panel/pages/panel_eps.h"

#include "app/shell/windows.h"
#include "core/files.h"
#include "core/output.h"
#include "core/parameters.h"
#include "export/figures/figure.h"
#include "export/figures/postscript_options.h"
#include "panel/toolkit/panel_drawing.h"
#include "panel/toolkit/panel_window.h"

namespace vortikal {

namespace {

constexpr double kScale = 2.2, kMargin = 30;  // points
constexpr double kFontSize = 4.5;             // panel units; that of the index 0 in the prolog

struct Box {
  double x, y, width, height;
};
void write_box(OutputFile& file, const Box& box, const char* procedure) {
  file.printf("%f %f %f %f %s\n", box.x, box.y, box.width, box.height, procedure);
}
void write_colour(OutputFile& file, PackedColour packed) {
  const Colour colour = unpack_colour(packed);
  file.printf("%f %f %f setrgbcolor\n", colour.red, colour.green, colour.blue);
}
void write_text(OutputFile& file, const std::string& text, const Box& field) {
  // Sets black itself, so a fill colour written before doesn't reach the text. The baseline is a
  // third of the way up the field; the width of the field isn't used.
  file.printf("0 setgray\n%f %f moveto\n0 setfontsize (%s) show\n", field.x, field.y + field.height / 3,
              postscript_string(text).c_str());
}

void write_slider(OutputFile& file, const PanelObject& object, const PanelSlider& slider) {
  const SliderLayout layout = slider_layout(object);
  const double y = object.y + 1, height = object.height - 2;
  write_colour(file, panel_colours.sbutton);
  write_box(file, {layout.knob_x(slider.fraction), y, layout.knob, layout.knob}, "drawbox");
  const Box value{layout.value_x, y, layout.value_width, height};
  const Box label{layout.label_x, y, object.x + object.width - 1 - layout.label_x, height};
  for (const Box& box : {Box{object.x, object.y, object.width, object.height},
                         Box{layout.track_x, y, layout.track_width, height}, value, label})
    write_box(file, box, "drawopenbox");
  write_text(file, format_slider_value(*slider.value), value);
  write_text(file, slider.label, label);
}

void write_button(OutputFile& file, const PanelObject& object, const PanelButton& button) {
  const Box box{object.x, object.y, object.width, object.height};
  // `drawtab` takes one operand more than the other boxes: 1 for the tab of the current panel,
  // else 0. It must lie on the stack below the four numbers of the box.
  if (button.tab)
    file.printf("0 setgray\n%d ", unsigned(button.argument) == current_panel());
  else if (!button.label_only)
    file.write("0 setgray\n");
  if (!button.label_only) write_box(file, box, button.tab ? "drawtab" : "drawopenbox");
  const std::string& label = button.state && *button.state ? button.on_label : button.off_label;
  // Pixels become panel units: 48 pixels give 48 * 4.5 / 12 = 18, and in a button 40 wide the text
  // then starts 11 from the left.
  const double width = text_width(1, label) * kFontSize / 12;  // font 1 has 12 pixels
  write_text(file, label, {button.label_only ? box.x : box.x + (box.width - width) / 2, box.y, width, box.height});
}

void write_radio(OutputFile& file, const PanelObject& object, const PanelRadio& radio) {
  const int count = int(radio.labels.size());
  const double height = object.height / count;
  for (int i = 0; i < count; ++i) {
    // The first label is in the lowest row.
    const double x = object.x + height / 2, y = object.y + height * (i + 0.5);
    // A circle is given by centre and radius, a square by its lower left corner and side; `dup`
    // repeats the side as the height.
    const auto mark = [&](double radius, const char* circle, const char* box) {
      if (radio.style == 0)
        file.printf("%f %f %f %s\n", x, y, radius, circle);
      else
        file.printf("%f %f %f dup %s\n", x - radius, y - radius, 2 * radius, box);
    };
    file.write("0 setgray\n");
    mark(0.45 * height, "drawopencircle", "drawopenbox");
    if (*radio.mask & radio.bit(i)) {
      write_colour(file, panel_colours.rbfill);
      mark(0.4 * height, "drawcircle", "drawbox");
    }
    write_text(file, radio.labels[i], {object.x + height, object.y + i * height, 0, height});
  }
}

}  // namespace

void panel_eps_write(const std::string& name, double low, double high) {
  const double width = windows[kPanelWindow].max_x;
  OutputFile file(add_extension(".eps", name));
  if (!file) return;
  const auto points = [](double units) { return int(kScale * units + kMargin); };
  write_eps_header(file, name, points(0), points(low), points(width), points(high));
  write_prolog_file(file, "ps/control_panel_header");  // it tells when it is missing; one can be added by hand
  // The 30 is `kMargin` written out; the two must agree, or the limits in the header no longer fit
  // the drawing. A width of 160 ends at 2.2 * 160 + 30 = 382 points.
  file.printf("30 dup translate %f dup scale\n\n0 setgray\n\n", kScale);
  write_box(file, {0, low, width, high - low}, "drawopenbox");
  update_control_panel();  // the same line may have changed values before
  refresh_panel();
  for (PanelObject* object : visible_panel_objects()) {
    if (object->hidden || object->y < low || object->y > high) continue;
    if (const PanelSlider* slider = object->slider())
      write_slider(file, *object, *slider);
    else if (const PanelButton* button = object->button())
      write_button(file, *object, *button);
    else
      write_radio(file, *object, *object->radio());
  }
  if (!par.badEPSF) file.write("\n\nshowpage\n\n");
  if (file.commit()) output_textf("Data written to file `%s'.\n", file.path().c_str());
}

}  // namespace vortikal
