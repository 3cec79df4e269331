#version 120
// Brickwork, laid on the surface from the side that it faces most.

uniform vec3 BrickColor, MortarColor, LightPosition;
uniform vec2 BrickSize;  // with the mortar, in units of the link
uniform vec2 BrickPct;   // what of it is brick
varying vec3 Place, Position, Normal;

// The part of a pixel's width that is covered by bricks, when they fill the first `part` of every unit.
vec2 covered(vec2 x, vec2 part) { return floor(x) * part + min(fract(x), part); }

void main() {
  vec3 side = abs(cross(dFdx(Place), dFdy(Place)));
  vec2 at = side.z >= max(side.x, side.y) ? Place.xy : side.y >= side.x ? Place.xz : Place.yz;
  at /= BrickSize;
  float row = floor(at.y), shift = 0.5 * mod(row, 2.0);
  at.x += shift;
  vec2 width = clamp(fwidth(at), 1e-4, 0.5);  // the shift from row to row is no change
  vec2 both = clamp((covered(at + width, BrickPct) - covered(at, BrickPct)) / width, 0.0, 1.0);
  float brick = both.x * both.y;
  // No two bricks have burned alike.
  float tone = 0.82 + 0.3 * fract(43758.5453 * sin(dot(floor(at), vec2(12.9898, 78.233))));

  vec3 n = normalize(Normal), to_light = normalize(LightPosition - Position);
  float diffuse = 0.25 + 0.8 * max(dot(n, to_light), 0.0);
  gl_FragColor = vec4(mix(MortarColor * 0.85, BrickColor * tone, brick) * diffuse, 1.0);
}
