import type { Vdm2Record } from '@/common/analysis'
import { desktop } from '@/host/bridge'
import { readAnalysisRecord } from '../bridge'
import { keyOfRecord } from './recordIndex'

/** The last analysis under each key: one of a file begins where the one before ended. */
const inFlight = new Map<string, Promise<unknown>>()

export const isUnderWay = (key: string) => inFlight.has(key)

export async function inTurn<Result>(key: string, work: () => Promise<Result>): Promise<Result> {
  const before = inFlight.get(key)
  const own = (before ?? Promise.resolve()).catch(() => {}).then(work)
  inFlight.set(key, own)
  try {
    return await own
  } finally {
    if (inFlight.get(key) === own) inFlight.delete(key)
  }
}

/** Adds to what is kept of a video as it is by now: analyses that run side by side would write over each other. */
export const addToRecord = (jsonPath: string, add: (known: Vdm2Record) => Vdm2Record): Promise<void> =>
  inTurn(keyOfRecord(jsonPath) ?? jsonPath, async () => {
    const known = await readAnalysisRecord(jsonPath)
    await desktop().fs.writeFile(jsonPath, JSON.stringify(add(known)))
  }).catch((error) => console.warn('[vdm2] nothing could be added to a record:', error))
