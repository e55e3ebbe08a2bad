import type { HomeProjectEntry } from './entries'
import { addToLocalList, readLocalList, removeFromLocalList } from './localSets'
import { dropRemovals, pendingRemovals } from './plans'

const IDS = 'dravik_deleted_project_ids_v1'
const NAMES = 'dravik_deleted_project_names_v1'
const DUZ_IDS = 'dravik_deleted_duz_project_ids_v1'
const REMOVED = 'zq_removed_project_ids_v1'
const LOOKED_AGAIN = 'zq_returns_looked_for_v1'

type Marked = Pick<HomeProjectEntry, 'id' | 'name'> & Partial<Pick<HomeProjectEntry, 'duzOrigin'>>

/** Keeps deleted projects out of sight, also while their folders still stand. */
export function entomb(entries: readonly Marked[], ids: readonly string[] = []): void {
  const names = entries.map(({ name }) => name)
  addToLocalList(IDS, [...entries.map(({ id }) => id), ...ids])
  addToLocalList(NAMES, names)
  for (const { duzOrigin } of entries) markDuzProjectDeleted(duzOrigin?.duz_project_id)
}

export function unentomb({ id, name, duzOrigin }: Marked): void {
  dropRemovals([id])
  removeFromLocalList(IDS, [id])
  removeFromLocalList(NAMES, [name])
  unmarkDuzProjectDeleted(duzOrigin?.duz_project_id)
}

/** A name hides only what has no life of its own on disk: a new project may take over a deleted one's name. */
export function visibleEntries<Entry extends Marked>(entries: readonly Entry[], by: 'id' | 'id or name') {
  const ids = new Set([...readLocalList(IDS), ...pendingRemovals().map(({ id }) => id)])
  const names = new Set(by === 'id' ? [] : readLocalList(NAMES))
  return entries.filter(({ id, name }) => !ids.has(id) && !names.has(name))
}

/** No folder of it is left here: whoever brings one back or along, also from a backup, wants to see it. */
export const markRemoved = (id: string) => addToLocalList(REMOVED, [id])

/** Which of the projects on the disk have come back after their deletion. */
export function returnedEntries<Entry extends Marked>(entries: readonly Entry[]): Entry[] {
  const removed = new Set([...readLocalList(REMOVED), ...missedReturns()])
  return entries.filter(({ id }) => removed.has(id))
}

/** Earlier versions could lose the mark of a removed folder, and then hid the project for ever. */
function missedReturns(): string[] {
  if (localStorage.getItem(LOOKED_AGAIN) === '1') return []
  const pending = new Set(pendingRemovals().map(({ id }) => id))
  return readLocalList(IDS).filter((id) => !pending.has(id))
}

/** Last of all that a return needs: whatever ends the page before, the next one goes on with it. */
export function settleReturns(entries: readonly Marked[]): void {
  for (const entry of entries) {
    unentomb(entry)
    removeFromLocalList(REMOVED, [entry.id])
  }
  if (localStorage.getItem(LOOKED_AGAIN) !== '1') localStorage.setItem(LOOKED_AGAIN, '1')
}

export const isTombstoned = (id: string): boolean => readLocalList(IDS).includes(id)

export const deletedDuzProjectIds = (): string[] => readLocalList(DUZ_IDS)
export const markDuzProjectDeleted = (id?: string | number | null) =>
  addToLocalList(DUZ_IDS, [id ? String(id) : null])
export const unmarkDuzProjectDeleted = (id?: string | number | null) =>
  removeFromLocalList(DUZ_IDS, [id ? String(id) : null])
