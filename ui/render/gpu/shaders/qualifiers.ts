/*
 * Selects colours by hue, saturation and lightness, and corrects them by the strength of that
 * selection or shows it as a grey picture. Both effects share the selecting code, which reads the
 * three centres and three ranges straight from uniforms, so each must declare these six parameters
 * under the same names. Softness is handed over instead, because each effect derives it
 * differently.
 */
import { pixelEffect } from './glsl'

/** How far two places on the colour wheel are apart, in turns of at most a half. */
export const HUE_DISTANCE = `
float hueDistance(float a, float b) {
  float d = abs(a - b);
  return min(d, 1.0 - d);
}
`

/**
 * Hue wraps around: with the centre at 350 degrees, a hue of 10 is 20 away and lies within a range
 * of 30. The added 0.001 keeps the two edges of `smoothstep` apart when softness is 0, where its
 * result would be undefined. In `shifted`, a light of 0.2 with a change of 0.5 becomes 0.45 if
 * `most` is 0.5, but 0.6 if it is 1.
 */
const SELECTION = `${HUE_DISTANCE}
vec3 selected(vec3 range, vec3 softness, vec3 away) {
  return 1.0 - smoothstep(range, range + softness + 0.001, away);
}
// Hue in degrees, the rest in percent. Saturation counts as it is seen, between the largest and the smallest channel:
// by its own number a pale forehead has more of it than an orange suit.
float selection(vec3 hsl, vec3 softness) {
  vec3 center = vec3(u_centerHue, u_centerSat, u_centerLum);
  vec3 range = vec3(u_hueRange, u_satRange, u_lumRange);
  vec3 away = vec3(
    hueDistance(hsl.x, center.x / 360.0) * 360.0,
    abs(chroma(hsl) - chroma(center / 100.0)) * 100.0,
    abs(100.0 * hsl.z - center.z)
  );
  vec3 inside = selected(range, softness, away);
  // Greys are taken with all hues, or where greys are asked for.
  float greys = range.x >= 180.0 || center.y < 10.0 ? 1.0 : 0.0;
  // The hue of what is nearly grey is noise: a pale sky would be taken in blocks.
  return mix(greys, inside.x, smoothstep(0.0, 0.15, chroma(hsl))) * inside.y * inside.z;
}
// What is nearly black or white keeps its shades.
float shifted(float light, float change, float most) {
  return light + change * min(most, change < 0.0 ? light : 1.0 - light);
}
`

/**
 * The mask scales the size of each change, so half a mask with a shift of 60 degrees turns the hue
 * by 30. A `soften` of 20 means 12 degrees for hue and 6 percent for the rest.
 */
const hslSecondary = pixelEffect(
  'hslSecondary',
  {
    centerHue: 0,
    hueRange: 30,
    centerSat: 50,
    satRange: 100,
    centerLum: 50,
    lumRange: 100,
    soften: 20,
    invert: 0,
    showMask: 0,
    hueShift: 0,
    saturation: 0,
    lightness: 0,
  },
  SELECTION,
  { isColourRule: true },
)`
  vec3 hsl = rgbToHsl(c.rgb);
  float mask = selection(hsl, vec3(60.0, 30.0, 30.0) * u_soften / 100.0);
  if (u_invert > 0.5) mask = 1.0 - mask;
  hsl.x = fract(hsl.x + mask * u_hueShift / 360.0);
  hsl.y = clamp(hsl.y * (1.0 + mask * u_saturation / 100.0), 0.0, 1.0);
  hsl = withLightness(hsl, shifted(hsl.z, mask * u_lightness / 100.0, 0.5));
  fragColor = vec4(u_showMask > 0.5 ? vec3(mask) : hslToRgb(hsl), c.a);`

/**
 * Corrects the colour in full and then mixes it with the old one by the mask, so partly selected
 * pixels don't pass through the hues between. A `denoise` of 0.4 drops mask values below 0.2 and
 * fills those above 0.3, before any inverting.
 */
const hslQualifier = pixelEffect(
  'hslQualifier',
  {
    centerHue: 0,
    centerSat: 50,
    centerLum: 50,
    hueRange: 30,
    satRange: 30,
    lumRange: 30,
    hueSoftness: 10,
    satSoftness: 10,
    lumSoftness: 10,
    denoise: 0,
    invert: 0,
    showKey: 0,
    corrHue: 0,
    corrSat: 0,
    corrLum: 0,
  },
  SELECTION,
  { isColourRule: true },
)`
  vec3 hsl = rgbToHsl(c.rgb);
  float mask = selection(hsl, vec3(u_hueSoftness, u_satSoftness, u_lumSoftness));
  if (u_denoise > 0.0) mask = smoothstep(u_denoise * 0.5, u_denoise * 0.5 + 0.1, mask);
  if (u_invert > 0.5) mask = 1.0 - mask;
  hsl.x = fract(hsl.x + u_corrHue / 360.0);
  hsl.y = clamp(hsl.y * (1.0 + u_corrSat / 100.0), 0.0, 1.0);
  vec3 corrected = hslToRgb(withLightness(hsl, shifted(hsl.z, u_corrLum / 100.0, 1.0)));
  fragColor = vec4(u_showKey > 0.5 ? vec3(mask) : mix(c.rgb, corrected, mask), c.a);`

export const qualifierShaders = [hslSecondary, hslQualifier]
