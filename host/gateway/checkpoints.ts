/*
 * Keeps one JSON record per run key in a folder under the user data, with reading and writing
 * going through the same key check.
 */
import { join } from 'node:path'
import { ensureFolder, readJsonFile, writeJsonFile } from '@/host/ground'
import { systemFolder } from '@/host/paths'

export const checkpointsFolder = () => join(systemFolder('userData'), 'pro-runs')

function fileOf(key: string): string {
  // A malformed key throws outside the catch of readCheckpoint, so it never passes for an unknown
  // run.
  if (!/^[0-9a-f]{16}$/.test(key)) throw new Error(`No key of a run: ${key}`)
  return join(checkpointsFolder(), `${key}.json`)
}

/** Where a run stood; null for one that nobody knows. */
export const readCheckpoint = (key: string): Promise<unknown> =>
  readJsonFile<unknown>(fileOf(key)).catch(() => null)

export async function writeCheckpoint(key: string, record: unknown): Promise<void> {
  const file = fileOf(key)
  await ensureFolder(checkpointsFolder())
  await writeJsonFile(file, record)
}
