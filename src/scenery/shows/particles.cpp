/*
 * Marks the first bead of each component with a point that vanishes after a while. The command
 * adds particles to a shared list, and a hook in the drawing of the scene removes the expired ones
 * and draws the rest. Each particle keeps its own lifespan, so a new setting doesn't change those
 * already released.
 */
#include "scenery/shows/particles.h"

#include <vector>

#include <GL/gl.h>

#include "app/shell/display.h"
#include "app/shell/timers.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/options.h"
#include "core/link.h"
#include "core/program.h"
#include "core/time.h"
#include "render/appearance/gl_options.h"
#include "render/specials/special_options.h"

namespace vortikal {

namespace {

/// A particle stays where it was released.
struct Particle {
  Vector3 position;
  double birth = 0, lifespan = 0;  ///< seconds
};
std::vector<Particle> particles;
double lifespan = 22;  ///< of new particles

void particle_draw_all() {
  const double now = picture_seconds();
  // The negated comparison also removes a particle whose lifespan is not a number.
  std::erase_if(particles, [&](const Particle& p) { return !(now - p.birth < p.lifespan); });
  if (particles.empty()) return;
  // Saves the states changed below, so that lighting, depth test, colour and point size don't leak
  // into later drawing.
  glPushAttrib(GL_ENABLE_BIT | GL_CURRENT_BIT | GL_POINT_BIT);
  glDisable(GL_LIGHTING);
  glDisable(GL_DEPTH_TEST);  // or the tube around the bead would hide its mark
  gl_text_colour(0xffffffff);
  glPointSize(float(5 * line_width_scale));
  glBegin(GL_POINTS);
  for (const Particle& p : particles) glVertex3d(p.position.x, p.position.y, p.position.z);
  glEnd();
  glPopAttrib();
}

void release_at_ends(const CommandWords&) {
  for (int k = 0; k < link.component_count; ++k)
    particles.push_back({link.position[link.component[k].first], elapsed_seconds(), lifespan});
  // Asks for a picture just after these particles expire, at 22.01 seconds by default; otherwise
  // the last points could stay visible in a still scene.
  after_delay(lifespan + 0.01, redisplay_view);
}

const OptionWord<> kOptions[] = {{"init", [](const CommandWords&) { particles.clear(); }},
                                 {"ends", release_at_ends},
                                 {"lifespan", [](const CommandWords& line) { lifespan = line.real(2); }, "SECONDS"}};

void particles_command(const CommandWords& line) {
  run_option(kOptions, line);
}

}  // namespace

void register_particle_commands() {
  register_command("particles", particles_command);
  on_draw(DrawStep::SceneObjects, particle_draw_all);
}

}  // namespace vortikal
