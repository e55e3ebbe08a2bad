/*
 * Three effects that shrink, grow or soften a matte, each in two passes. The choker looks for the
 * lowest or highest alpha in a small disc, and its second pass continues from the result of the
 * first. The other two are built by `softMatte`: it blurs across, then down, and applies their own
 * formula only after the second blur, since shaping a matte that is blurred in one direction would
 * treat its edges unequally. Where blurring or growing adds to the matte, the colour is taken from
 * the neighbours.
 */
import { glEffect, TWO_PASSES } from './glsl'

/** The first pass goes as far as 5 pixels, the second the rest of the way. */
const simpleChoker = glEffect('simpleChoker', { chokeAmount: 0 }, TWO_PASSES)`
vec4 reached(vec4 c, vec4 other, bool isEmpty) {
  if (u_chokeAmount > 0.0 ? other.a >= c.a : other.a <= c.a) return c;
  return vec4(isEmpty ? other.rgb : c.rgb, other.a);
}
void main() {
  vec4 c = texture(u_texture, v_texCoord);
  // Where a matte grows, what a key had cleared comes back. What was clear from the start has no colour to come back:
  // it takes that of what lies beside it.
  bool isEmpty = c.a < 0.002 && max(c.r, max(c.g, c.b)) < 0.002;
  float amount = abs(u_chokeAmount) / STRIDE;
  float reach = clamp(u_direction == 0 ? amount : amount - 5.0, 0.0, 5.0);
  float whole = floor(reach);
  int radius = int(ceil(reach));
  // On a small copy the way ends between two pixels: the further one counts a part only.
  vec4 near = c;
  vec4 far = c;
  for (int y = -radius; y <= radius; y++) {
    for (int x = -radius; x <= radius; x++) {
      int away = x * x + y * y;
      if (away > radius * radius) continue;
      vec4 other = texture(u_texture, v_texCoord + vec2(x, y) * STRIDE / u_resolution);
      far = reached(far, other, isEmpty);
      if (float(away) <= whole * whole) near = reached(near, other, isEmpty);
    }
  }
  fragColor = blended(near, far, reach - whole);
}`

/** A matte blurred in one direction for each pass, then shaped by `finish` once. */
const softMatte = (id: string, defaults: Record<string, number>, softness: string, finish: string) =>
  glEffect(id, defaults, TWO_PASSES)`
// Raises or lowers what is half there most; what is all there or all gone stays so.
float shifted(float alpha, float amount) {
  return amount > 0.0 ? alpha * (1.0 + amount) : 1.0 - (1.0 - alpha) * (1.0 - amount);
}
void main() {
  vec4 c = texture(u_texture, v_texCoord);
  float softness = ${softness};
  vec2 texel = (u_direction == 0 ? vec2(1.0, 0.0) : vec2(0.0, 1.0)) / u_resolution;
  if (softness > 0.1) {
    int radius = int(ceil(softness));
    vec4 sum = vec4(0.0);
    float weights = 0.0;
    for (int i = -radius; i <= radius; i++) {
      float away = float(i) / softness;
      float weight = exp(-2.0 * away * away);
      sum += weighed(texture(u_texture, v_texCoord + float(i) * texel)) * weight;
      weights += weight;
    }
    c = softened(c, mean(sum, weights));
  }
  if (u_direction == 1) {
    ${finish}
  }
  fragColor = vec4(c.rgb, clamp(c.a, 0.0, 1.0));
}`

/**
 * A choke of 100 needs an edge 10 full-size pixels soft, as the threshold can only move within
 * what is soft. With a choke of 50 and the default of 50 for grey levels, alpha is stretched from
 * 0.475..0.975 to 0..1, so positive values shrink the matte. The least edge of 0.001 keeps both
 * limits apart.
 */
const matteChoker = softMatte(
  'matteChoker',
  { geometricSoftness: 1, choke: 0, grayLevelSoftness: 50 },
  // As far as the edge shall go, its matte has to be soft.
  'max(u_geometricSoftness, abs(u_choke) / 10.0 * u_scale)',
  `
    float edge = max(u_grayLevelSoftness / 200.0, 0.001);
    float middle = 0.5 + 0.45 * u_choke / 100.0;
    c.a = smoothstep(max(middle - edge, 0.0), min(middle + edge, 1.0), c.a);`,
)

/**
 * Two blurs in a row add up as squares, so 2 and 1 are done as a single one of about 2.24.
 * Positive contrast steepens alpha around 0.5: at 100, 0.75 becomes 1. Negative contrast pulls it
 * to the middle, at -100 to about 0.56, while the factor c.a * (1.0 - c.a) holds 0 and 1 in place.
 * The shift comes last and works on the finished edge.
 */
const refineEdge = softMatte(
  'refineEdge',
  { smooth: 2, feather: 1, contrast: 0, shiftEdge: 0 },
  'length(vec2(u_smooth, u_feather))',
  `
    float contrast = u_contrast / 100.0;
    if (contrast > 0.0) c.a = clamp((c.a - 0.5) * (1.0 + contrast) + 0.5, 0.0, 1.0);
    else c.a += (c.a - 0.5) * contrast * 4.0 * c.a * (1.0 - c.a);
    c.a = shifted(c.a, u_shiftEdge / 100.0);`,
)

export const matteShaders = [simpleChoker, matteChoker, refineEdge]
