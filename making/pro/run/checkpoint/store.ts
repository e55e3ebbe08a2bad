import { isRecord, mayFail } from '@/common/basics'
import { orThrow } from '@/common/results'
import { desktop } from '@/host/bridge'
import type { CheckpointFields, ProCheckpoint } from './types'

const WEEK_MS = 7 * 24 * 60 * 60 * 1000

/** False when it could not be kept; the run goes on without. */
export async function writeCheckpoint(key: string | null, fields: CheckpointFields): Promise<boolean> {
  if (!key) return false
  const record: ProCheckpoint = { v: 1, key, savedAt: Date.now(), ...fields }
  const answer = await mayFail('[proCheckpoint] not written:', async () =>
    orThrow(await desktop().gateway.writeCheckpoint(key, record)),
  )
  return answer !== null
}

export const markCheckpointDone = (key: string | null) => writeCheckpoint(key, { phase: 'done' })

/** A record that a run can go on from; null for one that is done, foreign or older than a week. */
export function validCheckpoint(record: unknown, key: string, now = Date.now()): ProCheckpoint | null {
  if (!isRecord(record)) return null
  const { v, key: own, phase, savedAt } = record
  const isFresh = typeof savedAt === 'number' && now - savedAt <= WEEK_MS
  return v === 1 && own === key && phase !== 'done' && isFresh ? (record as unknown as ProCheckpoint) : null
}

export async function readCheckpoint(key: string | null): Promise<ProCheckpoint | null> {
  if (!key) return null
  const { gateway } = desktop()
  return validCheckpoint(await gateway.readCheckpoint(key).catch(() => null), key)
}

/** Whether a file that was kept for later still lies there. */
export async function isThere(path: string): Promise<boolean> {
  const { fs } = desktop()
  return (await fs.exists(path).catch(() => null))?.exists === true
}
