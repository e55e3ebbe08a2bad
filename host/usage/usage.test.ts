/*
 * Runs the real ledger on a file in a temporary folder, with a clock that the tests move by hand.
 * Every open() builds a new ledger on that same file, so opening twice stands for a restart. The
 * cases cover the turn of day and month, the free quota, limits and prices, and how euros are
 * written.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { formatEuro } from '@/common/basics'
import { createUsageLedger } from './ledger'

let folder: string
let now: number
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'zq-usage-'))
  // This is 23:59 on 28 February in Pacific time, eight hours behind UTC, so one more minute turns
  // both day and month.
  now = Date.parse('2026-03-01T07:59:00Z')
  vi.spyOn(console, 'log').mockImplementation(() => {})
  // The folder goes while the last write runs.
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(async () => {
  vi.restoreAllMocks()
  await rm(folder, { recursive: true, maxRetries: 5 })
})

/**
 * The clock is read through a function, so moving now also reaches ledgers that are already open.
 */
const open = () => createUsageLedger({ filePath: join(folder, 'usage-ledger.json'), now: () => now })
const GIB = 1024 ** 3
const usedOf = (ledger: ReturnType<typeof open>, id: string) =>
  ledger.summary().firebase.find((row) => row.id === id)!.used

it('turns day and month at Pacific midnight', () => {
  const ledger = open()
  ledger.recordFirebase({ readOps: 3, uploadOps: 2 })
  expect(ledger.summary().month).toBe('2026-02')
  now += 60_000
  const turned = ledger.summary()
  expect(turned.month).toBe('2026-03')
  expect(turned.history).toEqual([{ month: '2026-02', spent: { cloudSync: 0 } }])
  expect([usedOf(ledger, 'readOps'), usedOf(ledger, 'uploadOps')]).toEqual([0, 0])
})

it('keeps the counts of the month when only the day turns', () => {
  const ledger = open()
  now += 60_000
  ledger.recordFirebase({ readOps: 3, uploadOps: 2 })
  // From 1 to 2 March: the daily reads start again at 0, while the monthly uploads stay.
  now += 24 * 3_600_000
  expect([usedOf(ledger, 'readOps'), usedOf(ledger, 'uploadOps')]).toEqual([0, 2])
})

it('stays inside of the free quota unless the user allows more', () => {
  const ledger = open()
  expect(ledger.checkFirebase({ readOps: 1 })).toEqual({ ok: true })
  // Exactly the free quota, so it costs nothing. The next read costs about 0.00000057 euros, which
  // is still above the ledger's tolerance and so breaks a limit of 0.
  ledger.recordFirebase({ readOps: 50_000 })
  expect(ledger.checkFirebase({ readOps: 1 })).toEqual({
    ok: false,
    feature: 'cloudSync',
    message:
      '„Cloud-Sync (Firebase)" ist auf das kostenlose Kontingent begrenzt, und das wäre mit dieser Anfrage überschritten. Freigeben unter Einstellungen → Nutzung & Limits.',
  })
  expect(ledger.summary().features[0]).toMatchObject({ refusals: 1, spentEur: 0 })
  ledger.setLimits({ cloudSync: null })
  expect(ledger.checkFirebase({ readOps: 1e9 })).toEqual({ ok: true })
})

it('counts what lies in the store as spent each month', () => {
  const ledger = open()
  ledger.setStoredBytes(6 * GIB)
  // One GiB above the free five already costs about 0.025 euros a month, so under a limit of 0
  // even a free read is refused.
  expect(ledger.checkFirebase({ readOps: 1 }).ok).toBe(false)
  expect(ledger.summary().total.spentEur).toBeCloseTo(0.026 * 0.95, 6)
})

it('names spend, limit and estimate', () => {
  const ledger = open()
  ledger.setLimits({ cloudSync: 2 })
  ledger.record('cloudSync', 1.99)
  expect(ledger.check('cloudSync', 0.02)).toMatchObject({
    message: expect.stringContaining('1,99 € von 2,00 € verbraucht, diese Anfrage würde ca. 0,02 € kosten.'),
  })
  expect(ledger.check('cloudSync', 0.01)).toEqual({ ok: true })
})

it('charges only what passes the quota, and never counts below nothing', () => {
  const ledger = open()
  ledger.setLimits({ cloudSync: null })
  // 100,000 writes lie beyond the free 20,000, which makes 0.18 dollars.
  ledger.recordFirebase({ writeOps: 120_000 })
  expect(ledger.summary().total.spentEur).toBeCloseTo(0.18 * 0.95, 6)
  ledger.recordFirebase({ readOps: -5, nonsense: 3 } as never)
  expect(usedOf(ledger, 'readOps')).toBe(0)
})

describe('a limit', () => {
  it.each([
    [150_000, 0],
    [-1, 0],
    [12.3456, 12.35],
    [null, null],
  ])('of %s becomes %s', (wanted, kept) => {
    expect(open().setLimits({ cloudSync: wanted }).features[0]!.capEur).toBe(kept)
  })

  it('is there after a restart', async () => {
    open().setLimits({ cloudSync: null })
    // The write runs in the background, so new ledgers are opened on the file until one finds the
    // null. They only read, since a summary saves nothing while day and month stay the same.
    await expect.poll(() => open().summary().features[0]!.capEur, { timeout: 60_000 }).toBeNull()
  })
})

it.each([
  [0.004, '< 0,01 €'],
  [0, '0,00 €'],
  [2.5, '2,50 €'],
])('writes %s as %s', (value, text) => expect(formatEuro(value)).toBe(text))
