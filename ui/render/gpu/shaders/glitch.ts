/*
 * These effects disturb the picture as a bad signal or a lens would, mostly by reading each pixel
 * from a shifted place. Four of them share `split`, which reads red, green and blue at three
 * places and weighs them by alpha. Offsets are given in pixels and divided by the resolution just
 * before reading. Blocks and lens bending use `seen` directly, so that clear pixels do not darken
 * their neighbours.
 */
import { glEffect, pixelEffect } from './glsl'

/** Red from one side, blue from the other. Where only one of them is there, what lies below is seen through the others. */
const SPLIT = `
vec4 split(vec2 at, vec2 offset) {
  vec4 red = weighed(seen(at - offset));
  vec4 c = weighed(seen(at));
  vec4 blue = weighed(seen(at + offset));
  float alpha = max((red.a + c.a + blue.a) / 3.0, max(c.g, max(red.r, blue.b)));
  return mean(vec4(red.r, c.g, blue.b, alpha), 1.0);
}
`

/**
 * The offset goes to both sides: 3 pixels at an intensity of 50 put red and blue 1.5 pixels away
 * from green, 3 from each other.
 */
const chromaticAberration = pixelEffect(
  'chromaticAberration',
  { offsetX: 3, offsetY: 0, intensity: 100 },
  SPLIT,
)`
  fragColor = split(v_texCoord, vec2(u_offsetX, u_offsetY) * u_intensity / 100.0 / u_resolution);`

/**
 * An angle of 0 splits sideways. A negative amount counts as none; to swap the sides, turn the
 * angle by 180.
 */
const rgbSplit = pixelEffect('rgbSplit', { amount: 10, angle: 0 }, SPLIT)`
  float angle = radians(u_angle);
  fragColor = split(v_texCoord, vec2(cos(angle), sin(angle)) * max(u_amount, 0.0) / u_resolution);`

/**
 * Rows are counted in the full picture, so a copy at a quarter of the size averages 4 rows for
 * each pixel and keeps the same lines. With a gap of 2, row 0 is a line and row 1 is not. Only
 * lines jump sideways; all rows of one gap share the jump, which changes ten times per unit of
 * u_time.
 */
const glitchScanlines = glEffect('glitchScanlines', {
  intensity: 50,
  scanlineGap: 2,
  scanlineOpacity: 30,
  displacement: 10,
  rgbSplit: 5,
})`${SPLIT}
float hash(vec2 at) { return fract(sin(dot(at, vec2(12.9898, 78.233))) * 43758.5453); }
void main() {
  float strength = u_intensity / 100.0;
  vec2 shift = vec2(strength / u_resolution.x, 0.0);
  float gap = max(u_scanlineGap, 1.0);
  // A pixel of a small copy stands for several rows of the full picture.
  int rows = clamp(int(round(1.0 / u_scale)), 1, 4);
  vec4 sum = vec4(0.0);
  for (int i = 0; i < rows; i++) {
    float row = floor((floor(v_texCoord.y * u_resolution.y) + (float(i) + 0.5) / float(rows)) / u_scale);
    float isLine = mod(row, gap) < max(1.0, gap / 2.0) ? 1.0 : 0.0;
    float jump = hash(vec2(floor(row / gap) + floor(u_time * 10.0 + 0.001), 1.0)) - 0.5;
    vec2 at = v_texCoord + shift * jump * u_displacement * isLine;
    vec4 c = split(at, shift * u_rgbSplit);
    float noise = (hash(at + u_time) - 0.5) * 0.05 * strength;
    sum += weighed(vec4(clamp(c.rgb * (1.0 - u_scanlineOpacity / 100.0 * strength * isLine) + noise, 0.0, 1.0), c.a));
  }
  fragColor = mean(sum, float(rows));
}`

/**
 * Blocks grow from one full-size pixel to an eighth of the shorter side: with 1080 pixels, 50
 * gives 68 and 100 gives 135. An amount of 0 reads the pixel's own place.
 */
const pixelate = pixelEffect('pixelate', { amount: 0 })`
  vec2 full = u_resolution / u_scale;
  vec2 block = (1.0 + (min(full.x, full.y) / 8.0 - 1.0) * u_amount / 100.0) / full;
  vec2 middle = (floor(v_texCoord / block) + 0.5) * block;
  fragColor = seen(u_amount > 0.0 ? middle : v_texCoord);`

/**
 * `bent` returns by what factor a distance changes, and divides by its share, so that must stay
 * above 0. Dividing by fit makes the factor 1 at the corners, or in reverse at the nearest edge.
 * At 70 degrees it is about 0.87 in the middle, which enlarges it. The limit of 150 keeps half the
 * angle well below 90, where the tangent has no bound.
 */
const opticsCompensation = glEffect('optics-compensation', { fieldOfView: 70, reverse: 0 })`
float bent(float share) {
  float angle = radians(clamp(u_fieldOfView, 1.0, 150.0) / 2.0);
  return (u_reverse > 0.5 ? atan(share * tan(angle)) : tan(share * angle)) / share;
}
void main() {
  vec2 reach = u_resolution * u_ownFrame.zw / 2.0;
  vec2 spoke = (v_texCoord - u_ownFrame.xy) * u_resolution - reach;
  float far = length(reach);
  // Always up to the frame's edge: to the nearest point of it, or to its corners.
  float fit = bent(u_reverse > 0.5 ? min(reach.x, reach.y) / far : 1.0);
  float pull = any(greaterThan(abs(spoke), reach)) ? 1.0 : bent(max(length(spoke) / far, 0.001)) / fit;
  fragColor = seen(v_texCoord + spoke * (pull - 1.0) / u_resolution);
}`

/**
 * The picture has 20 bands that draw a new number twice per unit of u_time. A tracking error of 10
 * lowers the limit to 0.95, so about one band in 20 slips. The second wave uses the x already bent
 * by the first, so their order matters.
 */
const vhs = pixelEffect(
  'vhs',
  { distortion: 30, noiseIntensity: 20, colorBleed: 40, trackingError: 10 },
  SPLIT,
)`
  float bend = u_distortion / 100.0;
  float slip = random(floor(vec2(v_texCoord.y * 20.0, u_time * 2.0)));
  vec2 at = v_texCoord;
  if (slip >= 0.98 - 0.3 * u_trackingError / 100.0) at.x += bend * 0.05;
  at.x += sin(v_texCoord.y * 200.0 + u_time * 10.0) * bend * 0.002;
  at.y += sin(at.x * 100.0 + u_time * 5.0) * bend * 0.001;

  vec2 bleed = vec2(u_colorBleed / 100.0 * 0.005, 0.0);
  c = split(at, -bleed);
  // On a small copy noise is weaker, and neighbouring lines melt into one shade.
  float grain = (2.0 * random(at * u_resolution + 100.0 * u_time) - 1.0) * min(u_scale, 1.0);
  c.rgb += grain * u_noiseIntensity / 100.0 * 0.15;
  float line = 0.5 + 0.5 * sin(at.y * u_resolution.y * 3.14159) * clamp(2.0 * u_scale - 1.0, 0.0, 1.0);
  c.rgb *= 1.0 - bend * 0.15 * (1.0 - line);
  fragColor = vec4(clamp(c.rgb, 0.0, 1.0), c.a);`

export const glitchShaders = [
  chromaticAberration,
  rgbSplit,
  glitchScanlines,
  vhs,
  pixelate,
  opticsCompensation,
]
