import { readFile } from 'node:fs/promises'
import { codeOf, writeJsonFile } from '@/host/ground'
import { ensureDirs, stampFile, VDM2_VERSION } from './paths'

interface Stamp {
  version: string
  tiers: string[]
  /** An interpreter that was here before, or that the user chose; without it the managed one runs the engine. */
  interpreter?: string
}

/** Null for an install of another version too: it can't be used. */
export async function readStamp(): Promise<Stamp | null> {
  try {
    const stamp = JSON.parse(await readFile(stampFile(), 'utf8')) as Stamp
    return stamp.version === VDM2_VERSION && Array.isArray(stamp.tiers) ? stamp : null
  } catch (error) {
    if (codeOf(error) === 'ENOENT' || error instanceof SyntaxError) return null
    throw error
  }
}

export const writeStamp = (stamp: Omit<Stamp, 'version'>) =>
  ensureDirs().then(() => writeJsonFile(stampFile(), { version: VDM2_VERSION, ...stamp }))
