import { getOrMake, mayFail, messageOf } from '@/common/basics'
import { globalToast } from '@/ui/shell/toast'
import { endWorkFor } from './atWork'
import { type Place, projectCompanions } from './companions'
import { forgetProjectLocalKeys } from './localKeys'
import { dropRemovals, pendingRemovals, type Removal } from './plans'
import { markRemoved, unentomb } from './tombstones'

/** Why a project is not deleted now. */
const STAYS = {
  open: (name: string) => `${name} ist in einem anderen Programm geöffnet und wurde nicht gelöscht`,
  exported: (name: string) => `Aus ${name} wird gerade ein Film exportiert. Es wurde nicht gelöscht`,
  away: (name: string) => `${name} liegt auf einem Datenträger, der gerade fehlt, und wurde nicht gelöscht`,
}

async function removeFolder({ id, path }: Removal): Promise<'gone' | 'resists' | keyof typeof STAYS> {
  const api = globalThis.desktopApi?.projectAPI
  if (!path || !api) return 'gone'
  console.log('[useProjects] Deleting project from filesystem:', path)
  try {
    const answer = await api.delete(path, { projectId: id, toTrash: true })
    if (answer.success) return 'gone'
    console.error('[useProjects] Failed to delete project:', answer.error)
    if ('locked' in answer && answer.locked) return 'open'
    if ('inUse' in answer && answer.inUse) return 'exported'
    if ('away' in answer && answer.away) return 'away'
    // Gone already, by an earlier try or by hand; but with the disk of all projects away, everything looks gone.
    return 'notFound' in answer && (await api.folders.list()).success ? 'gone' : 'resists'
  } catch (error) {
    console.error('[useProjects] Delete IPC threw:', messageOf(error))
    return 'resists'
  }
}

const listed = (removals: readonly Removal[]) => {
  const more = removals.length > 1 ? ` (+${removals.length - 1})` : ''
  return { first: `"${removals[0]?.name || removals[0]?.id}"`, more }
}

/** Of a project that is there again, or stays. */
export const bringCompanionsBack = (entry: Place) =>
  Promise.all(projectCompanions().map((companion) => companion.onReturned?.(entry)))

/** The copies elsewhere may take long, and are found again by whoever lists them. */
function removeElsewhere(removal: Removal) {
  for (const companion of projectCompanions())
    mayFail('[Projects] A copy elsewhere could not be removed:', () => companion.onRemoved?.(removal))
}

/** The part of a deletion that can't be taken back; resolves when the folders have gone. */
export async function carryOutRemovals(removals: readonly Removal[]): Promise<void> {
  const results = new Map<string, Removal[]>()
  for (const removal of removals) {
    await Promise.all(projectCompanions().map((companion) => companion.onLeaving?.(removal)))
    const result = await removeFolder(removal)
    getOrMake(results, result, () => []).push(removal)
    // Stays planned: the next start tries again.
    if (result === 'resists') continue
    // Somebody works on it, maybe at another computer.
    if (result !== 'gone') {
      await bringCompanionsBack(removal)
      unentomb(removal)
      continue
    }
    // In this order: a page that ends in between must not hide what comes back from the trash.
    markRemoved(removal.id)
    if (removal.path) endWorkFor(removal.path)
    dropRemovals([removal.id])
    forgetProjectLocalKeys(removal.id, removal.path)
    removeElsewhere(removal)
  }
  for (const [result, why] of Object.entries(STAYS)) {
    const staying = results.get(result)
    const { first, more } = listed(staying ?? [])
    if (staying) globalToast.warning(`${why(first)}${more}.`)
  }
  const resisting = results.get('resists')
  if (resisting) {
    const { first, more } = listed(resisting)
    globalToast.error(
      `Teilweise gelöscht: ${first} konnte nicht vollständig entfernt werden${more}. Wird beim nächsten Start automatisch aufgeräumt.`,
    )
  }
}

let earlier: Promise<void> | undefined

/** Ends the deletions that an earlier page left open: nobody can undo them any more. */
export function finishEarlierRemovals(): Promise<void> {
  earlier ??= finishRemovals(pendingRemovals())
  return earlier
}

async function finishRemovals(removals: readonly Removal[]) {
  if (removals.length === 0) return
  // The earlier page may have ended before it came to that.
  for (const removal of removals) for (const companion of projectCompanions()) companion.onDeleted?.(removal)
  await carryOutRemovals(removals)
}
