import { readFileSync, renameSync } from 'node:fs'
import { resolve } from 'node:path'
import { createKeyedQueue } from '@/common/async'
import { codeOf } from './failures'
import { asideName, readTextFile } from './readFile'
import { type SafeWriteOptions, writeFileWithRetry } from './safeWrite'

const changes = createKeyedQueue()

/**
 * Runs a read-change-write of one file while no other one of the same file runs.
 * A job must not call this again for its own file: it would wait for itself.
 */
export function withFileAlone<T>(path: string, run: () => T | Promise<T>): Promise<T> {
  const key = resolve(path)
  return changes.enqueue(process.platform === 'win32' ? key.toLowerCase() : key, run)
}

/** Fails when the file is missing or holds no JSON. */
export const readJsonFile = async <T>(path: string): Promise<T> => JSON.parse(await readTextFile(path)) as T

/**
 * What a small file holds, while everything else waits; null where there is none, and where it was damaged: it is kept
 * aside then. Fails for one that can't be read at the moment: whoever wrote it anew would lose what stands there.
 */
export function readJsonNow(path: string): unknown {
  try {
    return JSON.parse(readFileSync(path, 'utf8'))
  } catch (error) {
    if (error instanceof SyntaxError) renameSync(path, asideName(path))
    else if (codeOf(error) !== 'ENOENT') throw error
    return null
  }
}

/** How every JSON file of a project is written: indented by two blanks, no newline at the end. */
export const jsonText = (value: unknown) => JSON.stringify(value, null, 2)

/** Replaces a JSON file as a whole; a change of what stands there belongs into `withFileAlone`. */
export const writeJsonFile = (path: string, value: unknown, options?: SafeWriteOptions): Promise<true> =>
  writeFileWithRetry(path, jsonText(value), undefined, options)
