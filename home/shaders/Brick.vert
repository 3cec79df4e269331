#version 120
// Brickwork

varying vec3 Place;     // in units of the link
varying vec3 Position;  // from the eye
varying vec3 Normal;

void main() {
  vec4 position = gl_ModelViewMatrix * gl_Vertex;
  Place = gl_Vertex.xyz;
  Position = position.xyz;
  Normal = gl_NormalMatrix * gl_Normal;
  gl_ClipVertex = position;
  gl_Position = ftransform();
}
