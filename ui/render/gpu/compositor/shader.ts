/**
 * Builds the GLSL text of one fragment shader that lays up to eight textures over each other in a
 * single draw, index 0 lowest. For each pixel and layer, main finds the rectangle's coverage, maps
 * the pixel into the placed picture, samples and adjusts it, and mixes it over the colour gathered
 * so far; overlay light comes last and so also falls on the layers below. The helper strings are
 * joined in order of dependence, since GLSL needs a function declared before its use. MOST_LAYERS
 * sizes the uniform arrays, the branches of layerAt and the loop, which keeps them in step.
 */
export const MOST_LAYERS = 8

/** b lies under s. */
const BLEND_FUNCTIONS = `
vec3 overlayed(vec3 b, vec3 s) {
  return mix(2.0 * b * s, 1.0 - 2.0 * (1.0 - b) * (1.0 - s), step(0.5, b));
}
vec3 softLit(vec3 b, vec3 s) {
  vec3 darker = b - (1.0 - 2.0 * s) * b * (1.0 - b);
  vec3 lighter = b + (2.0 * s - 1.0) * (sqrt(b) - b);
  return mix(darker, lighter, step(0.5, s));
}
vec3 blend(vec3 b, vec3 s, int mode) {
  if (mode == 1) return b * s;
  if (mode == 2) return 1.0 - (1.0 - b) * (1.0 - s);
  if (mode == 3) return overlayed(b, s);
  if (mode == 5) return abs(b - s);
  if (mode == 6) return softLit(b, s);
  return s;
}
vec3 mixed(vec3 b, vec3 s, int mode, float a) {
  // Added light is a share of the clip's: the sum may reach white before the clip covers all.
  return mode == 4 ? min(b + a * s, 1.0) : mix(b, blend(b, s, mode), a);
}`

/** The "color" mode of the web's compositing rules: hue and saturation of one, luminosity of the other. */
const TINT_FUNCTIONS = `
float lum(vec3 c) { return dot(c, vec3(0.3, 0.59, 0.11)); }
vec3 tinted(vec3 tint, vec3 base) {
  vec3 c = tint + (lum(base) - lum(tint));
  float l = lum(c);
  float low = min(c.r, min(c.g, c.b));
  float high = max(c.r, max(c.g, c.b));
  if (low < 0.0) c = l + (c - l) * l / max(l - low, 0.00001);
  if (high > 1.0) c = l + (c - l) * (1.0 - l) / max(high - l, 0.00001);
  return c;
}
vec3 screened(vec3 base, vec3 light, float amount) {
  return mix(base, 1.0 - (1.0 - base) * (1.0 - light), clamp(amount, 0.0, 1.0));
}`

/** Samplers of an array can only be named by constants. */
const SAMPLE = `
vec4 layerAt(int i, vec2 at) {
${Array.from({ length: MOST_LAYERS - 1 }, (_, i) => `  if (i == ${i}) return texture(u_layers[${i}], at);`).join('\n')}
  return texture(u_layers[${MOST_LAYERS - 1}], at);
}`

/**
 * Rotation in contentAt happens in pixels, since turning shares of a wide output would skew the
 * picture. With no turn and a box of centre 0.5 and size 0.5, p.x = 0.75 gives 0.25 / 0.5 + 0.5 =
 * 1, the picture's right edge. In coverage, max(low, …) keeps the bounds of clamp in order when
 * the radius exceeds half the rectangle. The blur takes nine samples per axis from -2 to 2
 * deviations and divides by their summed weights, so brightness holds whether one axis or both are
 * blurred. Adjustment runs contrast, saturation, sepia, brightness, and clamps only at the end.
 */
const PICTURE = `
float coverage(vec2 p, vec4 rect, float radius) {
  if (p.x < rect.x || p.x > rect.z || p.y < rect.y || p.y > rect.w) return 0.0;
  if (radius <= 0.0) return 1.0;
  vec2 low = rect.xy * u_resolution + radius;
  vec2 high = max(low, rect.zw * u_resolution - radius);
  vec2 q = p * u_resolution;
  return 1.0 - smoothstep(radius - 0.75, radius + 0.75, distance(q, clamp(q, low, high)));
}
vec2 contentAt(vec2 p, vec4 box, float turn) {
  vec2 d = (p - box.xy) * u_resolution;
  float c = cos(-turn);
  float s = sin(-turn);
  d = vec2(c * d.x - s * d.y, s * d.x + c * d.y) / u_resolution;
  return d / max(box.zw, vec2(0.00001)) + 0.5;
}
vec4 pictureAt(int i, vec2 at, vec4 blur) {
  vec4 picture = layerAt(i, at);
  if (blur.x > 0.0 || blur.y > 0.0) {
    vec4 sum = vec4(0.0);
    float weights = 0.0;
    for (int k = -4; k <= 4; k++) {
      float f = float(k) / 2.0;
      float weight = exp(-f * f / 2.0);
      if (blur.x > 0.0) { sum += weight * layerAt(i, at + vec2(blur.x * f, 0.0)); weights += weight; }
      if (blur.y > 0.0) { sum += weight * layerAt(i, at + vec2(0.0, blur.y * f)); weights += weight; }
    }
    picture = sum / max(weights, 0.00001);
  }
  if (blur.z != 0.0 || blur.w != 0.0) {
    vec4 before = layerAt(i, at - blur.zw);
    vec4 behind = layerAt(i, at + blur.zw);
    picture = vec4(before.r, picture.g, behind.b, max(picture.a, max(before.a, behind.a)));
  }
  // Layers come with their colours multiplied by alpha: where they are scaled, clear pixels would darken their edges.
  return vec4(picture.rgb / max(picture.a, 0.00001), picture.a);
}
vec3 adjusted(vec3 c, vec4 color) {
  c = (c - 0.5) * color.w + 0.5;
  c = mix(vec3(dot(c, vec3(0.2126, 0.7152, 0.0722))), c, color.y);
  vec3 sepia = vec3(dot(c, vec3(0.393, 0.769, 0.189)), dot(c, vec3(0.349, 0.686, 0.168)), dot(c, vec3(0.272, 0.534, 0.131)));
  return clamp(mix(c, sepia, color.z) * color.x, 0.0, 1.0);
}`

/**
 * The leak's band centre, 2 * phase - 0.5, travels from -0.5 to 1.5, so it starts and ends outside
 * the picture. At phase 0.5 the centre is 0.5; a pixel at s = 0.8 is 0.3 away, halfway through the
 * second stretch, so it gets an even mix of c2 and c1 at opacity 0.9. The burn divides distance by
 * that of the farthest corner, then by its radius, whose floor of 0.0001 prevents division by
 * zero. Past the last stop mix would run below zero, hence max(0.0, …). The returned cover lets
 * main raise alpha, so light also shows where the layers are clear.
 */
const LIGHT = `
vec4 bandAt(int i, float d) {
  if (d < 0.18) return vec4(mix(u_ovC3[i], u_ovC2[i], d / 0.18), mix(1.0, 0.95, d / 0.18));
  if (d < 0.42) return vec4(mix(u_ovC2[i], u_ovC1[i], (d - 0.18) / 0.24), mix(0.95, 0.85, (d - 0.18) / 0.24));
  return vec4(u_ovC1[i], d < 0.66 ? mix(0.85, 0.0, (d - 0.42) / 0.24) : 0.0);
}
float leak(int i, vec2 p, inout vec3 color) {
  vec4 P = u_ovP[i];
  int way = int(round(P.w));
  float s = way == 0 ? p.x : way == 1 ? 1.0 - p.x : way == 2 ? p.y : 1.0 - p.y;
  vec4 band = bandAt(i, abs(s - (2.0 * P.x - 0.5)));
  color = screened(color, band.rgb, band.a * P.y);
  color = screened(color, u_ovC3[i], P.z);
  return max(band.a * P.y, P.z);
}
float burn(int i, vec2 p, inout vec3 color) {
  vec4 Q = u_ovQ[i];
  vec4 O = u_ovO[i];
  float r = max(Q.w, 0.0001);
  float t = distance(p, O.xy) / length(max(O.xy, 1.0 - O.xy)) / r;
  vec4 first = t < 0.3 ? vec4(mix(u_ovC3[i], u_ovC2[i], t / 0.3), mix(1.0, 0.95, t / 0.3))
    : t < 0.65 ? vec4(mix(u_ovC2[i], u_ovC1[i], (t - 0.3) / 0.35), mix(0.95, 0.85, (t - 0.3) / 0.35))
    : vec4(u_ovC1[i], max(0.0, mix(0.85, 0.0, (t - 0.65) / 0.35)));
  float t2 = length((p - O.zw) * u_resolution) / length(max(O.zw, 1.0 - O.zw) * u_resolution) / r;
  vec4 second = t2 < 0.35 ? vec4(mix(u_ovC2[i], u_ovC1[i], t2 / 0.35), mix(0.9, 0.6, t2 / 0.35))
    : vec4(u_ovC1[i], max(0.0, mix(0.6, 0.0, (t2 - 0.35) / 0.25)));
  color = screened(color, first.rgb, first.a * Q.x);
  color = screened(color, second.rgb, second.a * Q.y);
  color = screened(color, u_ovC3[i], u_ovP[i].z);
  return max(first.a * Q.x, u_ovP[i].z);
}
float light(int i, vec2 p, inout vec3 color) {
  float cover = 0.0;
  if (u_ovKind[i] == 1) cover = leak(i, p, color);
  else if (u_ovKind[i] == 2) cover = burn(i, p, color);
  else if (u_ovKind[i] == 3) {
    cover = u_ovQ[i].z;
    color = mix(color, u_ovC1[i], clamp(cover, 0.0, 1.0));
  }
  vec4 tint = u_tint[i];
  if (tint.a > 0.0) {
    color = mix(color, tinted(tint.rgb, color), tint.a);
    color = screened(color, tint.rgb, 0.25);
    cover = max(cover, tint.a);
  }
  return cover;
}`

/**
 * Entries are a type and a name; the template adds the size, so 'vec4 u_rect' becomes an array of
 * eight with one element per layer. Whoever sets these uniforms must use the same names and types.
 * u_blur packs two things: x and y are the blur's deviations, z and w the offset between red and
 * blue. In main, a layer's alpha fills only what is still clear: two layers of 0.5 give 0.5 + 0.5
 * * 0.5 = 0.75.
 */
const VALUES = [
  ...['float u_opacities', 'int u_blendModes', 'vec4 u_rect', 'float u_rectR', 'vec4 u_box', 'float u_rot'],
  ...['vec4 u_color', 'vec4 u_blur', 'int u_ovKind', 'vec3 u_ovC1', 'vec3 u_ovC2', 'vec3 u_ovC3'],
  ...['vec4 u_ovP', 'vec4 u_ovQ', 'vec4 u_ovO', 'vec4 u_tint'],
]

/** Puts all layers of a frame together in one pass. */
export const COMPOSITE_FRAGMENT = `#version 300 es
precision highp float;
precision highp int;
in vec2 v_texCoord;
out vec4 fragColor;
uniform sampler2D u_layers[${MOST_LAYERS}];
uniform int u_layerCount;
uniform vec2 u_resolution;
${VALUES.map((value) => `uniform ${value}[${MOST_LAYERS}];`).join('\n')}
${BLEND_FUNCTIONS}
${TINT_FUNCTIONS}
${SAMPLE}
${PICTURE}
${LIGHT}
void main() {
  vec2 p = v_texCoord;
  vec3 color = vec3(0.0);
  float alpha = 0.0;
  for (int i = 0; i < ${MOST_LAYERS}; i++) {
    if (i >= u_layerCount) break;
    float inside = coverage(p, u_rect[i], u_rectR[i]);
    vec2 at = contentAt(p, u_box[i], u_rot[i]);
    vec4 picture = pictureAt(i, at, u_blur[i]);
    float isContent = at.x >= 0.0 && at.x <= 1.0 && at.y >= 0.0 && at.y <= 1.0 ? 1.0 : 0.0;
    float a = picture.a * u_opacities[i] * inside * isContent;
    if (a > 0.001) {
      color = mixed(color, adjusted(picture.rgb, u_color[i]), u_blendModes[i], a);
      alpha += a * (1.0 - alpha);
    }
    if (inside > 0.5) alpha = max(alpha, clamp(light(i, p, color), 0.0, 1.0));
  }
  fragColor = vec4(color, alpha);
}`
