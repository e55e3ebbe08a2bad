import { hexOfRgb } from '@/common/colour'

/** Red, green, blue and alpha, and whether the alpha was written. */
function channelsOf(color: string): { channels: number[]; hasAlpha: boolean } | null {
  const digits = /^#([\da-f]{3}|[\da-f]{6}|[\da-f]{8})$/i.exec(color.trim())?.[1]
  if (!digits) return null
  const full = digits.length === 3 ? [...digits].map((digit) => digit + digit).join('') : digits
  const pairs = full.padEnd(8, 'f').match(/../g)!
  return { channels: pairs.map((pair) => Number.parseInt(pair, 16)), hasAlpha: digits.length === 8 }
}

export const isHexColor = (value: unknown): value is string =>
  typeof value === 'string' && channelsOf(value) !== null

/** A colour on the way from one to another; colours that can't be mixed change in the middle. */
export function mixHexColors(a: string, b: string, share: number): string {
  if (share <= 0) return a
  if (share >= 1) return b
  const from = channelsOf(a)
  const to = channelsOf(b)
  if (!from || !to) return share < 0.5 ? a : b
  const mixed = from.channels.map((channel, i) => channel + (to.channels[i]! - channel) * share)
  return hexOfRgb(from.hasAlpha || to.hasAlpha ? mixed : mixed.slice(0, 3))
}
