import { resolve } from 'node:path'
import { createKeyedQueue } from './keyedQueue'
import { readTextFile } from './readFile'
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
export async function readJsonFile<T>(path: string): Promise<T> {
  return JSON.parse(await readTextFile(path)) as T
}

/** How every JSON file of a project is written: indented by two blanks, no newline at the end. */
export const jsonText = (value: unknown) => JSON.stringify(value, null, 2)

/** Replaces a JSON file as a whole; for a change of what stands there use `changeJsonFile`. */
export function writeJsonFile(path: string, value: unknown, options?: SafeWriteOptions): Promise<true> {
  return writeFileWithRetry(path, jsonText(value), undefined, options)
}

/**
 * Reads a record, hands it to `change` and writes back what that returns (nothing when it returns
 * undefined). Changes of one file never overwrite each other.
 */
export function changeJsonFile<T>(
  path: string,
  change: (value: T) => T | undefined | Promise<T | undefined>,
  options?: SafeWriteOptions,
): Promise<T> {
  return withFileAlone(path, async () => {
    const value = await readJsonFile<T>(path)
    const next = await change(value)
    if (next === undefined) return value
    await writeJsonFile(path, next, options)
    return next
  })
}
