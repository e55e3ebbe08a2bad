import { stat } from 'node:fs/promises'

/** Finds something out about files, once for each state of a file, however many want to know. */
export function onceForEachState<Result, Rest extends number[]>(
  find: (path: string, ...rest: Rest) => Promise<Result>,
) {
  const known = new Map<string, Promise<Result>>()
  return async (path: string, ...rest: Rest): Promise<Result> => {
    const { size, mtimeMs } = await stat(path).catch(() => ({ size: 0, mtimeMs: 0 }))
    const key = [path, size, mtimeMs, ...rest].join('|')
    const shared = known.get(key)
    // Whoever asked first may have given up.
    if (shared) return shared.catch(() => find(path, ...rest))
    const result = find(path, ...rest)
    known.set(key, result)
    result.catch(() => known.delete(key))
    return result
  }
}
