import { stat } from 'node:fs/promises'
import { resolve } from 'node:path'
import type { Failure } from '@/common/results'
import { failed, tellHost } from '@/host/ground'
import { isHeldByOther, keepLockFresh } from '../disk/lock'
import { journalWritten } from '../timeline/journal'
import { keepLastState } from '../timeline/timelineManager'
import { closeProject } from './openProject'

/** The one project that the editor shows. */
let current: { path: string; readOnly: boolean } | null = null

export const getCurrentProjectPath = (): string | null => current?.path ?? null

export const isCurrentProject = (path: string) => current !== null && resolve(current.path) === resolve(path)

/** Makes another project the current one, or none; the former one is given free for others. */
export async function setCurrentProject(path: string | null, { readOnly = false } = {}): Promise<void> {
  const former = current
  current = path ? { path, readOnly } : null
  const isLeft = former && !former.readOnly && (readOnly || !path || !isCurrentProject(former.path))
  if (isLeft) {
    // Else saved work looks like lost work at the next start.
    await journalWritten(former.path)
    await keepLastState(former.path)
    await closeProject(former.path)
    tellHost('projectClosed', { projectPath: former.path })
  }
  if (path && !readOnly) keepLockFresh(path)
}

/** The project was moved while open: it stays open at its new place. */
export function followCurrentProject(from: string, to: string) {
  if (!current || !isCurrentProject(from)) return
  current = { ...current, path: to }
  if (!current.readOnly) keepLockFresh(to)
}

export const isOnlyShown = (path: string) => Boolean(current?.readOnly) && isCurrentProject(path)

/** Why a project may not be written into, or null: two editors would save over each other. */
export async function refusalToWrite(projectPath: string): Promise<Failure | null> {
  if (isOnlyShown(projectPath)) return failed('Dieses Projekt ist nur zum Lesen geöffnet.')
  if (await isHeldByOther(projectPath))
    return failed('Dieses Projekt ist in einem anderen Programm geöffnet.')
  // Nothing may be written where its disk was: it has to find its place free.
  return stat(projectPath).then(() => null, failed)
}
