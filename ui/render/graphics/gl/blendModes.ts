/*
 * Turns one blend mode into the source text of a shader function `blend(src, dst, index)`. Three
 * tables hold the formulas as text, sorted by what they work on: single channels, whole colours or
 * whole pixels with their alpha; `blendFunction` looks the mode up and wraps its formula to fit.
 * Both pixels arrive multiplied by their alpha, so channel and colour formulas get them divided by
 * it first, and `mixed` then weighs the result by both alphas. A mode in none of the tables is
 * laid plainly over the frame.
 */
import type { BlendMode } from '@/common/graphics'

/** Each channel by itself; the same rules as on the processor, in the language of shaders. */
const CHANNELS: Partial<Record<BlendMode, string>> = {
  darken: 'min(s, b)',
  multiply: 's * b',
  colorBurn: 'colorBurn(s, b)',
  classicColorBurn: 's <= EPS ? 0.0 : 1.0 - (1.0 - b) / s',
  linearBurn: 's + b - 1.0',
  add: 's + b',
  lighten: 'max(s, b)',
  screen: 's + b - s * b',
  colorDodge: 'colorDodge(s, b)',
  classicColorDodge: 's >= 1.0 - EPS ? 1.0 : b / (1.0 - s)',
  linearDodge: 's + b',
  overlay: 'hardLight(b, s)',
  softLight: 'softLight(s, b)',
  hardLight: 'hardLight(s, b)',
  linearLight: 'b + 2.0 * s - 1.0',
  vividLight: 's <= 0.5 ? colorBurn(2.0 * s, b) : colorDodge(2.0 * s - 1.0, b)',
  pinLight: 's < 0.5 ? min(b, 2.0 * s) : max(b, 2.0 * s - 1.0)',
  hardMix: 's + b >= 0.998 ? 1.0 : 0.0',
  difference: 'abs(b - s)',
  classicDifference: 'abs(b - s)',
  exclusion: 'b + s - 2.0 * b * s',
  subtract: 'b - s',
  divide: 's <= EPS ? 1.0 : b / s',
}

/**
 * Formulas that need all three channels at once. The two comparisons take `b` when the luminances
 * lie within 2e-5 of each other, so rounding noise does not decide a tie.
 */
const COLOURS: Partial<Record<BlendMode, string>> = {
  darkerColor: 'lum(s) < lum(b) - 2e-5 ? s : b',
  lighterColor: 'lum(s) > lum(b) + 2e-5 ? s : b',
  hue: 'setLum(setSat(s, sat(b)), lum(b))',
  saturation: 'setLum(setSat(b, sat(s)), lum(b))',
  color: 'setLum(s, lum(b))',
  luminosity: 'setLum(b, lum(s))',
}

/**
 * These return the finished pixel and bypass `mixed`, so they must deal with alpha themselves.
 * With `alphaAdd`, two edges of alpha 0.5 add up to 1, where `over` would give 0.75.
 */
const PIXELS: Partial<Record<BlendMode, string>> = {
  dissolve: 'dissolve(src, dst, index)',
  dancingDissolve: 'dissolve(src, dst, index)',
  stencilAlpha: 'dst * src.a',
  silhouetteAlpha: 'dst * (1.0 - src.a)',
  stencilLuma: 'dst * clamp(lum(src.rgb), 0.0, 1.0)',
  silhouetteLuma: 'dst * (1.0 - clamp(lum(src.rgb), 0.0, 1.0))',
  alphaAdd: 'vec4(straight(over(src, dst)), 1.0) * clamp(src.a + dst.a, 0.0, 1.0)',
  luminescentPremul: 'clamp(src + dst, 0.0, 1.0)',
}

/**
 * In `mixed` the three terms are layer alone, both together and frame alone: alphas of 0.5 and 0.5
 * weigh them 0.25, 0.25 and 0.25, giving alpha 0.75. `dst.rgb` there is not multiplied by `dst.a`
 * again, since it already is. The noise of `dissolve` is below 1, so alpha 1 shows at each pixel
 * and alpha 0 at none.
 */
const HELPERS = `
const float EPS = 1e-6;

float lum(vec3 c) { return dot(c, vec3(0.3, 0.59, 0.11)); }
float sat(vec3 c) { return max(c.r, max(c.g, c.b)) - min(c.r, min(c.g, c.b)); }
vec3 straight(vec4 c) { return c.a > 0.0 ? c.rgb / c.a : vec3(0.0); }

vec3 setLum(vec3 c, float wanted) {
  c += wanted - lum(c);
  float l = lum(c);
  float low = min(c.r, min(c.g, c.b));
  float high = max(c.r, max(c.g, c.b));
  if (low < 0.0) c = l + (c - l) * l / (l - low);
  if (high > 1.0) c = l + (c - l) * (1.0 - l) / (high - l);
  return c;
}
vec3 setSat(vec3 c, float wanted) {
  float low = min(c.r, min(c.g, c.b));
  float range = sat(c);
  return range > 0.0 ? (c - low) * wanted / range : vec3(0.0);
}

float colorBurn(float s, float b) { return b >= 1.0 ? 1.0 : s <= 0.0 ? 0.0 : 1.0 - min(1.0, (1.0 - b) / s); }
float colorDodge(float s, float b) { return b <= 0.0 ? 0.0 : s >= 1.0 ? 1.0 : min(1.0, b / (1.0 - s)); }
float hardLight(float s, float b) { return s <= 0.5 ? 2.0 * s * b : b + 2.0 * s - 1.0 - b * (2.0 * s - 1.0); }
float softLight(float s, float b) {
  if (s <= 0.5) return b - (1.0 - 2.0 * s) * b * (1.0 - b);
  float lifted = b <= 0.25 ? ((16.0 * b - 12.0) * b + 4.0) * b : sqrt(b);
  return b + (2.0 * s - 1.0) * (lifted - b);
}

vec4 mixed(vec4 src, vec4 dst, vec3 color) {
  vec3 rgb = src.a * (1.0 - dst.a) * straight(src) + src.a * dst.a * color + (1.0 - src.a) * dst.rgb;
  return clamp(vec4(rgb, src.a + dst.a * (1.0 - src.a)), 0.0, 1.0);
}
vec4 over(vec4 src, vec4 dst) { return mixed(src, dst, clamp(straight(src), 0.0, 1.0)); }

uint hashBits(uint n) {
  uint h = n ^ 0x9E3779B9u;
  h = (h ^ (h >> 16)) * 0x85EBCA6Bu;
  h = (h ^ (h >> 13)) * 0xC2B2AE35u;
  return h ^ (h >> 16);
}
// The same seed as on the processor, which works it out with 53 bits.
uint pixelSeed(uint i) {
  uint h = hashBits(i);
  if (h == 0u) return i;
  return i + ((h & 1u) == 1u && h < 0x80000200u ? h >> 1 : (h >> 1) - 1u);
}
vec4 dissolve(vec4 src, vec4 dst, uint index) {
  float noise = float(hashBits(pixelSeed(index)) >> 8) / 16777216.0;
  return noise < src.a ? over(vec4(straight(src), 1.0), dst) : dst;
}`

/** The functions of one mode only: a program of all of them takes twenty times as long. */
export function blendFunction(mode: BlendMode): string {
  const channel = CHANNELS[mode]
  const colour = COLOURS[mode]
  const pixel = PIXELS[mode]
  // The clamp catches formulas that leave the range: `add` of 0.7 and 0.6 gives 1.3 and becomes 1.
  // Without a channel formula this text is useless, and the return below leaves it out.
  const each = `float channel(float s, float b) { return clamp(${channel}, 0.0, 1.0); }`
  // No mode stands in two tables, so the order of these tests does not matter; a mode added to two
  // would silently take the first.
  const body = pixel
    ? `return ${pixel};`
    : colour
      ? `vec3 s = straight(src); vec3 b = straight(dst); return mixed(src, dst, ${colour});`
      : channel
        ? `vec3 s = straight(src); vec3 b = straight(dst);
           return mixed(src, dst, vec3(channel(s.r, b.r), channel(s.g, b.g), channel(s.b, b.b)));`
        : 'return over(src, dst);'
  // The order matters, as GLSL wants a function declared before it is called.
  return `${HELPERS}
${channel ? each : ''}
vec4 blend(vec4 src, vec4 dst, uint index) { ${body} }`
}
