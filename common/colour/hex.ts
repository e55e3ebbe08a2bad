import { clamp } from '@/common/basics'

/** "#rrggbb", with two more digits where there is a fourth channel; each up to 255. */
export const hexOfRgb = (channels: readonly number[]): string =>
  `#${channels.map((value) => clamp(Math.round(value), 0, 255).toString(16).padStart(2, '0')).join('')}`

/** Red, green and blue of a colour with six digits, each up to 255; null for anything else. */
export function rgbOfHex(colour: unknown): [number, number, number] | null {
  const digits = /^#?([\da-f]{6})$/i.exec(String(colour).trim())?.[1]
  if (!digits) return null
  const value = Number.parseInt(digits, 16)
  return [value >> 16, (value >> 8) & 255, value & 255]
}
