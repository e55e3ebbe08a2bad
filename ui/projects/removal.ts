import { messageOf } from '@/common/basics'
import { globalToast } from '@/ui/shell/toast'
import type { HomeProjectEntry } from './entries'
import { forgetProjectLocalKeys } from './localKeys'
import { writeLocal } from './localSets'
import { markRemoved, unentomb } from './tombstones'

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

/** Deleted, but the deletion may still be taken back or goes on at the next start. */
export const isRemovalPending = (id: string): boolean =>
  pendingRemovals().some((removal) => removal.id === id)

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

async function removeFolder({ id, path }: Removal): Promise<'gone' | 'open' | 'resists'> {
  const api = globalThis.desktopApi?.projectAPI
  if (!path || !api) return 'gone'
  console.log('[useProjects] Deleting project from filesystem:', path)
  try {
    const answer = await api.delete(path, { projectId: id, toTrash: true })
    if (answer.success) return 'gone'
    console.error('[useProjects] Failed to delete project:', answer.error)
    if ('locked' in answer && answer.locked) return 'open'
    // Gone already, by an earlier try or by hand; but with its disk away, everything looks gone.
    const exists = await globalThis.desktopApi!.fs.exists(path)
    return !exists.exists && (await api.folders.list()).success ? 'gone' : 'resists'
  } catch (error) {
    console.error('[useProjects] Delete IPC threw:', messageOf(error))
    return 'resists'
  }
}

const listed = (removals: readonly Removal[]) => {
  const more = removals.length > 1 ? ` (+${removals.length - 1})` : ''
  return { first: `"${removals[0]?.name || removals[0]?.id}"`, more }
}

/** The part of a deletion that can't be taken back. */
export async function carryOutRemovals(removals: readonly Removal[]): Promise<void> {
  const results = new Map<string, Removal[]>()
  for (const removal of removals) {
    const result = await removeFolder(removal)
    results.set(result, [...(results.get(result) ?? []), removal])
    // Stays planned: the next start tries again.
    if (result === 'resists') continue
    dropRemovals([removal.id])
    // Somebody works on it, maybe at another computer.
    if (result === 'open') {
      unentomb(removal)
      continue
    }
    await Promise.all(
      elsewhere.map((remove) =>
        remove(removal).catch((error) =>
          console.warn('[Projects] A copy elsewhere could not be removed:', error),
        ),
      ),
    )
    if (removal.path) markRemoved(removal.id)
    forgetProjectLocalKeys(removal.id, removal.path)
  }
  const [open, resisting] = [results.get('open'), results.get('resists')]
  if (open) {
    const { first, more } = listed(open)
    globalToast.warning(`${first} ist in einem anderen Programm geöffnet und wurde nicht gelöscht${more}.`)
  }
  if (resisting) {
    const { first, more } = listed(resisting)
    globalToast.error(
      `Teilweise gelöscht: ${first} konnte nicht vollständig entfernt werden${more}. Wird beim nächsten Start automatisch aufgeräumt.`,
    )
  }
}

let finishedEarlier = false

/** Ends the deletions that an earlier page left open: nobody can undo them any more. */
export async function finishEarlierRemovals(): Promise<void> {
  if (finishedEarlier) return
  finishedEarlier = true
  const removals = pendingRemovals()
  if (removals.length > 0) await carryOutRemovals(removals)
}
