import { stat } from 'node:fs/promises'

/** Finds something out about files, once for each state of a file, however many want to know. */
export function onceForEachState<Result>(find: (path: string) => Promise<Result>) {
  const known = new Map<string, Promise<Result>>()
  return async (path: string): Promise<Result> => {
    const { size, mtimeMs } = await stat(path).catch(() => ({ size: 0, mtimeMs: 0 }))
    const key = `${path}|${size}|${mtimeMs}`
    let result = known.get(key)
    if (!result) {
      result = find(path)
      known.set(key, result)
      result.catch(() => known.delete(key))
    }
    return result
  }
}
