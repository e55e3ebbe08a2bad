import { withSlashes } from '@/common/media'

const lines = new Map<string, Promise<unknown>>()

/** One form for a folder, however it was written. */
export const samePath = (path: string) => withSlashes(path).replace(/\/+$/, '')

/**
 * Reads and writes a project alone: an editor that opens waits for a run that writes, and a run for an editor that
 * saves on leaving.
 */
export function withProjectAlone<T>(projectPath: string, work: () => Promise<T>): Promise<T> {
  const key = samePath(projectPath)
  const before = lines.get(key) ?? Promise.resolve()
  const mine = before.then(work, work)
  const settled = mine.catch(() => {})
  lines.set(key, settled)
  void settled.then(() => {
    if (lines.get(key) === settled) lines.delete(key)
  })
  return mine
}
