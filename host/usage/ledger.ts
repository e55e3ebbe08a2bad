/*
 * Keeps one record of limits, spending, refusals and cloud counters in memory, loaded once from a
 * JSON file and written back after changes. Before counters are read or raised, the record is
 * rolled to the current Pacific day and month, since they only count within their period. A
 * request is priced against the present counters and checked against the limit; recording it is a
 * separate call, and a check reserves nothing. Every save hands a fresh summary to onChange at
 * once and leaves the file write to follow.
 */
import { dirname } from 'node:path'
import { formatEuro, recordIn } from '@/common/basics'
import type { UsageSummary } from '@/host/bridge'
import { ensureFolder, messageOf, readJsonNow, withFileAlone, writeJsonFile } from '@/host/ground'
import { dayKey, monthKey } from './calendar'
import { FIREBASE, marginalEur, PRICED_AT, type PriceRow, type Quantity, standingStorageEur } from './pricing'

const LEDGER_VERSION = 3
const MONTHS_KEPT = 12
const HIGHEST_LIMIT = 100_000
/** Sums of decimal fractions must not refuse what is exactly the limit. */
const TOLERANCE = 1e-9

/**
 * A cap of 0 allows what costs nothing. A feature added here gets its cap and empty counters on
 * the next load, even from an older file, because the maps are rebuilt from these ids.
 */
const FEATURES = { cloudSync: { label: 'Cloud-Sync (Firebase)', capEur: 0 } } as const
type Feature = keyof typeof FEATURES
const FEATURE_IDS = Object.keys(FEATURES) as Feature[]
const isFeature = (id: string): id is Feature => Object.hasOwn(FEATURES, id)

type TrafficDelta = Partial<Record<Quantity, number>>

interface UsageLedger {
  version: number
  limits: Record<string, number | null>
  month: string
  spent: Record<string, number>
  units: Record<string, Record<string, number>>
  refusals: Record<string, number>
  firebase: {
    storedBytes: number
    monthly: TrafficDelta
    day: string
    daily: TrafficDelta
  }
  history: { month: string; spent: Record<string, number> }[]
}

const forFeatures = <Value>(value: (id: Feature) => Value) =>
  Object.fromEntries(FEATURE_IDS.map((id) => [id, value(id)]))

const newLedger = (time: number): UsageLedger => ({
  version: LEDGER_VERSION,
  limits: forFeatures((id) => FEATURES[id].capEur),
  month: monthKey(time),
  spent: forFeatures(() => 0),
  units: forFeatures(() => ({})),
  refusals: forFeatures(() => 0),
  firebase: { storedBytes: 0, monthly: {}, day: dayKey(time), daily: {} },
  history: [],
})

/** A limit of null stays: it stands for none. */
const knownOnly = <Value>(stored: Record<string, Value> | undefined, fresh: Record<string, Value>) =>
  forFeatures((id) => (stored && id in stored ? stored : fresh)[id]!)

function loadLedger(path: string, time: number): UsageLedger {
  const fresh = newLedger(time)
  const stored = recordIn(readJsonNow(path)) as Partial<UsageLedger>
  // The stored month and day stay even when they are long past, so that the next roll can move the
  // old spending into the history. Fields that the file lacks come from the fresh ledger.
  return {
    ...fresh,
    limits: knownOnly(stored.limits, fresh.limits),
    month: stored.month || fresh.month,
    spent: knownOnly(stored.spent, fresh.spent),
    units: knownOnly(stored.units, fresh.units),
    refusals: knownOnly(stored.refusals, fresh.refusals),
    firebase: { ...fresh.firebase, ...stored.firebase },
    history: Array.isArray(stored.history) ? stored.history : [],
  }
}

function refusalText(label: string, cap: number, spent: number, estimate: number): string {
  const where = 'unter Einstellungen → Nutzung & Limits.'
  if (cap === 0)
    return `„${label}" ist auf das kostenlose Kontingent begrenzt, und das wäre mit dieser Anfrage überschritten. Freigeben ${where}`
  const more = estimate > 0 ? `, diese Anfrage würde ca. ${formatEuro(estimate)} kosten.` : '.'
  return `Monatslimit für „${label}" erreicht: ${formatEuro(spent)} von ${formatEuro(cap)} verbraucht${more} Anheben ${where}`
}

/**
 * Goes through the known quantities, so other keys fall away, as do zeros and what is no finite
 * number. Negative amounts stay, since deleting files lowers storedBytes.
 */
function cleanDelta(delta: Record<string, unknown> = {}): TrafficDelta {
  const amounts = FIREBASE.map(({ id }) => [id, Number(delta?.[id] ?? 0)] as const)
  return Object.fromEntries(amounts.filter(([, amount]) => Number.isFinite(amount) && amount !== 0))
}

interface LedgerOptions {
  filePath: string
  now?: () => number
  onChange?: (summary: UsageSummary) => void
}

type UsageCheck = { ok: true } | { ok: false; feature: string; message: string }

/** Counts what the cloud sync uses and refuses what would break its monthly budget. */
export function createUsageLedger({ filePath, now = Date.now, onChange = () => {} }: LedgerOptions) {
  const ledger = loadLedger(filePath, now())

  let isWriteWaiting = false
  const save = () => {
    onChange(summary())
    if (isWriteWaiting) return
    isWriteWaiting = true
    void withFileAlone(filePath, async () => {
      // Cleared before the writing starts: a change made during the write then queues another one,
      // while changes made during the wait share this one, which takes the ledger as it is by
      // then.
      isWriteWaiting = false
      await ensureFolder(dirname(filePath))
      await writeJsonFile(filePath, ledger, { writeBackup: false })
    }).catch((error) => console.error('[usage] could not save ledger:', messageOf(error)))
  }

  /** Closes a day or month that has ended since the last touch. */
  const roll = () => {
    const [month, day] = [monthKey(now()), dayKey(now())]
    const { firebase } = ledger
    if (ledger.month === month && firebase.day === day) return
    if (ledger.month !== month) {
      const ended = { month: ledger.month, spent: ledger.spent }
      const { spent, units, refusals } = newLedger(now())
      ledger.history = [ended, ...ledger.history].slice(0, MONTHS_KEPT)
      // The ledger gets new objects here, so later charges cannot alter the spent object that the
      // history now holds.
      Object.assign(ledger, { month, spent, units, refusals })
      firebase.monthly = {}
    }
    if (firebase.day !== day) Object.assign(firebase, { day, daily: {} })
    // This must come after the new month and day are set. Saving asks for a summary, which rolls
    // again, and only the early return above ends that circle.
    save()
  }

  const countOf = ({ id, per }: PriceRow): number => {
    const { storedBytes, monthly, daily } = ledger.firebase
    if (per === 'standing') return storedBytes
    return (per === 'day' ? daily : monthly)[id] ?? 0
  }

  // Storage is priced from its present level on each call and never added to ledger.spent;
  // otherwise the same bytes would be charged again with every change.
  const spentEur = (feature: string): number =>
    (ledger.spent[feature] ?? 0) +
    (feature === 'cloudSync' ? standingStorageEur(ledger.firebase.storedBytes) : 0)

  function summary(): UsageSummary {
    roll()
    const features = FEATURE_IDS.map((id) => ({
      id,
      label: FEATURES[id].label,
      capEur: ledger.limits[id] ?? null,
      spentEur: spentEur(id),
      units: { ...ledger.units[id] },
      refusals: ledger.refusals[id] ?? 0,
    }))
    return {
      month: ledger.month,
      pricedAt: PRICED_AT,
      features,
      total: { spentEur: features.reduce((sum, feature) => sum + feature.spentEur, 0) },
      firebase: FIREBASE.map((row) => ({
        id: row.id,
        label: row.label,
        used: countOf(row),
        free: row.free,
        bytes: row.id.endsWith('Bytes'),
      })),
      history: structuredClone(ledger.history),
    }
  }

  function check(feature: string, estimate = 0): UsageCheck {
    roll()
    const cap = ledger.limits[feature] ?? null
    const spent = spentEur(feature)
    // Null means no limit. Without the tolerance, 0.1 + 0.2 gives 0.30000000000000004 and would be
    // refused under a limit of 0.30.
    if (cap === null || spent + estimate <= cap + TOLERANCE) return { ok: true }
    const label = isFeature(feature) ? FEATURES[feature].label : feature
    const message = refusalText(label, cap, spent, estimate)
    // Counted before saving, so the summary that goes out already shows this refusal.
    ledger.refusals[feature] = (ledger.refusals[feature] ?? 0) + 1
    save()
    console.log(`[usage] refused ${feature}: ${message}`)
    return { ok: false, feature, message }
  }

  return {
    summary,
    check,
    record(feature: string, amount: number, units: Record<string, number> = {}) {
      if (!isFeature(feature)) return
      roll()
      // Negative amounts and NaN count as 0, so recording cannot lower what was spent.
      ledger.spent[feature] = (ledger.spent[feature] ?? 0) + Math.max(0, Number(amount) || 0)
      const counts = ledger.units[feature] ?? {}
      for (const [name, count] of Object.entries(units))
        if (Number.isFinite(count)) counts[name] = (counts[name] ?? 0) + count
      ledger.units[feature] = counts
      save()
    },
    checkFirebase(delta?: TrafficDelta): UsageCheck {
      // check rolls too, but only after its arguments are worked out; without this call the
      // estimate could rest on yesterday's counters.
      roll()
      return check('cloudSync', marginalEur(cleanDelta(delta), countOf))
    },
    recordFirebase(delta?: TrafficDelta) {
      roll()
      const { storedBytes = 0, ...oneOff } = cleanDelta(delta)
      // Priced before the counters move, because countOf reads them live and would otherwise take
      // this traffic as already used. storedBytes is split off, as spentEur prices it by its
      // level.
      const cost = marginalEur(oneOff, countOf)
      const { firebase } = ledger
      firebase.storedBytes = Math.max(0, firebase.storedBytes + storedBytes)
      for (const row of FIREBASE) {
        const amount = oneOff[row.id as keyof typeof oneOff]
        if (!amount) continue
        const counters = row.per === 'day' ? firebase.daily : firebase.monthly
        counters[row.id] = Math.max(0, countOf(row) + amount)
      }
      ledger.spent.cloudSync = (ledger.spent.cloudSync ?? 0) + cost
      save()
    },
    setStoredBytes(bytes: number) {
      // Replaces the level instead of adding to it; a negative or non-finite value leaves the old
      // one.
      if (!Number.isFinite(bytes) || bytes < 0) return
      ledger.firebase.storedBytes = bytes
      save()
    },
    setLimits(partial: Record<string, number | null> = {}): UsageSummary {
      for (const id of FEATURE_IDS) {
        if (!(id in (partial ?? {}))) continue
        const wanted = partial[id]
        const limit = Number(wanted)
        // Null is tested on the wanted value itself, since Number(null) is 0 and would turn "no
        // limit" into the strictest one. Values out of range leave the old limit, and valid ones
        // are rounded to cents.
        if (wanted === null) ledger.limits[id] = null
        else if (Number.isFinite(limit) && limit >= 0 && limit <= HIGHEST_LIMIT)
          ledger.limits[id] = Math.round(limit * 100) / 100
      }
      save()
      return summary()
    },
  }
}

export type UsageLedgerApi = ReturnType<typeof createUsageLedger>
