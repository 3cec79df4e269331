#version 120
// Tubes of lattice work

varying vec2 Along;     // around and along the tube, as textures are laid
varying vec3 Position;  // from the eye
varying vec3 Normal;

void main() {
  vec4 position = gl_ModelViewMatrix * gl_Vertex;
  Along = gl_MultiTexCoord0.st;
  Position = position.xyz;
  Normal = gl_NormalMatrix * gl_Normal;
  gl_ClipVertex = position;
  gl_Position = ftransform();
}
