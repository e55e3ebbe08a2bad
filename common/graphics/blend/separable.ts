const EPSILON = 1e-6

type Channel = (source: number, backdrop: number) => number

const multiply: Channel = (s, b) => s * b
const screen: Channel = (s, b) => s + b - s * b
const add: Channel = (s, b) => s + b
const difference: Channel = (s, b) => Math.abs(b - s)
const hardLight: Channel = (s, b) => (s <= 0.5 ? multiply(2 * s, b) : screen(2 * s - 1, b))

function colorBurn(s: number, b: number): number {
  if (b >= 1) return 1
  return s <= 0 ? 0 : 1 - Math.min(1, (1 - b) / s)
}

function colorDodge(s: number, b: number): number {
  if (b <= 0) return 0
  return s >= 1 ? 1 : Math.min(1, b / (1 - s))
}

function softLight(s: number, b: number): number {
  if (s <= 0.5) return b - (1 - 2 * s) * b * (1 - b)
  const lifted = b <= 0.25 ? ((16 * b - 12) * b + 4) * b : Math.sqrt(b)
  return b + (2 * s - 1) * (lifted - b)
}

/** Modes that mix red, green and blue each by itself. */
export const CHANNEL_BLENDS = {
  darken: Math.min,
  multiply,
  colorBurn,
  classicColorBurn: (s, b) => (s <= EPSILON ? 0 : 1 - (1 - b) / s),
  linearBurn: (s, b) => s + b - 1,
  add,
  lighten: Math.max,
  screen,
  colorDodge,
  classicColorDodge: (s, b) => (s >= 1 - EPSILON ? 1 : b / (1 - s)),
  linearDodge: add,
  overlay: (s, b) => hardLight(b, s),
  softLight,
  hardLight,
  linearLight: (s, b) => b + 2 * s - 1,
  vividLight: (s, b) => (s <= 0.5 ? colorBurn(2 * s, b) : colorDodge(2 * s - 1, b)),
  pinLight: (s, b) => (s < 0.5 ? Math.min(b, 2 * s) : Math.max(b, 2 * s - 1)),
  // Half a step of eight bits, so that the graphics card rounds to the same side.
  hardMix: (s, b) => (s + b >= 0.998 ? 1 : 0),
  difference,
  classicDifference: difference,
  exclusion: (s, b) => b + s - 2 * b * s,
  subtract: (s, b) => b - s,
  divide: (s, b) => (s <= EPSILON ? 1 : b / s),
} as const satisfies Record<string, Channel>
