/** What the cloud's stores give for free and charge beyond; every euro from here is an estimate. */

export const PRICED_AT = '2026-10-02'
const USD_TO_EUR = 0.95

const GIB = 1024 ** 3

export type Quantity = 'storedBytes' | 'downloadBytes' | 'uploadOps' | 'readOps' | 'writeOps' | 'deleteOps'

export interface PriceRow {
  id: Quantity
  label: string
  free: number
  /** Dollars for one byte or one operation. */
  usd: number
  /** A level that stands, or what is counted in a day or a month. */
  per: 'standing' | 'month' | 'day'
}

export const FIREBASE: readonly PriceRow[] = [
  { id: 'storedBytes', label: 'Speicher belegt', free: 5 * GIB, usd: 0.026 / GIB, per: 'standing' },
  { id: 'downloadBytes', label: 'Downloads diesen Monat', free: 100 * GIB, usd: 0.12 / GIB, per: 'month' },
  { id: 'uploadOps', label: 'Uploads diesen Monat', free: 5000, usd: 0.05 / 10_000, per: 'month' },
  { id: 'readOps', label: 'Firestore-Lesezugriffe heute', free: 50_000, usd: 0.06 / 100_000, per: 'day' },
  { id: 'writeOps', label: 'Firestore-Schreibzugriffe heute', free: 20_000, usd: 0.18 / 100_000, per: 'day' },
  { id: 'deleteOps', label: 'Firestore-Löschungen heute', free: 20_000, usd: 0.02 / 100_000, per: 'day' },
]

const beyond = (count: number, free: number) => Math.max(0, count - free)

/** What more of each quantity costs, given what has been used; only what passes the free quota counts. */
export function marginalEur(
  delta: Partial<Record<Quantity, number>>,
  countOf: (row: PriceRow) => number,
): number {
  let usd = 0
  for (const row of FIREBASE) {
    const amount = delta[row.id]
    if (!amount) continue
    const before = countOf(row)
    const after = Math.max(0, before + amount)
    usd += (beyond(after, row.free) - beyond(before, row.free)) * row.usd
  }
  return Math.max(0, usd * USD_TO_EUR)
}

/** A month of what lies in the store above the free quota. */
export const standingStorageEur = (storedBytes: number): number => marginalEur({ storedBytes }, () => 0)
