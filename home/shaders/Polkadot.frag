#version 120
// Dots: a lattice of balls fills the space, and the surface shows where it cuts them.

uniform vec3 LightPosition, Spacing, ModelColour, PolkaDotColour;
uniform float DotSize, SpecularContribution;
varying vec3 Place, Position, Normal;

void main() {
  vec3 cell = Place / Spacing;
  cell.x += 0.5 * mod(floor(cell.y), 2.0);  // every second row is shifted
  float distance = length((fract(cell) - 0.5) * Spacing);
  float edge = 0.7 * fwidth(length(Place)) + 0.7 * length(fwidth(Place)) * 0.5 + 1e-4;
  float dots = 1.0 - smoothstep(DotSize - edge, DotSize + edge, distance);

  vec3 n = normalize(Normal), to_eye = normalize(-Position), to_light = normalize(LightPosition - Position);
  float diffuse = 0.25 + 0.75 * max(dot(n, to_light), 0.0);
  float shine = pow(max(dot(reflect(-to_light, n), to_eye), 0.0), 24.0);
  gl_FragColor = vec4(mix(ModelColour, PolkaDotColour, dots) * diffuse + SpecularContribution * shine, 1.0);
}
