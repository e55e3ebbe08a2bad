/*
 * Corrections of tone and colour, each a short rule that rewrites `c`; the surrounding shader
 * limits the result to 0..1 and keeps alpha. Most need only the pixel's own colour. Skin
 * protection also reads the same place in an earlier picture and mixes that colour back in.
 */
import { colourEffect } from './glsl'

/**
 * The range between a black and a white point is stretched to 0..1. White at 100 puts the white
 * point at 0.5, so 0.5 becomes 1; blacks at 100 lift 0 to about 0.33. The range never gets smaller
 * than 0.01, which avoids dividing by zero.
 */
const whitesBlacks = colourEffect('whitesBlacks', { white: 0, blacks: 0 })`
  float black = -u_blacks / 200.0;
  c = (c - black) / max(1.0 - u_white / 200.0 - black, 0.01);`

/**
 * Contrast counts in doublings: 100 doubles the distance from the pivot and -100 halves it. The
 * pivot itself stays.
 */
const contrastPivot = colourEffect('contrastPivot', { contrast: 0, pivot: 0.5 })`
  c = (c - u_pivot) * exp2(u_contrast / 100.0) + u_pivot;`

const temperature = colourEffect('temperature', { temperature: 0, tint: 0 })`
  // White has no more red or blue to gain: with all of its green it would turn yellow or cyan.
  float warmth = u_temperature / 100.0;
  c *= 1.0 + vec3(0.3 * warmth, -0.075 * abs(warmth), -0.3 * warmth);
  c *= 1.0 + u_tint / 100.0 * vec3(-0.05, 0.15, -0.05);`

const ORIGINAL = `
uniform sampler2D u_original;
uniform int u_hasOriginal;`

/**
 * The result depends on a second picture and not on `c` alone, so this must not count as a colour
 * rule. Without an original, both colours are the same and nothing changes. At a softness of 0.5
 * the ellipse of skin colours has half axes of 0.125 and 0.1; very dark and very bright pixels are
 * left out.
 */
const skinToneProtect = colourEffect('skinToneProtect', { protection: 0.7, softness: 0.5 }, ORIGINAL, {
  isColourRule: false,
  textures: [{ name: 'u_original', make: (_, { original }) => original }],
})`
  vec3 before = u_hasOriginal == 1 ? texture(u_original, v_texCoord).rgb : c;
  vec3 tone = ycc(before);
  vec2 away = (tone.yz - vec2(0.4, 0.6)) / (vec2(0.1, 0.08) + vec2(0.05, 0.04) * u_softness);
  float skin = (1.0 - smoothstep(0.8, 1.4, dot(away, away)))
    * smoothstep(0.1, 0.25, tone.x) * (1.0 - smoothstep(0.75, 0.95, tone.x));
  c = mix(c, before, skin * u_protection);`

const TONE_CURVES = `
vec3 filmic(vec3 x) {
  return clamp(x * (2.51 * x + 0.03) / (x * (2.43 * x + 0.59) + 0.14), 0.0, 1.0);
}
/** Paper white at 1 leaves room for what is brighter, up to the brightest. */
vec3 rolledOff(vec3 x, float white) { return x * (1.0 + x / (white * white)) / (1.0 + x); }
// The curve of SMPTE ST 2084.
vec3 nitsOfPq(vec3 code) {
  vec3 p = pow(clamp(code, 0.0, 1.0), vec3(1.0 / 78.84375));
  vec3 light = max(p - 0.8359375, 0.0) / (18.8515625 - 18.6875 * p);
  return 10000.0 * pow(light, vec3(1.0 / 0.1593017578125));
}`

/**
 * Mode 0 reads PQ codes, 1 is a plain power, 2 rolls off and 3 is filmic. With the defaults white
 * is about 4.93, and `rolledOff` takes exactly that value to 1.
 */
const hdrTonemap = colourEffect(
  'hdrTonemap',
  { maxNits: 1000, paperWhite: 203, exposure: 0, toneMapMode: 3 },
  TONE_CURVES,
)`
  float white = u_maxNits / u_paperWhite;
  // Codes of PQ become light, and that becomes codes for the screen.
  if (u_toneMapMode < 0.5)
    c = pow(rolledOff(nitsOfPq(c) / u_paperWhite * exp2(u_exposure), white), vec3(1.0 / 2.2));
  else {
    c *= exp2(u_exposure);
    c = u_toneMapMode < 1.5 ? pow(c, vec3(1.0 / 1.2)) : u_toneMapMode < 2.5 ? rolledOff(c, white) : filmic(c);
  }`

export const gradingShaders = [whitesBlacks, contrastPivot, temperature, skinToneProtect, hdrTonemap]
