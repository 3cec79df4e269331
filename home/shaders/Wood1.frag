#version 120
// Plain wood: a trunk along the y axis with its rings.

uniform vec3 LightPosition;
uniform vec3 DarkColor, spread;  // of the late wood, and how much lighter the early wood is
uniform float Scale, GrainSizeRecip;
varying vec3 Place, Position, Normal;

void main() {
  vec3 p = Place * Scale;
  // The trunk is neither round nor straight.
  vec2 trunk = p.xz + 0.25 * vec2(sin(0.7 * p.y + 1.3 * p.z), cos(0.9 * p.y + 1.1 * p.x));
  float ring = 2.2 * GrainSizeRecip * length(trunk);
  float year = fract(ring);
  float early = smoothstep(0.0, 0.75, year) * (1.0 - smoothstep(0.85, 1.0, year));
  float fibre = 0.5 + 0.5 * sin(38.0 * ring + 7.0 * sin(2.0 * p.y)) * sin(23.0 * atan(trunk.y, trunk.x));
  vec3 colour = DarkColor + spread * (2.2 * early + 0.5 * fibre);

  vec3 n = normalize(Normal), to_eye = normalize(-Position), to_light = normalize(LightPosition - Position);
  float shine = 0.18 * pow(max(dot(reflect(-to_light, n), to_eye), 0.0), 12.0);
  gl_FragColor = vec4(colour * (0.3 + 0.85 * max(dot(n, to_light), 0.0)) + shine, 1.0);
}
