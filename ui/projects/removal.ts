import { messageOf } from '@/common/basics'
import { globalToast } from '@/ui/shell/toast'
import type { HomeProjectEntry } from './entries'
import { forgetProjectLocalKeys } from './localKeys'
import { writeLocal } from './localSets'
import { markRemoved } from './tombstones'

/** What is still to be removed of a deleted project; kept until that is done, over a restart too. */
type Removal = Pick<HomeProjectEntry, 'id' | 'name' | 'path'>

const PENDING = 'zq_pending_removals_v1'

function pendingRemovals(): Removal[] {
  try {
    const value: unknown = JSON.parse(localStorage.getItem(PENDING) ?? '[]')
    return Array.isArray(value) ? value : []
  } catch {
    return []
  }
}

export function planRemovals(removals: readonly Removal[]): void {
  const known = pendingRemovals()
  const fresh = removals.filter(({ id }) => !known.some((removal) => removal.id === id))
  writeLocal(PENDING, [...known, ...fresh.map(({ id, name, path }) => ({ id, name, path }))])
}

export function dropRemovals(ids: readonly string[]): void {
  writeLocal(
    PENDING,
    pendingRemovals().filter(({ id }) => !ids.includes(id)),
  )
}

/** Removes what a project has outside of this disk. */
type RemoveElsewhere = (removal: Removal) => Promise<void>

const elsewhere: RemoveElsewhere[] = []
export const onRemoval = (remove: RemoveElsewhere): void => void elsewhere.push(remove)

async function removeFolder({ id, path }: Removal): Promise<string | null> {
  const api = globalThis.desktopApi?.projectAPI
  if (!path || !api) return null
  console.log('[useProjects] Deleting project from filesystem:', path)
  try {
    const answer = await api.delete(path, { projectId: id })
    if (answer.success) return null
    // Gone already, by an earlier try or by hand.
    const exists = await globalThis.desktopApi!.fs.exists(path)
    // With its disk away, everything looks gone.
    if (!exists.exists && (await api.folders.list()).success) return null
    console.error('[useProjects] Failed to delete project:', answer.error)
    return answer.error
  } catch (error) {
    console.error('[useProjects] Delete IPC threw:', messageOf(error))
    return messageOf(error)
  }
}

/** The part of a deletion that can't be taken back. */
export async function carryOutRemovals(removals: readonly Removal[]): Promise<void> {
  const failed: string[] = []
  for (const removal of removals) {
    await Promise.all(elsewhere.map((remove) => remove(removal).catch(() => {})))
    if (await removeFolder(removal)) {
      // Stays planned: the next start tries again.
      failed.push(removal.name || removal.id)
      continue
    }
    if (removal.path) markRemoved(removal.id)
    forgetProjectLocalKeys(removal.id, removal.path)
    dropRemovals([removal.id])
  }
  if (failed.length === 0) return
  const more = failed.length > 1 ? ` (+${failed.length - 1})` : ''
  globalToast.error(
    `Teilweise gelöscht: "${failed[0]}" konnte nicht vollständig entfernt werden${more}. Wird beim nächsten Start automatisch aufgeräumt.`,
  )
}

let finishedEarlier = false

/** Ends the deletions that an earlier page left open: nobody can undo them any more. */
export async function finishEarlierRemovals(): Promise<void> {
  if (finishedEarlier) return
  finishedEarlier = true
  const removals = pendingRemovals()
  if (removals.length > 0) await carryOutRemovals(removals)
}
