#version 120
// Glowing beads: the glow is brightest in the middle and thins out to the rim. A dark one is a dim ball.

uniform vec3 OrbColour;
varying vec3 Place, Position, Normal;

void main() {
  float facing = abs(dot(normalize(Normal), normalize(-Position)));
  float strength = max(OrbColour.r, max(OrbColour.g, OrbColour.b));
  vec3 dim = vec3(0.02, 0.025, 0.035) + vec3(0.10, 0.11, 0.13) * facing;
  vec3 glow = OrbColour * (0.25 + 0.75 * facing) + 0.45 * strength * pow(facing, 6.0);
  gl_FragColor = vec4(dim + glow, 1.0);
}
