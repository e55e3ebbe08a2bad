import { createKeyedQueue } from '@/common/async'
import { withSlashes } from '@/common/media'

const projects = createKeyedQueue()

/** One form for a folder, however it was written. */
export const samePath = (path: string) => withSlashes(path).replace(/\/+$/, '')

/**
 * Reads and writes a project alone: an editor that opens waits for a run that writes, and a run for an editor that
 * saves on leaving.
 */
export const withProjectAlone = <T>(projectPath: string, work: () => Promise<T>): Promise<T> =>
  projects.enqueue(samePath(projectPath), work)
