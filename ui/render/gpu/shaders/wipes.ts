import { pixelEffect } from './glsl'

// Soft edges travel all the way through, so that a wipe begins with the whole picture and ends with nothing of it, or
// the other way round. The sharpest is a pixel wide: a slanted one would have steps otherwise.

const linearWipe = pixelEffect('linearWipe', { angle: 0, transition: 50, feather: 10 })`
  vec2 way = vec2(cos(radians(u_angle)), sin(radians(u_angle)));
  vec2 size = u_resolution * u_inFrame.zw;
  vec2 reach = way * size;
  float feather = max(u_feather, 1.0);
  float passed = u_transition / 100.0 * (abs(reach.x) + abs(reach.y) + feather);
  float at = dot(placeInFrame() * size, way) - min(reach.x, 0.0) - min(reach.y, 0.0);
  fragColor = vec4(c.rgb, c.a * clamp((at - passed) / feather + 1.0, 0.0, 1.0));`

const radialWipe = pixelEffect('radialWipe', {
  startAngle: 0,
  completion: 50,
  feather: 5,
  center: [0.5, 0.5],
})`
  vec2 spoke = (v_texCoord - u_center) * u_resolution;
  float feather = max(radians(u_feather), 1.0 / max(length(spoke), 1.0));
  float left = (1.0 - u_completion / 100.0) * (6.28318 + feather);
  float angle = mod(atan(spoke.y, spoke.x) - radians(u_startAngle), 6.28318);
  fragColor = vec4(c.rgb, c.a * clamp((left - angle) / feather, 0.0, 1.0));`

/** What is left of a part that vanishes at a moment between 0 and 1. */
const LEFT = `
float left(float moment, float feather) {
  feather = max(feather, 0.00001);
  float t = mix(-feather, 1.0 + feather, u_transition / 100.0);
  return smoothstep(t - feather, t + feather, moment);
}
`

const blockDissolve = pixelEffect(
  'blockDissolve',
  { blockWidth: 20, blockHeight: 20, transition: 50, feather: 0 },
  LEFT,
)`
  vec2 block = floor(v_texCoord * u_resolution / max(vec2(u_blockWidth, u_blockHeight), 1.0));
  fragColor = vec4(c.rgb, c.a * left(random(block), u_feather / u_resolution.y));`

const venetianBlinds = pixelEffect(
  'venetianBlinds',
  { direction: 0, width: 40, transition: 50, feather: 2 },
  LEFT,
)`
  vec2 at = v_texCoord * u_resolution;
  float width = max(u_width, 1.0);
  float inBlind = mod(u_direction < 0.5 ? at.y : at.x, width) / width;
  fragColor = vec4(c.rgb, c.a * left(inBlind, u_feather / width));`

export const wipeShaders = [linearWipe, radialWipe, blockDissolve, venetianBlinds]
