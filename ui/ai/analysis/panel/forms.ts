/**
 * Formats numbers the German way, with one decimal unless told otherwise, and times as minutes and
 * seconds.
 */
export const number = (value: number, digits = 1) =>
  value.toLocaleString('de-DE', { minimumFractionDigits: digits, maximumFractionDigits: digits })

export function moment(value: number): string {
  // Rounded before splitting, so 59.96 becomes 600 tenths and 1:00,0, not 0:60,0.
  const tenths = Math.round(value * 10)
  const rest = number((tenths % 600) / 10).padStart(4, '0')
  return `${Math.floor(tenths / 600)}:${rest}`
}
