import type { Vdm2Record } from '@/common/analysis'
import { createKeyedQueue } from '@/common/async'
import { desktop } from '@/host/bridge'
import { readAnalysisRecord } from '../bridge'
import { keyOfRecord } from './recordIndex'

/** An analysis of a file begins where the one before ended. */
export const { has: isUnderWay, enqueue: inTurn } = createKeyedQueue()

/** Adds to what is kept of a video as it is by now: analyses that run side by side would write over each other. */
export const addToRecord = (jsonPath: string, add: (known: Vdm2Record) => Vdm2Record): Promise<void> =>
  inTurn(keyOfRecord(jsonPath) ?? jsonPath, async () => {
    const known = await readAnalysisRecord(jsonPath)
    await desktop().fs.writeFile(jsonPath, JSON.stringify(add(known)))
  }).catch((error) => console.warn('[vdm2] nothing could be added to a record:', error))
