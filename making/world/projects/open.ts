import { defer, inTime, withStop } from '@/common/async'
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
export function whenOpened(
  projectPath: string,
  withinMs: number,
  signal?: AbortSignal,
): Promise<OpenProject | null> {
  const { promise, resolve } = defer<OpenProject | null>()
  const look = () => {
    const open = editorOf(projectPath)
    if (open && !signal?.aborted) resolve(open)
  }
  const stop = currentProject.subscribe(look)
  look()
  const opened = () => inTime(promise, withinMs, () => null)
  return withStop(signal, () => resolve(null), opened).finally(stop)
}
