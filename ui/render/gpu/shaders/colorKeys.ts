/*
 * Makes a screen or a range of brightness clear, or takes a screen's tint out of what remains. The
 * keys turn a distance from the key into a share to keep and multiply the alpha that came in by
 * it, so what was clear stays clear. `keylight` and `lumaKey` do this in their first pass and
 * soften the alpha in two more, told apart by `u_direction`. `spillSuppressor` changes colour
 * only.
 */
import { colourEffect, glEffect, pixelEffect } from './glsl'
import { HUE_DISTANCE } from './qualifiers'

/**
 * Reads `u_keyColor`, so it fits only shaders with that parameter. With a green key, (0.2, 0.8,
 * 0.4) at amount 0.5 loses 0.4 of green and gets 0.235 back on every channel: (0.435, 0.635,
 * 0.635).
 */
const DESPILLED = `
// Without the light that a screen throws on people: no more of its channel than of the others, and with all of the
// amount no more than their mean, which also dulls what is yellow by itself.
vec3 despilled(vec3 c, float amount) {
  vec3 key = u_keyColor;
  int screen = key.g > key.r && key.g > key.b ? 1 : key.b > key.r ? 2 : 0;
  float one = c[(screen + 1) % 3];
  float other = c[(screen + 2) % 3];
  float most = mix(max(one, other), (one + other) / 2.0, max(0.0, 2.0 * amount - 1.0));
  float spill = max(0.0, c[screen] - most) * min(1.0, 2.0 * amount);
  c[screen] -= spill;
  // As bright as before: edges would get a dark line.
  return c + spill * vec3(0.299, 0.587, 0.114)[screen];
}
`

/**
 * The distance leaves out the first part of `ycc`. With the defaults the matte is 0 up to 0.2,
 * half at 0.225 and 1 from 0.25. Choke bends only what lies between: 0.5 becomes 0.177 at choke
 * 0.5 and 0.823 at -0.5. Output mode 0 gives the keyed picture, 1 the matte as opaque grey, 2 the
 * matte times the picture's own alpha.
 */
const chromaKey = glEffect('ultraKey', {
  keyColor: [0, 1, 0],
  tolerance: 0.4,
  softness: 0.1,
  spillSuppression: 0.5,
  matteChoke: 0,
  matteSoften: 0,
  matteContrast: 1,
  outputMode: 0,
})`${DESPILLED}
float inner() { return 0.5 * u_tolerance; }
float outer() { return inner() + 0.5 * u_softness; }
float away(vec3 c) { return distance(ycc(c).yz, ycc(u_keyColor).yz); }
float matteOf(vec3 c) { return smoothstep(inner(), max(outer(), inner() + 0.00001), away(c)); }
float matteAt(float x, float y) { return matteOf(texture(u_texture, v_texCoord + vec2(x, y)).rgb); }
void main() {
  vec4 c = texture(u_texture, v_texCoord);
  float matte = matteOf(c.rgb);
  matte = u_matteChoke > 0.0
    ? pow(matte, 1.0 + 3.0 * u_matteChoke)
    : 1.0 - pow(1.0 - matte, 1.0 - 3.0 * u_matteChoke);
  matte = pow(matte, max(0.1, u_matteContrast));
  if (u_matteSoften > 0.01) {
    float o = 3.0 * u_matteSoften * u_scale / u_resolution.x;
    float around = matteAt(o, 0.0) + matteAt(-o, 0.0) + matteAt(0.0, o) + matteAt(0.0, -o);
    // Inwards only: outside there is nothing but the key colour.
    matte = min(matte, (matte + around) / 5.0);
  }
  c.rgb = despilled(c.rgb, u_spillSuppression);
  float alpha = c.a * matte;
  if (u_outputMode < 0.5) fragColor = alpha > 0.0 ? vec4(c.rgb, alpha) : vec4(0.0);
  else fragColor = vec4(vec3(u_outputMode < 1.5 ? matte : alpha), 1.0);
}`

/** A pass for the key, then one each way that softens its edge. */
const WITH_FEATHER = { multiPass: true, passCount: 3 }
/**
 * A feather of 1.5 takes two pixels each way, with weights 1, 1 and 0.5, so the width grows
 * without jumps. Places outside the picture are left out of the weights as well, or its borders
 * would fade.
 */
const FEATHERED = `
vec4 feathered(vec4 c) {
  int radius = int(ceil(u_edgeFeather));
  vec2 texel = (u_direction == 1 ? vec2(1.0, 0.0) : vec2(0.0, 1.0)) / u_resolution;
  vec4 sum = vec4(0.0);
  float weights = 0.0;
  for (int i = -radius; i <= radius; i++) {
    vec2 at = v_texCoord + float(i) * texel;
    if (any(lessThan(at, vec2(0.0))) || any(greaterThan(at, vec2(1.0)))) continue;
    // On a small copy the outermost pixels count a part only.
    float weight = min(1.0, u_edgeFeather + 1.0 - abs(float(i)));
    sum += weighed(texture(u_texture, at)) * weight;
    weights += weight;
  }
  return softened(c, mean(sum, max(weights, 1.0)));
}
`

/**
 * The early return matters: keying again in the later passes would multiply the alpha once more.
 * With the defaults, `away` of 0.45 keeps half. At softness 0 the middle case can't be reached, so
 * nothing is divided by zero.
 */
const keylight = pixelEffect(
  'keylight',
  { keyColor: [0, 1, 0], tolerance: 40, softness: 10, spillSuppression: 50, edgeFeather: 1 },
  HUE_DISTANCE + FEATHERED + DESPILLED,
  WITH_FEATHER,
)`
  if (u_direction > 0) {
    fragColor = feathered(c);
    return;
  }
  vec3 hsl = rgbToHsl(c.rgb);
  vec3 key = rgbToHsl(u_keyColor);
  float away = length(vec2(4.0 * hueDistance(hsl.x, key.x), seenSaturation(hsl) - seenSaturation(key)));
  float edge = u_tolerance / 100.0;
  float soft = u_softness / 100.0;
  float keep = away < edge ? 0.0 : away < edge + soft ? (away - edge) / soft : 1.0;
  fragColor = vec4(despilled(c.rgb, u_spillSuppression / 100.0), c.a * keep);`

/**
 * Distances are divided by the square root of 3, so black to white is 1. For pure green `most` is
 * 0.424: a share of 0.15 hardly changes, to 0.148, but 1 ends at 0.414. A grey key gets 2,
 * practically no limit. Thinning lowers only pixels that are partly clear.
 */
const colorKey = glEffect('colorKey', { keyColor: [0, 1, 0], tolerance: 15, edgeFeather: 2, edgeThin: 0 })`
// As far as it says, but from a bright colour never as far as to greys: people would go with it.
float reached(float share) {
  float grey = distance(u_keyColor, vec3(dot(u_keyColor, vec3(1.0 / 3.0)))) / 1.732;
  float most = mix(2.0, 0.9 * grey, smoothstep(0.05, 0.2, grey));
  return share / pow(1.0 + pow(share / most, 3.0), 1.0 / 3.0);
}
void main() {
  vec4 c = texture(u_texture, v_texCoord);
  float away = distance(c.rgb, u_keyColor) / 1.732;
  float edge = reached(u_tolerance / 100.0);
  float end = reached((u_tolerance + u_edgeFeather) / 100.0);
  float keep = away < edge ? 0.0 : away < end ? (away - edge) / (end - edge) : 1.0;
  if (keep > 0.0 && keep < 1.0) keep = max(0.0, keep - u_edgeThin / 10.0);
  fragColor = vec4(c.rgb, c.a * keep);
}`

/**
 * Type 0 removes what is bright, the other what is dark. With the defaults, brightness 98 is kept
 * whole, 128 by half, 143 by a quarter, and beyond 158 nothing is left.
 */
const lumaKey = pixelEffect(
  'lumaKey',
  { threshold: 128, tolerance: 30, keyType: 0, edgeFeather: 2 },
  FEATHERED,
  WITH_FEATHER,
)`
  if (u_direction > 0) {
    fragColor = feathered(c);
    return;
  }
  float above = 255.0 * luma(c.rgb) - u_threshold;
  if (u_keyType < 0.5) above = -above;
  float keep = above < -u_tolerance ? 0.0 : above < u_tolerance ? (above / u_tolerance + 1.0) / 2.0 : 1.0;
  fragColor = vec4(c.rgb, c.a * keep);`

/**
 * Turns the hue away from the key and dulls it, the more the closer it is. With the defaults, the
 * key's own hue turns by 45 degrees and loses half of its saturation; from a `hueDistance` of 1/6
 * on nothing changes. Greys are passed over, as they have no hue to turn.
 */
const spillSuppressor = colourEffect(
  'spill-suppressor',
  { keyColor: [0, 1, 0], suppressAmount: 50, colorBalance: 50 },
  HUE_DISTANCE,
)`
  vec3 hsl = rgbToHsl(c);
  float near = max(0.0, 1.0 - 6.0 * hueDistance(hsl.x, rgbToHsl(u_keyColor).x)) * u_suppressAmount / 100.0;
  if (near > 0.0 && hsl.y > 0.001)
    c = hslToRgb(vec3(fract(hsl.x + near * u_colorBalance / 200.0), hsl.y * (1.0 - near), hsl.z));`

export const colorKeyShaders = [chromaKey, keylight, colorKey, lumaKey, spillSuppressor]
