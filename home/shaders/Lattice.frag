#version 120
// Tubes of lattice work: between the bars one sees the inside of the far wall.

uniform vec3 LightPosition, LightColor, EyePosition, Specular, Ambient, SurfaceColor;
uniform float Kd;         // how much light the surface scatters
uniform vec2 Scale;       // bars in one repeat of a texture
uniform vec2 Threshold;   // half the width of a hole is 0.5 less this
varying vec2 Along;
varying vec3 Position, Normal;

void main() {
  vec2 from_middle = abs(fract(Along * Scale) - 0.5);
  if (all(lessThan(from_middle, 0.5 - Threshold))) discard;
  vec3 n = normalize(Normal), to_eye = normalize(-Position), to_light = normalize(LightPosition - Position);
  vec3 colour = SurfaceColor;
  if (dot(n, to_eye) < 0.0) n = -n, colour *= 0.55;
  vec3 between = normalize(to_light + normalize(EyePosition - Position));
  float diffuse = Kd * max(dot(n, to_light), 0.0), shine = pow(max(dot(n, between), 0.0), 20.0);
  gl_FragColor = vec4(colour * (Ambient + diffuse * LightColor) + 1.5 * Specular * shine, 1.0);
}
