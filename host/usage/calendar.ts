// The provider's quotas and bills follow the Pacific calendar, whatever the clock on the wall says.
const FORMAT = new Intl.DateTimeFormat('en-CA', {
  timeZone: 'America/Los_Angeles',
  year: 'numeric',
  month: '2-digit',
  day: '2-digit',
})

/** As 2026-03-01. */
export function dayKey(time: number): string {
  const parts = Object.fromEntries(FORMAT.formatToParts(time).map(({ type, value }) => [type, value]))
  return `${parts.year}-${parts.month}-${parts.day}`
}

/** As 2026-03. */
export const monthKey = (time: number): string => dayKey(time).slice(0, 7)
