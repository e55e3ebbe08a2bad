/*
 * Turns raw usage numbers and month keys into German text for display.
 */
import { withComma } from '@/common/basics'

/**
 * Units step by 1024: 1572864 bytes are 1.5 MB, while 300 bytes round to 0 KB.
 */
export function formatStorageSize(bytes: number): string {
  if (bytes >= 1024 ** 3) return `${withComma(bytes / 1024 ** 3, 2)} GB`
  if (bytes >= 1024 ** 2) return `${withComma(bytes / 1024 ** 2, 1)} MB`
  return `${Math.round(bytes / 1024)} KB`
}

export const formatCount = (count: number): string => Math.round(count).toLocaleString('de-DE')

/** "2026-03" as "März 2026". */
export function formatUsageMonth(key: string): string {
  // "2026-03" is read as midnight UTC; without UTC in the output too, zones west of it would show
  // February. What is no date comes back unchanged.
  const month = new Date(key)
  if (Number.isNaN(month.getTime())) return key
  return month.toLocaleDateString('de-DE', { month: 'long', year: 'numeric', timeZone: 'UTC' })
}
