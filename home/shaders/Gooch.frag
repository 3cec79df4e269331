#version 120
// Warm and cool shades, as in technical drawings: what faces the light is warm, what looks away from it is cool, and
// nothing is lost in the dark.

uniform vec3 WarmColor, CoolColor, SurfaceColor, LightPosition;
uniform float DiffuseWarm, DiffuseCool;  // how much the surface's own colour counts
varying vec3 Place, Position, Normal;

void main() {
  vec3 n = normalize(Normal), to_eye = normalize(-Position), to_light = normalize(LightPosition - Position);
  vec3 warm = min(WarmColor + DiffuseWarm * SurfaceColor, 1.0), cool = min(CoolColor + DiffuseCool * SurfaceColor, 1.0);
  vec3 colour = mix(cool, warm, 0.5 + 0.5 * dot(n, to_light));
  float shine = pow(max(dot(n, normalize(to_light + to_eye)), 0.0), 90.0);
  gl_FragColor = vec4(mix(colour, vec3(1.0), 0.8 * shine), 1.0);
}
