/*
 * Holds the basic colour corrections, each of which turns one colour into another without looking
 * at neighbours. Several ids can share one shader: `alias` copies a definition and renames its
 * parameters, so a change to a shader's GLSL reaches its aliases too. The hue ranges for
 * `selectiveHsl` are worked out in TypeScript when the module loads and written into its GLSL as
 * numbers.
 */
import type { GlEffectDefinition } from '../types'
import { colourEffect } from './glsl'

/** Another effect of the same shader, with parameters of its own. */
function alias(
  of: GlEffectDefinition,
  id: string,
  parameters: [paramName: string, value: number][],
): GlEffectDefinition {
  // Matched by position: `parameters` needs an entry for each uniform, in the order of the
  // original, even for those without use. A missing one throws when the module loads.
  const uniforms = of.uniforms.map((uniform, i) => {
    const [paramName, value] = parameters[i]!
    return { ...uniform, paramName, default: value }
  })
  return { ...of, id, uniforms }
}

/**
 * By 2, a tone of 0.5 goes to 0.667 and 1 stays 1; by 0.5 it is plain scaling.
 */
const SPREAD = `
/** Brings tones further from 0, but none beyond 1, or nearer to it: at every value there is a picture. */
vec3 spread(vec3 tones, float by) { return tones * by / (1.0 + max(by - 1.0, 0.0) * abs(tones)); }`

/**
 * Both factors are 1 at 0, which changes nothing. Brightness 100 spreads by 8 from black, contrast
 * 100 by 4 from middle grey, where 0.75 becomes 0.9.
 */
const brightnessContrast = colourEffect('brightnessContrast', { brightness: 0, contrast: 0 }, SPREAD)`
  c = spread(c, exp2(u_brightness * 0.03));
  c = 0.5 + 0.5 * spread(2.0 * c - 1.0, exp2(u_contrast * 0.02));`

const saturation = colourEffect('saturation', { saturation: 0 })`
  c = mix(vec3(luma(c)), c, 1.0 + u_saturation / 100.0);`

const hueSaturation = colourEffect('hue-saturation', {
  masterHue: 0,
  masterSaturation: 0,
  masterLightness: 0,
})`
  vec3 hsl = rgbToHsl(c);
  hsl.x = fract(hsl.x + u_masterHue / 360.0);
  hsl.y = clamp(hsl.y * (1.0 + u_masterSaturation / 100.0), 0.0, 1.0);
  c = hslToRgb(withLightness(hsl, hsl.z + u_masterLightness / 200.0));`

const invert = colourEffect('invert', { amount: 100 })`
  c = mix(c, 1.0 - c, u_amount / 100.0);`

const sepia = colourEffect('sepia', { intensity: 100 })`
  vec3 brown = vec3(
    dot(c, vec3(0.393, 0.769, 0.189)),
    dot(c, vec3(0.349, 0.686, 0.168)),
    dot(c, vec3(0.272, 0.534, 0.131))
  );
  c = mix(c, brown, u_intensity / 100.0);`

/**
 * Each whole step of exposure doubles the light before gamma: 0.25 at exposure 1 and gamma 2
 * becomes 0.5, then 0.707.
 */
const exposure = colourEffect('exposure', { exposure: 0, gamma: 1 })`
  c = pow(c * exp2(u_exposure), vec3(1.0 / max(u_gamma, 0.1)));`

// The palest picture is still one.
const fade = colourEffect('fade', { amount: 0 })`
  c = mix(c, vec3(1.0), u_amount / 100.0 * (1.0 - 0.3 * u_amount / 100.0));`

const channelMixer = colourEffect('channel-mixer', {
  redRed: 100,
  redGreen: 0,
  redBlue: 0,
  greenRed: 0,
  greenGreen: 100,
  greenBlue: 0,
  blueRed: 0,
  blueGreen: 0,
  blueBlue: 100,
})`
  c = vec3(
    dot(c, vec3(u_redRed, u_redGreen, u_redBlue)),
    dot(c, vec3(u_greenRed, u_greenGreen, u_greenBlue)),
    dot(c, vec3(u_blueRed, u_blueGreen, u_blueBlue))
  ) / 100.0;`

/**
 * With black at 55, white at 205 and gamma 2, a value of 130 becomes 0.5 and then 0.707. The clamp
 * has to come before `pow`, which is undefined for negative numbers. Equal black and white points
 * give a hard step instead of a division by zero.
 */
const levels = colourEffect('levels', {
  inputBlack: 0,
  inputWhite: 255,
  gamma: 1,
  outputBlack: 0,
  outputWhite: 255,
})`
  float range = max((u_inputWhite - u_inputBlack) / 255.0, 0.001);
  c = clamp((c - u_inputBlack / 255.0) / range, 0.0, 1.0);
  c = pow(c, vec3(1.0 / max(u_gamma, 0.01)));
  c = mix(vec3(u_outputBlack / 255.0), vec3(u_outputWhite / 255.0), c);`

/** Where each range has its middle, in degrees; it ends softly at the middles of its neighbours. */
const HUE_RANGES = {
  hslRot: 0,
  hslOrange: 30,
  hslGelb: 60,
  hslGruen: 120,
  hslCyan: 180,
  hslBlau: 240,
  hslViolett: 285,
  hslMagenta: 330,
}
/**
 * The table must stay sorted by degrees, as neighbours are found by index.
 */
const HUES = Object.entries(HUE_RANGES)

/**
 * The ends of the table meet across 360: `hslRot` reaches down to 330 - 360 = -30. Since a range
 * falls off exactly as its neighbour rises, the weights add up to 1 at every hue.
 */
const weighed = HUES.map(([name, centre], i) => {
  const below = centre - (HUES[i - 1]?.[1] ?? HUES.at(-1)![1] - 360)
  const above = (HUES[i + 1]?.[1] ?? 360) - centre
  // GLSL ES doesn't turn integers into floats by itself, hence the added `.0`; so the table can
  // hold whole degrees only.
  return `u_${name} * inRange(360.0 * hsl.x, ${centre}.0, ${below}.0, ${above}.0)`
})

/**
 * The shorter way round, with its sign: hue 350 is -10 from centre 0 and falls off by `below`.
 */
const IN_RANGE = `
float inRange(float hue, float centre, float below, float above) {
  float away = mod(hue - centre + 180.0, 360.0) - 180.0;
  return 1.0 - smoothstep(0.0, away < 0.0 ? below : above, abs(away));
}`

/**
 * Changes of overlapping ranges add up, the custom one on top with 30 degrees each way. Lightness
 * is worked out first, from the untouched colour and before `hasHue` scales the change.
 */
const selectiveHsl = colourEffect(
  'selectiveHsl',
  {
    ...Object.fromEntries(HUES.map(([name]) => [name, [0, 0, 0]])),
    hslCustom: [0, 0, 0],
    customHueCenter: 0,
  },
  IN_RANGE,
)`
  vec3 hsl = rgbToHsl(c);
  vec3 change = u_hslCustom * inRange(360.0 * hsl.x, 360.0 * u_customHueCenter, 30.0, 30.0)
    + ${weighed.join('\n    + ')};
  float lightness = lightened(hsl, change.z / 100.0);
  change *= hasHue(hsl);
  hsl.x = fract(hsl.x + change.x / 360.0);
  hsl.y = clamp(hsl.y * (1.0 + change.y / 100.0), 0.0, 1.0);
  c = hslToRgb(withLightness(hsl, lightness));`

export const basicColorShaders: GlEffectDefinition[] = [
  brightnessContrast,
  alias(brightnessContrast, 'brightness', [
    ['amount', 100],
    ['_unused_contrast', 0],
  ]),
  alias(brightnessContrast, 'contrast', [
    ['_unused_brightness', 0],
    ['amount', 100],
  ]),
  saturation,
  alias(saturation, 'grayscale', [['amount', -100]]),
  invert,
  sepia,
  exposure,
  fade,
  hueSaturation,
  { ...hueSaturation, id: 'hueSaturation' },
  alias(hueSaturation, 'hueRotate', [
    ['angle', 0],
    ['_unused_sat', 0],
    ['_unused_lum', 0],
  ]),
  channelMixer,
  levels,
  selectiveHsl,
]
