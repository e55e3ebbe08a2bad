import { clamp01 } from '@/common/basics'

type Triple = [number, number, number]

/** The bytes of a "#rrggbb" text. */
export const hexToRgb = (colour: string): Triple => [
  Number.parseInt(colour.slice(1, 3), 16),
  Number.parseInt(colour.slice(3, 5), 16),
  Number.parseInt(colour.slice(5, 7), 16),
]

/** The hue of a colour in degrees; greys have 0. */
export const hueDegrees = (r: number, g: number, b: number) => rgbBytesToHsl(r, g, b)[0] * 360

/** Hue in turns, saturation and lightness, all 0 to 1, of a colour whose channels go up to `white`. */
export function rgbBytesToHsl(r: number, g: number, b: number, white = 255): Triple {
  const top = Math.max(r, g, b)
  const low = Math.min(r, g, b)
  const l = (top + low) / 2 / white
  const d = top - low
  if (d === 0) return [0, 0, l]
  const s = l > 0.5 ? d / (2 * white - top - low) : d / (top + low)
  const sixths = top === r ? (g - b) / d + (g < b ? 6 : 0) : top === g ? (b - r) / d + 2 : (r - g) / d + 4
  return [sixths / 6, s, l]
}

function channel(p: number, q: number, turn: number): number {
  const t = turn - Math.floor(turn)
  if (t < 1 / 6) return p + (q - p) * 6 * t
  if (t < 1 / 2) return q
  if (t < 2 / 3) return p + (q - p) * (2 / 3 - t) * 6
  return p
}

/** How far a colour is from the grey of its lightness; unlike its saturation it is small near black and white. */
export const chroma = (s: number, l: number) => s * (1 - Math.abs(2 * l - 1))

/** With another lightness, as shaders do it: the noise of dark and bright places would glare, so colours at most double. */
export function withLightness([h, s, l]: Triple, lightness: number): Triple {
  const lit = clamp01(lightness)
  return [h, s * Math.min(1, (2 * chroma(s, l)) / Math.max(chroma(s, lit), 0.00001)), lit]
}

export function hslToRgbBytes(h: number, s: number, l: number): Triple {
  const q = l < 0.5 ? l * (1 + s) : l + s - l * s
  const code = (turn: number) => Math.round(255 * channel(2 * l - q, q, turn))
  return [code(h + 1 / 3), code(h), code(h - 1 / 3)]
}
