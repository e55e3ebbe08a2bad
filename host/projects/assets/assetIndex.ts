import { join } from 'node:path'
import { attempt } from '@/common/basics'
import type { AssetIndex } from '@/common/project'
import type { Failure } from '@/common/results'
import { failed, withFileAlone, writeJsonFile } from '@/host/ground'
import { ASSET_INDEX, readOwnText } from '../disk/layout'
import { takeInRecords } from '../disk/takeIn'
import { mendIndex } from './mendIndex'

const indexPath = (projectPath: string) => join(projectPath, ASSET_INDEX)

/** The index as it can be read: from the backup when the file itself is damaged or gone. */
async function readIndex(projectPath: string): Promise<{ index: AssetIndex; isDamaged: boolean }> {
  const read = parseIndex(await readOwnText(projectPath, ASSET_INDEX))
  if (read) return { index: read.index, isDamaged: !read.isWhole }
  console.error('[AssetRegistry] Error loading index:', projectPath)
  const backup = parseIndex(await readOwnText(projectPath, `${ASSET_INDEX}.bak`))
  return { index: backup?.index ?? { version: '1.0.0', assets: {} }, isDamaged: true }
}

const parseIndex = (text: string) => attempt(() => mendIndex(JSON.parse(text)), null)

export const loadIndex = async (projectPath: string): Promise<AssetIndex> =>
  (await readIndex(projectPath)).index

interface Waiting {
  change: (index: AssetIndex) => unknown
  resolve(result: never): void
  reject(error: unknown): void
}

/** Changes that came while another one was written, by the path of their index. */
const waiting = new Map<string, Waiting[]>()

/** One write serves them all: with hundreds of media each takes a while. One that fails changes nothing. */
async function changeTogether(projectPath: string, entries: readonly Waiting[]) {
  for (let left = entries; left.length > 0; ) {
    const { index, isDamaged } = await readIndex(projectPath)
    const results: unknown[] = []
    try {
      for (const { change } of left) results.push(await change(index))
    } catch (error) {
      // Whatever it has changed by then must not stay: the others begin anew.
      const failed = left[results.length]!
      failed.reject(error)
      left = left.filter((entry) => entry !== failed)
      continue
    }
    await takeInRecords(projectPath)
    await writeJsonFile(indexPath(projectPath), index, { isDamaged })
    for (const [i, { resolve }] of left.entries()) resolve(results[i] as never)
    return
  }
}

/**
 * Every change of a project's index goes through here, one after the other: imports, proxy runs and
 * removals would drop each other's records otherwise. `change` alters the index it is given, and may run again on
 * a fresh one.
 */
export function changeIndex<T>(
  projectPath: string,
  change: (index: AssetIndex) => T | Promise<T>,
): Promise<T> {
  const path = indexPath(projectPath)
  return new Promise<T>((resolve, reject) => {
    const entry: Waiting = { change, resolve, reject }
    const others = waiting.get(path)
    if (others) return void others.push(entry)
    const entries = [entry]
    waiting.set(path, entries)
    withFileAlone(path, () => {
      if (waiting.get(path) === entries) waiting.delete(path)
      return changeTogether(projectPath, entries)
    }).catch((error) => {
      for (const { reject } of entries) reject(error)
    })
  })
}

export async function saveIndex(
  projectPath: string,
  index: AssetIndex,
): Promise<{ success: true } | Failure> {
  try {
    // What is changed from here on is changed afterwards.
    waiting.delete(indexPath(projectPath))
    await withFileAlone(indexPath(projectPath), () => writeJsonFile(indexPath(projectPath), index))
    return { success: true }
  } catch (error) {
    console.error('[AssetRegistry] Error saving index:', error)
    return failed(error)
  }
}
