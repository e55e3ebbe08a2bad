import type { OpenProject } from '@/common/editing'
import { samePath } from './alone'
import { currentProject } from './currentProject'
import { isSameProject } from './same'

/** The project as its editor has it open, or null. With an id, no other one that lies there by now. */
export function editorOf(
  projectPath: string | null | undefined,
  projectId?: string | null,
): OpenProject | null {
  const open = currentProject.get()
  if (!open || !projectPath || samePath(open.path) !== samePath(projectPath)) return null
  return isSameProject({ projectPath, projectId }, { projectPath, projectId: open.id }) ? open : null
}

/** Waits for somebody to open the project; null when nobody did in time. */
export const whenOpened = (
  projectPath: string,
  withinMs: number,
  signal?: AbortSignal,
): Promise<OpenProject | null> =>
  new Promise((resolve) => {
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
