import type { OpenProject } from '@/common/editing'
import { samePath } from './alone'
import { currentProject } from './currentProject'

/** The project as its editor has it open, or null. */
export function editorOf(projectPath: string | null | undefined): OpenProject | null {
  const open = currentProject.get()
  return open && projectPath && samePath(open.path) === samePath(projectPath) ? open : null
}

/** Waits for somebody to open the project; null when nobody did in time. */
export function whenOpened(
  projectPath: string,
  withinMs: number,
  signal?: AbortSignal,
): Promise<OpenProject | null> {
  return new Promise((resolve) => {
    const look = () => {
      const open = editorOf(projectPath)
      if (open) end(open)
    }
    const end = (open: OpenProject | null) => {
      clearTimeout(timer)
      stop()
      signal?.removeEventListener('abort', giveUp)
      resolve(open)
    }
    const giveUp = () => end(null)
    const timer = setTimeout(giveUp, withinMs)
    const stop = currentProject.subscribe(look)
    signal?.addEventListener('abort', giveUp)
    if (signal?.aborted) giveUp()
    else look()
  })
}
