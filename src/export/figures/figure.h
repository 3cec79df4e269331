#pragma once

#include <optional>
#include <string>

#include "core/files.h"
#include "render/camera/camera.h"

namespace vortikal {

// What the writers of figures share. They work in the directions of the view: x right, y up, z towards the viewer, in
// units of the link.

/// A point of the link as the view turns it.
class ViewFrame {
 public:
  Vector3 operator()(const Vector3& p) const { return frame_to_local(p, axes_.u, axes_.v, axes_.w); }

 private:
  Frame axes_ = get_view_axes();
};

struct FigureExtent {
  double left = 1e18, right = -1e18, bottom = 1e18, top = -1e18;
  void add(const Vector3& p, double margin = 0);
};

/// Where the drawing stands on the page, in points.
struct PagePlace {
  double scale = 1, x_offset = 0, y_offset = 0;     ///< psScale, psXoff, psYoff
  double left = 0, bottom = 0, right = 0, top = 0;  ///< of the bounding box
  double label_top = 0;                             ///< the link's name stands below it

  double x(const Vector3& p) const { return scale * p.x + x_offset; }
  double y(const Vector3& p) const { return scale * p.y + y_offset; }
};
/// The older writer draws as on the letter page, unless the box is that of the whole page; each has its own wording.
enum class FigureWriter { Present, Older, Beads };
/// Fits a drawing into the page by `psscale`, the page size and the rule for the box. Its lines reach some points
/// beyond its extent. The phantom extent takes the place of its own. Nothing after a message when it has no width or
/// height.
std::optional<PagePlace> place_on_page(FigureExtent extent, double reach, FigureWriter writer);

/// The comments that open every EPS file of the program. The box is in points.
void write_eps_header(OutputFile& file, const std::string& title, int llx, int lly, int urx, int ury);
/// The same with the box of a drawing, rounded outwards, and room for the link's name.
void write_eps_header(OutputFile& file, const std::string& name, const PagePlace& place);
/// The definitions of the box and of toPS, which turns units of the link into points.
void write_page_definitions(OutputFile& file, const PagePlace& place);
/// Copies a file of the installation; false after a message.
bool write_prolog_file(OutputFile& file, const std::string& name);

/// The name with the extension for figures; "psout" for none.
std::string figure_file_name(const std::string& name);
/// The writers don't tell that a file was written.
inline bool quiet_figures = false;
/// What a figure is called when not by its file, which is to become another one.
inline std::string figure_title;

}  // namespace vortikal
