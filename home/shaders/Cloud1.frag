#version 120
// A clouded sky on the surface.

uniform vec3 LightPos, SkyColor, CloudColor;
uniform float Scale;  // units of the noise in one of the link, times five
uniform sampler3D Noise;
varying vec3 Place, Position, Normal;

void main() {
  vec4 field = texture3D(Noise, 0.2 * Scale * Place) * vec4(4.0, 8.0, 16.0, 32.0) - 1.0;
  float cloud = smoothstep(-0.25, 0.55, field.x + 0.5 * field.y + 0.3 * field.z + 0.2 * field.w);
  float light = 0.45 + 0.65 * max(dot(normalize(Normal), normalize(LightPos - Position)), 0.0);
  gl_FragColor = vec4(mix(SkyColor, CloudColor, cloud) * light, 1.0);
}
