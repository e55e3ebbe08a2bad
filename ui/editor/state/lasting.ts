import { createStore } from '@/common/store'
import { currentProject } from '@/making/world/projects'
import { whileAtWork } from '@/ui/projects'
import { useStoreSelector } from '@/ui/shell/store'

/** How far the work of each name has come, counted as it counts itself. */
export const lastingWork = createStore<Readonly<Record<string, number>>>({})
const running = new Map<string, AbortController>()

/** Null while nothing of that name is at work. */
export const useLastingWork = (name: string | null): number | null =>
  useStoreSelector(lastingWork, (all) => (name === null ? null : (all[name] ?? null)))

function tell(name: string, progress: number | null) {
  lastingWork.set(({ [name]: _, ...others }) =>
    progress === null ? others : { ...others, [name]: progress },
  )
}

export function stopLastingWork(name: string): void {
  running.get(name)?.abort()
  running.delete(name)
  tell(name, null)
}

/**
 * Work that goes on while other clips and panels are looked at, until its project is left.
 * Null when it was stopped, or is at work already.
 */
export async function workOn<Result>(
  name: string,
  task: (options: { onProgress(progress: number): void; signal: AbortSignal }) => Promise<Result>,
): Promise<Result | null> {
  if (running.has(name)) return null
  const stop = new AbortController()
  const { path, signal: left } = currentProject.get() ?? {}
  const isRunning = () => running.get(name) === stop
  left?.addEventListener('abort', () => isRunning() && stopLastingWork(name), { once: true })
  running.set(name, stop)
  tell(name, 0)
  try {
    const onProgress = (progress: number) => isRunning() && tell(name, progress)
    const result = await whileAtWork(path, () => task({ onProgress, signal: stop.signal }))
    return stop.signal.aborted ? null : result
  } catch (error) {
    if (stop.signal.aborted) return null
    throw error
  } finally {
    if (isRunning()) {
      running.delete(name)
      tell(name, null)
    }
  }
}
