export type Colour = readonly [number, number, number]

export const luminance = ([r, g, b]: Colour): number => 0.3 * r + 0.59 * g + 0.11 * b

const saturation = (colour: Colour) => Math.max(...colour) - Math.min(...colour)

const mapped = ([r, g, b]: Colour, change: (channel: number) => number): Colour => [
  change(r),
  change(g),
  change(b),
]

function clipped(colour: Colour): Colour {
  const light = luminance(colour)
  const low = Math.min(...colour)
  const high = Math.max(...colour)
  let next = colour
  if (low < 0) next = mapped(next, (channel) => light + ((channel - light) * light) / (light - low))
  if (high > 1) next = mapped(next, (channel) => light + ((channel - light) * (1 - light)) / (high - light))
  return next
}

function withLuminance(colour: Colour, wanted: number): Colour {
  const more = wanted - luminance(colour)
  return clipped(mapped(colour, (channel) => channel + more))
}

function withSaturation(colour: Colour, wanted: number): Colour {
  const low = Math.min(...colour)
  const range = saturation(colour)
  return range > 0 ? mapped(colour, (channel) => ((channel - low) * wanted) / range) : [0, 0, 0]
}

/** Half of the least difference between two colours of eight bits: the graphics card decides the same. */
const SAME_LIGHT = 2e-5

/** Modes that look at the whole colour. */
export const COLOUR_BLENDS = {
  darkerColor: (s, b) => (luminance(s) < luminance(b) - SAME_LIGHT ? s : b),
  lighterColor: (s, b) => (luminance(s) > luminance(b) + SAME_LIGHT ? s : b),
  hue: (s, b) => withLuminance(withSaturation(s, saturation(b)), luminance(b)),
  saturation: (s, b) => withLuminance(withSaturation(b, saturation(s)), luminance(b)),
  color: (s, b) => withLuminance(s, luminance(b)),
  luminosity: (s, b) => withLuminance(b, luminance(s)),
} as const satisfies Record<string, (source: Colour, backdrop: Colour) => Colour>
