#version 120
// Burning surfaces: hot veins of the first colour in glowing embers of the second one.

uniform vec3 LightPosition, Color1, Color2;
uniform vec3 Offset;       // another fire for every bead
uniform float NoiseScale;  // size of the veins
uniform float Scale;       // units of the noise in one of the link
uniform float Noise;       // makes it all hotter
uniform sampler3D Field;
varying vec3 Place, Position, Normal;

void main() {
  vec3 at = (Place + Offset) * Scale * NoiseScale * 0.35;
  // Noise that bends itself, as hot gas does.
  vec4 bend = texture3D(Field, at) * vec4(4.0, 8.0, 16.0, 32.0) - 1.0;
  vec4 field = texture3D(Field, at + 0.12 * bend.xyz) * vec4(4.0, 8.0, 16.0, 32.0) - 1.0;
  float turbulence = abs(field.x) + 0.5 * abs(field.y) + 0.25 * abs(field.z) + 0.125 * abs(field.w);
  float heat = clamp(1.0 - 1.9 * turbulence + Noise, 0.0, 1.0);
  vec3 n = normalize(Normal);
  float light = 0.35 + 0.65 * max(dot(n, normalize(LightPosition - Position)), 0.0);
  vec3 colour = mix(0.25 * Color2 * light, 1.25 * Color2, smoothstep(0.0, 0.45, heat));
  colour = mix(colour, 1.25 * Color1, smoothstep(0.35, 0.85, heat));
  gl_FragColor = vec4(colour + 0.6 * smoothstep(0.8, 1.0, heat), 1.0);
}
