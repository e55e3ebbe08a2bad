/*
 * Blurs a picture evenly, along a line, around a centre or towards it, and sharpens it. The blurs
 * run twice, told apart by `u_direction`: for the last three, the first pass sums copies spread
 * far apart and the second smears that result across the gaps. Both passes must therefore work out
 * the same gap. Sharpening needs one pass over four neighbours.
 */
import { glEffect, pixelEffect, TWO_PASSES } from './glsl'

/**
 * Serves two effect ids at once, so a change here alters both.
 */
const BLUR = `
void main() { fragColor = blurred(v_texCoord, u_direction, clamp(u_radius, 0.0, 100.0 * STRIDE)); }`

/** Copies along a way would show at edges: a second pass smears each as far as the next one. */
const FILL = `
vec4 filled(vec2 gap) {
  vec4 sum = vec4(0.0);
  for (int i = -3; i <= 3; i++)
    sum += weighed(seen(v_texCoord + gap * float(i) / 4.0)) * (4.0 - abs(float(i)));
  return mean(sum, 16.0);
}
`

/**
 * The weights 1 to 8 and back to 1 add up to 64, and those of `filled` to 16; change a loop and
 * its divisor together. A distance of 80 puts copies 10 pixels apart, out to 70 on either side.
 */
const directionalBlur = pixelEffect('directional-blur', { angle: 0, distance: 10 }, FILL, TWO_PASSES)`
  vec2 gap = vec2(cos(radians(u_angle)), sin(radians(u_angle))) * u_distance / 8.0 / u_resolution;
  if (u_distance <= 0.0) fragColor = c;
  else if (u_direction == 1) fragColor = filled(gap);
  else {
    vec4 sum = vec4(0.0);
    for (int i = -7; i <= 7; i++)
      sum += weighed(seen(v_texCoord + gap * float(i))) * (8.0 - abs(float(i)));
    fragColor = mean(sum, 64.0);
  }`

/**
 * Copies lie on a straight line across the spoke, not on a true arc, and reach further the longer
 * the spoke is. `round` makes both axes equally long for the quarter turn and is divided out
 * afterwards. An `amount` of 100 reaches a tenth of the spoke each way.
 */
const radialBlur = pixelEffect('radial-blur', { amount: 10, centerX: 50, centerY: 50 }, FILL, TWO_PASSES)`
  vec2 round = vec2(u_resolution.x / u_resolution.y, 1.0);
  vec2 spoke = (v_texCoord - vec2(u_centerX, u_centerY) / 100.0) * round;
  vec2 arc = vec2(-spoke.y, spoke.x) / round * max(u_amount, 0.0) / 100.0 * 0.1;
  if (u_direction == 1) {
    fragColor = filled(arc / 16.0);
    return;
  }
  vec4 sum = vec4(0.0);
  float weights = 0.0;
  for (int i = -16; i <= 16; i++) {
    float t = float(i) / 16.0;
    float weight = 1.0 - abs(t);
    sum += weighed(seen(v_texCoord + arc * t)) * weight;
    weights += weight;
  }
  fragColor = mean(sum, weights);`

/**
 * Copies run from the pixel towards the centre only, with weights falling from 1 to 0.5.
 */
const zoomBlur = pixelEffect('zoom-blur', { amount: 10, centerX: 50, centerY: 50 }, FILL, TWO_PASSES)`
  vec2 way = (v_texCoord - vec2(u_centerX, u_centerY) / 100.0) * max(u_amount, 0.0) / 100.0 * 0.1;
  if (u_direction == 1) {
    fragColor = filled(way / 20.0);
    return;
  }
  vec4 sum = vec4(0.0);
  float weights = 0.0;
  for (int i = 0; i <= 20; i++) {
    float t = float(i) / 20.0;
    float weight = 1.0 - t / 2.0;
    sum += weighed(seen(v_texCoord - way * t)) * weight;
    weights += weight;
  }
  fragColor = mean(sum, weights);`

/**
 * Adds what sets a pixel apart from its neighbours: 0.6 among four opaque ones of 0.5 gives an
 * edge of 0.4, and an `amount` of 50 makes it 0.8. Transparent neighbours count for nothing, as
 * their colour isn't seen.
 */
const sharpen = pixelEffect('sharpen', { amount: 0, radius: 1 })`
  vec2 away = u_radius / u_resolution;
  vec3 edge = vec3(0.0);
  for (int i = 0; i < 4; i++) {
    vec2 side = vec2[](vec2(1, 0), vec2(-1, 0), vec2(0, 1), vec2(0, -1))[i];
    vec4 neighbour = texture(u_texture, v_texCoord + side * away);
    edge += (c.rgb - neighbour.rgb) * neighbour.a;
  }
  // Between two pixels lies but a part of the further one, so that less than a pixel stands out too much.
  float part = max(min(u_radius, 1.0), 0.001) / max(min(u_radius / u_scale, 1.0), 0.001);
  fragColor = vec4(clamp(c.rgb + edge * part * u_amount / 100.0, 0.0, 1.0), c.a);`

export const sharpnessShaders = [
  glEffect('blur', { radius: 5 }, TWO_PASSES)`${BLUR}`,
  glEffect('gaussianBlur', { radius: 5 }, TWO_PASSES)`${BLUR}`,
  directionalBlur,
  radialBlur,
  zoomBlur,
  sharpen,
]
