export const HEX6_PATTERN = /^#[0-9a-f]{6}$/i

/** The typed text as a colour in lower case, or null. */
export function parseHexColor(text: string): string | null {
  const trimmed = text.trim()
  const hex = trimmed.startsWith('#') ? trimmed : `#${trimmed}`
  return HEX6_PATTERN.test(hex) ? hex.toLowerCase() : null
}

export const showHexColor = (color: string | null | undefined) =>
  color && HEX6_PATTERN.test(color) ? color.toUpperCase() : (color ?? '')
