#include "platform/gl_objects.h"

#include <GL/freeglut.h>

#include "core/program.h"

namespace vortikal {

void WindowDisplayList::draw(const std::function<void()>& record) {
  if (!program.graphics) return;
  // Inside another list that is being recorded, the drawing goes into that one.
  GLint recording = 0;
  glGetIntegerv(GL_LIST_INDEX, &recording);
  if (recording) return record();
  WindowObject& list = lists_[glutGetWindow()];
  if (list.id == 0) list.id = glGenLists(1);
  if (list.version != wanted_) {
    // Recorded first and drawn then: GL_COMPILE_AND_EXECUTE is slow in many drivers.
    glNewList(list.id, GL_COMPILE);
    record();
    glEndList();
    list.version = wanted_;
  }
  glCallList(list.id);
}

void WindowTexture::bind(const std::function<void()>& load) {
  if (!program.graphics) return;
  WindowObject& texture = textures_[glutGetWindow()];
  if (texture.id == 0) glGenTextures(1, &texture.id);
  glBindTexture(target_, texture.id);
  if (texture.version == wanted_) return;
  load();
  texture.version = wanted_;
}

void WindowTexture::release() {
  const int outer = glutGetWindow();
  for (const auto& [window, texture] : textures_) {
    glutSetWindow(window);
    if (glutGetWindow() == window) glDeleteTextures(1, &texture.id);
  }
  if (outer) glutSetWindow(outer);
  textures_.clear();
}

}  // namespace vortikal
