#version 120
// Weathered metal: what is worn through is left out.

uniform vec3 LightPosition;
uniform vec3 Offset;   // moves the holes
uniform float Scale;   // units of the noise in one of the link, times five
uniform sampler3D sampler3d;
varying vec3 Place, Position, Normal;

void main() {
  vec4 field = texture3D(sampler3d, 0.2 * Scale * Place + Offset) * vec4(4.0, 8.0, 16.0, 32.0) - 1.0;
  float wear = field.x + 0.6 * field.y + 0.35 * field.z + 0.2 * field.w;
  if (wear > 0.22) discard;
  // The rim of a hole is rusty, and the inner side dark.
  float rim = smoothstep(0.02, 0.22, wear);
  vec3 colour = mix(vec3(0.72, 0.70, 0.66), vec3(0.32, 0.13, 0.05), rim) * (1.0 + 0.35 * field.w);
  vec3 n = normalize(Normal), to_eye = normalize(-Position), to_light = normalize(LightPosition - Position);
  bool inside = dot(n, to_eye) < 0.0;
  if (inside) n = -n, colour *= 0.4;
  float diffuse = 0.2 + 0.85 * max(dot(n, to_light), 0.0);
  float shine = inside ? 0.0 : 0.35 * (1.0 - rim) * pow(max(dot(reflect(-to_light, n), to_eye), 0.0), 20.0);
  gl_FragColor = vec4(colour * diffuse + shine, 1.0);
}
