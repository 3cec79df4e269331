#version 120
// A drawing: two flat tones, a spot of light and a black outline.

uniform vec3 DiffuseColor, PhongColor;
uniform float Edge;   // cosine where the light tone ends
uniform float Phong;  // cosine where the spot ends
varying vec3 Place, Position, Normal;

float step_at(float edge, float x) {
  float soft = max(fwidth(x), 1e-4);
  return smoothstep(edge - soft, edge + soft, x);
}

void main() {
  vec4 light = gl_LightSource[0].position;
  vec3 n = normalize(Normal), to_eye = normalize(-Position), to_light = normalize(light.xyz - light.w * Position);
  vec3 colour = DiffuseColor * mix(0.55, 1.0, step_at(Edge, dot(n, to_light)));
  colour = mix(colour, PhongColor, step_at(Phong, dot(reflect(-to_light, n), to_eye)));
  gl_FragColor = vec4(colour * step_at(0.28, dot(n, to_eye)), 1.0);
}
