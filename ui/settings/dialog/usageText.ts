const comma = (text: string) => text.replace('.', ',')

export function formatEuro(value?: number | null): string {
  const amount = value ?? 0
  return amount > 0 && amount < 0.01 ? '< 0,01 €' : `${comma(amount.toFixed(2))} €`
}

export function formatStorageSize(bytes: number): string {
  if (bytes >= 1024 ** 3) return `${comma((bytes / 1024 ** 3).toFixed(2))} GB`
  if (bytes >= 1024 ** 2) return `${comma((bytes / 1024 ** 2).toFixed(1))} MB`
  return `${Math.round(bytes / 1024)} KB`
}

export const formatCount = (count: number): string => Math.round(count).toLocaleString('de-DE')

/** "2026-03" as "März 2026". */
export function formatUsageMonth(key: string): string {
  const month = new Date(key)
  if (Number.isNaN(month.getTime())) return key
  return month.toLocaleDateString('de-DE', { month: 'long', year: 'numeric', timeZone: 'UTC' })
}
