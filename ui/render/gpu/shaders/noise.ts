/*
 * Draws layered simplex noise and either shows it alone or mixes it with the picture. The
 * processor shuffles the numbers 0 to 255 once for each pattern and stores them as rows of a
 * texture; the shader reads its random order from there. `octaves` sums ever finer layers, and for
 * the dynamic kinds it runs twice beforehand to bend the place that the main sum reads. Contrast,
 * brightness, overflow and inversion then follow in this order.
 */
import type { EffectParams } from '@/common/effects'
import { permutationOf } from '@/common/noise'
import type { GlEffectDefinition, TexturePixels } from '../types'
import { glEffect } from './glsl'

/**
 * This number is the limit of the shader's loop and also sets the layout of the texture: with two
 * rows for each octave, the bending patterns start at row 40. `SEEDS` has to have exactly this
 * length.
 */
const MOST_OCTAVES = 20
/** Each octave is a blend of two patterns that take turns. */
const SEEDS = Array.from({ length: MOST_OCTAVES }, (_, octave) => octave)
/** What bends the dynamic kinds has two octaves for each direction. */
const BENDING_SEEDS = [100, 101, 200, 201]

/**
 * Only the last seed is kept. While it stays the same, changes of evolution, scale or colour get
 * the same object back and nothing is shuffled again.
 */
let kept: { seed: number; orders: TexturePixels } | null = null

/** A row of bytes for each pattern, so that it is the same noise on every card. */
function ordersOf({ randomSeed }: EffectParams): TexturePixels {
  // A missing seed counts as 0, and fractions are cut off: 3.7 gives the same noise as 3.
  const seed = Math.trunc(Number(randomSeed ?? 0))
  if (kept?.seed !== seed) {
    // Each entry makes two neighbouring rows, so octave k reads rows 2k and 2k + 1. 20 octaves and
    // 4 bending seeds give 48 rows.
    const seeds = [...SEEDS, ...BENDING_SEEDS].flatMap((own) => [seed + own, seed + own + 5000])
    const data = new Uint8ClampedArray(256 * seeds.length * 4)
    for (const [row, own] of seeds.entries()) {
      const order = permutationOf(own)
      // Only the red byte of each texel is filled, because `order` reads nothing else.
      for (let i = 0; i < 256; i++) data[(row * 256 + i) * 4] = order[i]!
    }
    kept = { seed, orders: { width: 256, height: seeds.length, data } }
  }
  return kept!.orders
}

/**
 * Evolution turns between the two patterns of an octave by cosine and sine, so their common
 * strength stays even; at phase 0 the second is skipped. With a scale of 100 the first octave has
 * a frequency of 0.005, about 200 pixels for a cell, and at a sub scaling of 200 the next has
 * 0.01. Octaves finer than a pixel add their weight but no pattern, so contrast does not jump.
 * Kind 5 keeps the strongest octave instead of a sum and is therefore not divided by the weights.
 */
const clouds = glEffect(
  'fractalNoise',
  {
    fractalType: 0,
    contrast: 50,
    brightness: 50,
    complexity: 4,
    evolution: 0,
    offset: [0, 0],
    rotation: 0,
    subInfluence: 50,
    subScaling: 200,
    subRotation: 0,
    overflow: 0,
    invert: 0,
    blendingMode: 0,
  },
  { textures: [{ name: 'u_orders', make: ordersOf }] },
)`
uniform sampler2D u_orders;
uniform float u_size;

int order(int row, int at) { return int(texelFetch(u_orders, ivec2(at & 255, row), 0).r * 255.0 + 0.5); }

const vec2 GRADIENTS[8] = vec2[](
  vec2(1, 1), vec2(-1, 1), vec2(1, -1), vec2(-1, -1), vec2(1, 0), vec2(-1, 0), vec2(0, 1), vec2(0, -1)
);
float corner(int gradient, vec2 away) {
  float falloff = max(0.5 - dot(away, away), 0.0);
  falloff *= falloff;
  return falloff * falloff * dot(GRADIENTS[gradient & 7], away);
}

const float SKEW = 0.3660254037844386;
const float UNSKEW = 0.21132486540518713;
float simplex(int row, vec2 at) {
  vec2 cell = floor(at + (at.x + at.y) * SKEW);
  vec2 away = at - cell + (cell.x + cell.y) * UNSKEW;
  ivec2 next = away.x > away.y ? ivec2(1, 0) : ivec2(0, 1);
  ivec2 c = ivec2(cell) & 255;
  return 70.0 * (
    corner(order(row, c.x + order(row, c.y)), away)
    + corner(order(row, c.x + next.x + order(row, c.y + next.y)), away - vec2(next) + UNSKEW)
    + corner(order(row, c.x + 1 + order(row, c.y + 1)), away - 1.0 + 2.0 * UNSKEW)
  );
}

/** The sum of all octaves, and of their weights. */
vec2 octaves(vec2 at, float count, int row, int kind, vec2 bend) {
  float first = max(u_size, 0.1) * 0.00005 / u_scale;
  float f = first;
  float weight = 1.0;
  vec2 sum = vec2(0.0);
  for (int k = 0; k < ${MOST_OCTAVES}; k++, row += 2) {
    if (float(k) >= count) break;
    sum.y += weight;
    // Finer than pixels it is but a grey.
    if (f < 1.0) {
      float phase = u_evolution * (1.3 + float(k) * 0.7);
      float turn = radians(u_rotation + float(k) * (u_subRotation + 37.0));
      vec2 place = mat2(cos(turn), sin(turn), -sin(turn), cos(turn)) * at * f + bend * f / first;
      float n = cos(phase) * simplex(row, place);
      if (phase != 0.0) n += sin(phase) * simplex(row + 1, place);
      if (kind == 5) sum.x = max(sum.x, abs(n));
      else sum.x += weight * (kind == 1 || kind == 2 ? abs(n) : kind == 6 ? 1.0 - abs(n) : n);
    }
    weight *= u_subInfluence / 100.0;
    f *= u_subScaling / 100.0;
  }
  return sum;
}

void main() {
  vec4 c = texture(u_texture, v_texCoord);
  vec2 at = v_texCoord * u_resolution - 0.5 + u_offset - u_resolution / 2.0;
  int kind = int(u_fractalType + 0.5);
  vec2 bend = vec2(0.0);
  if (kind == 3 || kind == 4) {
    const int FIRST = ${2 * MOST_OCTAVES};
    bend = vec2(octaves(at, 2.0, FIRST, 0, bend).x, octaves(at, 2.0, FIRST + 4, 0, bend).x);
    bend *= kind == 3 ? 0.35 : 1.2;
  }
  vec2 sum = octaves(at, max(u_complexity, 1.0), 0, kind, bend);
  float value = kind == 5 ? sum.x : sum.x / max(sum.y, 0.00001);
  if (kind == 2 || kind == 6) value *= value;
  if (kind == 0 || kind == 3 || kind == 4) value = (value + 1.0) / 2.0;
  value = (value - 0.5) * u_contrast / 50.0 + 0.5 + (u_brightness - 50.0) / 100.0;
  value = u_overflow > 1.5 ? fract(value) : u_overflow > 0.5 ? smoothstep(0.0, 1.0, value) : clamp(value, 0.0, 1.0);
  if (u_invert > 0.5) value = 1.0 - value;
  if (u_blendingMode < 0.5) fragColor = vec4(vec3(value), 1.0);
  else if (u_blendingMode < 1.5) fragColor = vec4(c.rgb + value * (1.0 - c.rgb), c.a);
  else if (u_blendingMode < 2.5) fragColor = vec4(c.rgb * value, c.a);
  else fragColor = vec4(min(c.rgb + value, 1.0), c.a);
}`

/** Clouds, smoke and stone. The name of its own scale is taken by that of the picture. */
export const fractalNoise: GlEffectDefinition = {
  ...clouds,
  uniforms: [...clouds.uniforms, { name: 'u_size', paramName: 'scale', type: 'float', default: 100 }],
}
