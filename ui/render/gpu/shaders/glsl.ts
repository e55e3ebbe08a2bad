import { FRAGMENT_HEAD } from '../programs'
import type { GlEffectDefinition, GlEffectUniform } from '../types'

/**
 * What every effect shader begins with: the picture, its size in pixels, how many of those there are for each pixel of
 * its full size, its time, what the first pass read, and the place in it.
 */
const HEAD = `${FRAGMENT_HEAD}
uniform vec2 u_resolution;
uniform float u_scale;
uniform float u_time;
uniform sampler2D u_before;
// What of the picture lies in the frame: its left and upper edge, width and height.
uniform vec4 u_inFrame;
// Likewise the frame that a title or composition has for itself; of a file all counts, also what is not seen.
uniform vec4 u_ownFrame;
vec2 placeInFrame() { return (v_texCoord - u_inFrame.xy) / u_inFrame.zw; }
vec2 fromFrame(vec2 place) { return u_inFrame.xy + place * u_inFrame.zw; }
// Where a clip is enlarged, its picture has more pixels than the film: effects reach further, not finer.
#define STRIDE max(1.0, u_scale)
`

const LUMA = `
float luma(vec3 c) { return dot(c, vec3(0.299, 0.587, 0.114)); }

/** Brightness, and how blue and how red a colour is around 0.5. */
vec3 ycc(vec3 c) {
  return vec3(luma(c), dot(c, vec3(-0.169, -0.331, 0.5)) + 0.5, dot(c, vec3(0.5, -0.419, -0.081)) + 0.5);
}
`

/** Hue in turns, saturation and lightness in 0..1. */
const HSL = `
vec3 rgbToHsl(vec3 c) {
  float top = max(c.r, max(c.g, c.b));
  float low = min(c.r, min(c.g, c.b));
  float l = (top + low) / 2.0;
  float d = top - low;
  if (d == 0.0) return vec3(0.0, 0.0, l);
  float s = l > 0.5 ? d / (2.0 - top - low) : d / (top + low);
  float h = top == c.r ? (c.g - c.b) / d + (c.g < c.b ? 6.0 : 0.0)
    : top == c.g ? (c.b - c.r) / d + 2.0
    : (c.r - c.g) / d + 4.0;
  return vec3(h / 6.0, s, l);
}

float hueChannel(float p, float q, float t) {
  t = t < 0.0 ? t + 1.0 : t > 1.0 ? t - 1.0 : t;
  if (t < 1.0 / 6.0) return p + 6.0 * (q - p) * t;
  if (t < 0.5) return q;
  if (t < 2.0 / 3.0) return p + 6.0 * (q - p) * (2.0 / 3.0 - t);
  return p;
}

vec3 hslToRgb(vec3 hsl) {
  float s = hsl.y;
  float l = hsl.z;
  if (s == 0.0) return vec3(l);
  float q = l < 0.5 ? l * (1.0 + s) : l + s - l * s;
  float p = 2.0 * l - q;
  return vec3(
    hueChannel(p, q, hsl.x + 1.0 / 3.0),
    hueChannel(p, q, hsl.x),
    hueChannel(p, q, hsl.x - 1.0 / 3.0)
  );
}

/** How far a colour is from the grey of its lightness; unlike its saturation it is small near black and white. */
float chroma(vec3 hsl) { return hsl.y * (1.0 - abs(2.0 * hsl.z - 1.0)); }

/** Greys have none, whatever hue a trace of noise gives them. */
float hasHue(vec3 hsl) { return smoothstep(0.01, 0.07, chroma(hsl)); }

/** The saturation that is seen: nearly black and nearly white are no strong colours. */
float seenSaturation(vec3 hsl) { return min(hsl.y, 3.0 * chroma(hsl)); }

/** The lightness after a change of -1 to 1. Nearly grey walls and faces would get a rash of their own noise. */
float lightened(vec3 hsl, float change) {
  float room = change < 0.0 ? 0.35 : 1.0 - hsl.z;
  return hsl.z * (1.0 + clamp(change, -1.0, 1.0) * smoothstep(0.0, 0.4, chroma(hsl)) * room);
}

/** With another lightness. The noise of dark and bright places is saturated: it would glare, so colours at most double. */
vec3 withLightness(vec3 hsl, float lightness) {
  vec3 lit = vec3(hsl.xy, clamp(lightness, 0.0, 1.0));
  lit.y *= min(1.0, 2.0 * chroma(hsl) / max(chroma(lit), 0.00001));
  return lit;
}
`

const noiseOf = (name: string, random: string) => `
float ${name}(vec2 at, float seed) {
  vec2 cell = floor(at) + seed;
  vec2 f = smoothstep(0.0, 1.0, fract(at));
  return mix(
    mix(${random}(cell), ${random}(cell + vec2(1.0, 0.0)), f.x),
    mix(${random}(cell + vec2(0.0, 1.0)), ${random}(cell + 1.0), f.x),
    f.y
  );
}
`

/** Numbers in [0, 1) that look random, always the same for a place; noise runs smoothly from one to the next. */
const RANDOM = `
float random(vec2 at) { return fract(sin(dot(at, vec2(127.1, 311.7))) * 43758.5453); }
/** Random enough that no rows or slants show over a whole picture. */
float fineRandom(vec2 at) {
  vec3 r = fract(0.1031 * at.xyx);
  r += dot(r, r.yzx + 33.33);
  return fract((r.x + r.y) * r.z);
}
${noiseOf('noise', 'random')}${noiseOf('fineNoise', 'fineRandom')}`

/** Two pictures as one: what is clear in the one must not darken the other. */
export const BLENDED = `
vec4 blended(vec4 a, vec4 b, float share) {
  float alpha = mix(a.a, b.a, share);
  return vec4(mix(a.rgb, b.rgb, alpha > 0.0 ? b.a * share / alpha : share), alpha);
}
`

/**
 * For sums of many places: what is transparent must not darken its surroundings. Nor between two pixels, where the
 * card would mix their colours as if both were there: `seen` looks at each by itself.
 */
const SUMS = `
vec4 weighed(vec4 c) { return vec4(c.rgb * c.a, c.a); }
vec4 mean(vec4 sum, float weights) { return vec4(sum.rgb / max(sum.a, 0.00001), sum.a / weights); }
/** A pixel with the softened matte around it: what that adds has the colour of what lies beside, not of the background. */
vec4 softened(vec4 c, vec4 around) {
  return vec4(around.a > c.a ? mix(around.rgb, c.rgb, c.a / around.a) : c.rgb, around.a);
}
vec4 seen(vec2 at) {
  vec4 c = texture(u_texture, at);
  if (c.a == 0.0 || c.a == 1.0) return c;
  vec2 pixel = at * u_resolution - 0.5;
  vec2 beyond = fract(pixel);
  vec4 sum = vec4(0.0);
  for (int i = 0; i < 4; i++) {
    ivec2 corner = ivec2(i % 2, i / 2);
    vec2 weight = mix(1.0 - beyond, beyond, vec2(corner));
    ivec2 place = clamp(ivec2(floor(pixel)) + corner, ivec2(0), ivec2(u_resolution) - 1);
    sum += weighed(texelFetch(u_texture, place, 0)) * weight.x * weight.y;
  }
  return mean(sum, 1.0);
}
/**
 * What lies around a place, across in the first pass and down in the second. Weights fall in a straight line to both
 * sides. A radius between two pixels counts too: a small copy of the picture then looks like the full one, and a
 * growing blur doesn't jump.
 */
vec4 blurred(vec2 at, int direction, float whole) {
  // What is very soft needs no look at each pixel.
  float radius = min(whole, 50.0);
  vec2 texel = (direction == 0 ? vec2(1.0, 0.0) : vec2(0.0, 1.0)) * whole / max(radius, 0.001) / u_resolution;
  int taps = int(ceil(radius));
  vec4 sum = vec4(0.0);
  float weights = 0.0;
  for (int i = -taps; i <= taps; i++) {
    float weight = 1.0 - abs(float(i)) / (radius + 1.0);
    sum += weighed(texture(u_texture, at + float(i) * texel)) * weight;
    weights += weight;
  }
  return mean(sum, weights);
}
`

/** The uniform `u_name` for each parameter of the same name; a list makes a vector. */
const uniformsOf = (defaults: Defaults): GlEffectUniform[] =>
  Object.entries(defaults).map(([paramName, value]) => ({
    name: `u_${paramName}`,
    paramName,
    type:
      typeof value === 'number'
        ? 'float'
        : value.length === 2
          ? 'vec2'
          : value.length === 3
            ? 'vec3'
            : 'float[]',
    default: value,
  }))

const GLSL_TYPES = { float: 'float', int: 'int', vec2: 'vec2', vec3: 'vec3' }

/** The declarations of a list of uniforms; float arrays are declared by their shader. */
const declare = (uniforms: readonly GlEffectUniform[]) =>
  uniforms
    .flatMap(({ name, type }) => (type === 'float[]' ? [] : `uniform ${GLSL_TYPES[type]} ${name};\n`))
    .join('')

type Defaults = Record<string, number | readonly number[]>
type Options = Pick<GlEffectDefinition, 'multiPass' | 'passCount' | 'textures' | 'isColourRule'>

/** An effect whose uniforms are named after its parameters; its shader follows. */
export const glEffect =
  (id: string, defaults: Defaults, options: Options = {}) =>
  (shader: TemplateStringsArray, ...values: unknown[]): GlEffectDefinition => {
    const uniforms = uniformsOf(defaults)
    const pass = options.multiPass ? 'uniform int u_direction;\n' : ''
    const head = `${HEAD}${pass}${LUMA}${HSL}${RANDOM}${BLENDED}${SUMS}${declare(uniforms)}`
    return { id, uniforms, fragmentShader: head + String.raw({ raw: shader }, ...values), ...options }
  }

/** An effect whose shader is one function: what follows makes `fragColor` of a pixel `c`. */
export const pixelEffect =
  (id: string, defaults: Defaults, functions = '', options: Options = {}) =>
  (body: TemplateStringsArray, ...values: unknown[]) =>
    glEffect(id, defaults, options)`${functions}
void main() {
  vec4 c = texture(u_texture, v_texCoord);
${String.raw({ raw: body }, ...values)}
}`

/** An effect that turns each pixel's colour `c` into another one, by the rule that follows. */
export const colourEffect =
  (id: string, defaults: Defaults, functions = '', options: Options = {}) =>
  (rule: TemplateStringsArray, ...values: unknown[]) =>
    glEffect(id, defaults, { isColourRule: true, ...options })`${functions}
void main() {
  vec4 pixel = texture(u_texture, v_texCoord);
  vec3 c = pixel.rgb;
  ${String.raw({ raw: rule }, ...values)}
  fragColor = vec4(clamp(c, 0.0, 1.0), pixel.a);
}`

export const TWO_PASSES = { multiPass: true, passCount: 2 }
