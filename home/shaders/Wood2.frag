#version 120
// Wood with rings that wander and a fine grain along the trunk.

uniform vec3 LightPos;
uniform vec3 LightWoodColor, DarkWoodColor;
uniform float Scale, RingFreq;
uniform vec3 NoiseScale;  // of what makes the rings wander
uniform float Noisiness;
uniform float GrainThreshold, GrainScale, LightGrains;
uniform sampler3D Noise;
varying vec3 Place, Position, Normal;

void main() {
  vec3 p = 0.2 * Scale * Place;
  vec4 wander = (texture3D(Noise, 0.5 * p * NoiseScale) * vec4(4.0, 8.0, 16.0, 32.0) - 1.0) * Noisiness;
  vec3 q = p + 0.1 * wander.xyz;
  float ring = fract(length(q.xz) * RingFreq);
  // Dark lines where winter ended a ring.
  float late = smoothstep(0.35, 0.9, ring) * (1.0 - smoothstep(0.92, 1.0, ring));
  vec3 colour = mix(LightWoodColor, DarkWoodColor, late);
  float pores = texture3D(Noise, vec3(p.x, 0.06 * p.y, p.z) * GrainScale * 0.12).b * 16.0 - 1.0;
  colour *= 1.0 + 0.35 * LightGrains * smoothstep(GrainThreshold - 0.4, GrainThreshold + 0.3, pores) - 0.08;

  vec3 n = normalize(Normal), to_eye = normalize(-Position), to_light = normalize(LightPos - Position);
  float shine = 0.25 * pow(max(dot(reflect(-to_light, n), to_eye), 0.0), 30.0);
  gl_FragColor = vec4(colour * (0.35 + 1.1 * max(dot(n, to_light), 0.0)) + shine, 1.0);
}
