import { hexToRgba } from '@/common/text'

/** A colour without its transparency, and that. Overlapping copies of a see-through colour would add up. */
export function splitAlpha(colour: string): [colour: string, alpha: number] {
  const parts = /^rgba\(\s*([^,]+),([^,]+),([^,]+),\s*([\d.]+)\s*\)$/i.exec(colour)
  return parts ? [`rgb(${parts[1]},${parts[2]},${parts[3]})`, Number(parts[4])] : [colour, 1]
}

export const withOpacity = (colour: string, percent: unknown, fallback = 100) => {
  const value = Number(percent ?? fallback)
  return value < 100 ? hexToRgba(colour, value / 100) : colour
}

export const isTransparentFill = (colour: string) =>
  /^\s*(transparent|none)\s*$/i.test(colour) || splitAlpha(colour.trim())[1] === 0

/** A colour of a material in less light. */
export const darkened = (colour: string, factor: number) =>
  `color-mix(in srgb, ${colour} ${Math.round(factor * 100)}%, black)`
