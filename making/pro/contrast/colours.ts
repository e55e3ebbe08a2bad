const HEX = /^#?([\da-f]{6}|[\da-f]{3})$/i

const linear = (channel: number) => {
  const c = channel / 255
  return c <= 0.03928 ? c / 12.92 : ((c + 0.055) / 1.055) ** 2.4
}

/** How bright a colour looks, 0 to 1; channels from 0 to 255. */
export const lightOf = (red: number, green: number, blue: number): number =>
  Math.min(1, 0.2126 * linear(red) + 0.7152 * linear(green) + 0.0722 * linear(blue))

/** The same for a colour as styles have it; what is no hex colour counts as white. */
export function luminance(colour: unknown): number {
  const digits = HEX.exec(String(colour ?? '').trim())?.[1]
  if (!digits) return 1
  const full = digits.length === 3 ? [...digits].map((digit) => digit + digit).join('') : digits
  const channel = (at: number) => Number.parseInt(full.slice(at, at + 2), 16)
  return lightOf(channel(0), channel(2), channel(4))
}

/** From 1 for equal brightness to 21 for black on white. */
export const contrastRatio = (a: number, b: number): number =>
  (Math.max(a, b) + 0.05) / (Math.min(a, b) + 0.05)
