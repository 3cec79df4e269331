#version 120
// Flames that run over the surface and leave black smoke where they go out.

uniform vec3 FireColor1, FireColor2;  // of the hot core and of the tips
uniform vec3 Offset;                  // moves on from frame to frame
uniform float Scale;                  // units of the noise in one of the link, times five
uniform float Extent;                 // 1: flames everywhere; 0: smoke only
uniform sampler3D sampler3d;
varying vec3 Place, Position, Normal;

void main() {
  vec3 at = 0.2 * Scale * Place + Offset;
  vec4 field = texture3D(sampler3d, at) * vec4(4.0, 8.0, 16.0, 32.0) - 1.0;
  field = texture3D(sampler3d, at + 0.15 * field.yzx + 0.5 * Offset.yzx) * vec4(4.0, 8.0, 16.0, 32.0) - 1.0;
  float flame = field.x + 0.5 * field.y + 0.35 * field.z + 0.2 * field.w;
  float facing = abs(dot(normalize(Normal), normalize(-Position)));
  float heat = Extent + 1.1 * flame - 0.55 * (1.0 - facing);
  vec3 smoke = vec3(0.05, 0.04, 0.04) + 0.05 * facing;
  vec3 colour = mix(smoke, FireColor2, smoothstep(0.1, 0.45, heat));
  colour = mix(colour, FireColor1 * 1.25, smoothstep(0.4, 0.9, heat));
  colour += vec3(0.5, 0.5, 0.4) * smoothstep(0.9, 1.4, heat);
  gl_FragColor = vec4(colour, 1.0);
}
