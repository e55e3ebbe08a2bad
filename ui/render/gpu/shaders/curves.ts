/*
 * Two colour effects work here on single pixels: one sends each channel through a table of 256
 * codes, the other moves hue, saturation and lightness by curves of twelve points. For the first,
 * points from the parameters are sorted, turned into tables on the processor and packed into one
 * small picture, which the shader reads twice. For the second, the points go to the shader as
 * plain lists, and a spline joins them there.
 */
import { curveTableValues, pixelTable } from '@/common/effects'
import type { Point } from '@/common/project'
import type { TexturePixels } from '../types'
import { colourEffect } from './glsl'

/**
 * The place of a name in this list is the byte of the texel it fills, so the order must stay: red,
 * green, blue, then the common curve in alpha, where the shader looks for it.
 */
const CHANNELS = ['redPoints', 'greenPoints', 'bluePoints', 'masterPoints'] as const

function curvePoints(value: unknown): Point[] {
  // What is no list counts as no points. Filtering and sorting both make new lists, so the
  // caller's parameters keep their order.
  const points = (Array.isArray(value) ? value : []) as Point[]
  return points
    .filter((point) => Number.isFinite(point?.x) && Number.isFinite(point.y))
    .toSorted((a, b) => a.x - b.x)
}

/** One texel for each code: the curves of red, green and blue, and the one for all as alpha. */
function curvePicture(curves: Partial<Record<(typeof CHANNELS)[number], unknown>>): TexturePixels {
  const data = new Uint8ClampedArray(256 * 4)
  for (const [c, channel] of CHANNELS.entries()) {
    const table = pixelTable(curveTableValues(curvePoints(curves[channel])))
    // A curve without a table leaves its codes as they are. Code 10 of blue (c = 2) is written to
    // byte 42.
    for (let code = 0; code < 256; code++) data[code * 4 + c] = table?.[code] ?? code
  }
  return { width: 256, height: 1, data }
}

/**
 * Half a texel is added so that each code hits the middle of its own texel: 0 reads at 0.5 / 256
 * and 1 at 255.5 / 256. The channel curves come first, and the common curve in alpha is applied to
 * their results.
 */
const READ = `
vec4 curvesAt(sampler2D table, float x) {
  return texture(table, vec2((x * 255.0 + 0.5) / 256.0, 0.5));
}
vec3 through(sampler2D table, vec3 c) {
  c = vec3(curvesAt(table, c.r).r, curvesAt(table, c.g).g, curvesAt(table, c.b).b);
  return vec3(curvesAt(table, c.r).a, curvesAt(table, c.g).a, curvesAt(table, c.b).a);
}
`

const TABLES = `
uniform sampler2D u_curves;
uniform int u_hasCurves;
uniform sampler2D u_lut;
uniform int u_hasLut;
${READ}`

/** Its own curves, else the table that was loaded into the renderer, else nothing changes. */
const curves = colourEffect('curves', {}, TABLES, {
  textures: [
    {
      name: 'u_curves',
      make: (params) => (CHANNELS.some((channel) => params[channel]) ? curvePicture(params) : null),
    },
  ],
})`
  if (u_hasCurves == 1) c = through(u_curves, c);
  else if (u_hasLut == 1) c = through(u_lut, c);`

/**
 * The spline goes exactly through its points: t = 0 gives p1 and t = 1 gives p2. Hue wraps round,
 * but lightness has ends: at 1, i stays 10 and t becomes 1, which gives the last point without
 * reading past the list.
 */
const SPLINE = `
float spline(float p0, float p1, float p2, float p3, float t) {
  return 0.5 * (2.0 * p1 + (p2 - p0) * t + (2.0 * p0 - 5.0 * p1 + 4.0 * p2 - p3) * t * t
    + (3.0 * p1 - p0 - 3.0 * p2 + p3) * t * t * t);
}
// The end of the colour wheel meets its beginning.
float overHue(float points[12], float hue) {
  float x = fract(hue) * 12.0;
  int i = int(x) % 12;
  return spline(points[(i + 11) % 12], points[i], points[(i + 1) % 12], points[(i + 2) % 12], fract(x));
}
float overLightness(float points[12], float lightness) {
  float x = clamp(lightness, 0.0, 1.0) * 11.0;
  int i = min(int(x), 10);
  return spline(points[max(i - 1, 0)], points[i], points[i + 1], points[min(i + 2, 11)], x - float(i));
}
`

/**
 * Zero means no change in all four curves, because saturation is multiplied by 1 plus the value
 * and hue is moved by it.
 */
const flat = Array<number>(12).fill(0)

const HUE_CURVES = `
uniform float u_hueVsSat[12];
uniform float u_hueVsHue[12];
uniform float u_hueVsLuma[12];
uniform float u_lumaVsSat[12];
${SPLINE}`

/**
 * Saturation and lightness are worked out before the hue is turned, so all curves are read at the
 * hue the pixel came with. A point of 1 in u_hueVsHue turns the hue by half the wheel; a point of
 * -1 in u_hueVsSat leaves grey.
 */
const hueCurves = colourEffect(
  'hueCurves',
  { hueVsSat: flat, hueVsHue: flat, hueVsLuma: flat, lumaVsSat: flat },
  HUE_CURVES,
)`
  vec3 hsl = rgbToHsl(c);
  float saturation = max(0.0, 1.0 + overHue(u_hueVsSat, hsl.x)) * max(0.0, 1.0 + overLightness(u_lumaVsSat, hsl.z));
  float lightness = lightened(hsl, overHue(u_hueVsLuma, hsl.x));
  hsl.x = fract(hsl.x + 0.5 * overHue(u_hueVsHue, hsl.x));
  hsl.y = clamp(hsl.y * saturation, 0.0, 1.0);
  c = hslToRgb(withLightness(hsl, lightness));`

export const curveShaders = [curves, hueCurves]
