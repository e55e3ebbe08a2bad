const MINUTE = 60_000

/** How long ago a chat was used, as people say it. */
export function relativeChatTime(timestamp?: number | null, now = Date.now()): string {
  if (!timestamp) return ''
  const minutes = Math.round((now - timestamp) / MINUTE)
  if (minutes < 1) return 'gerade eben'
  if (minutes < 60) return `vor ${minutes} Min.`
  const hours = Math.round(minutes / 60)
  if (hours < 24) return `vor ${hours} Std.`
  if (hours < 48) return 'gestern'
  return new Date(timestamp).toLocaleDateString('de-DE', {
    day: '2-digit',
    month: '2-digit',
    year: '2-digit',
  })
}
