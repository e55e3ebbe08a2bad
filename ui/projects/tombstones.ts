import type { HomeProjectEntry } from './entries'
import { addToLocalList, readLocalList, removeFromLocalList } from './localSets'

const IDS = 'dravik_deleted_project_ids_v1'
const NAMES = 'dravik_deleted_project_names_v1'
const DUZ_IDS = 'dravik_deleted_duz_project_ids_v1'
const REMOVED = 'zq_removed_project_ids_v1'

type Marked = Pick<HomeProjectEntry, 'id' | 'name'>

/** Keeps deleted projects out of sight, also while their folders still stand. */
export function entomb(entries: readonly Marked[], ids: readonly string[] = []): void {
  addToLocalList(IDS, [...entries.map(({ id }) => id), ...ids])
  addToLocalList(
    NAMES,
    entries.map(({ name }) => name),
  )
}

export function unentomb({ id, name }: Marked): void {
  removeFromLocalList(IDS, [id])
  removeFromLocalList(NAMES, [name])
}

/** A name hides only what has no life of its own on disk: a new project may take over a deleted one's name. */
export function visibleEntries<Entry extends Marked>(
  entries: readonly Entry[],
  by: 'id' | 'id or name',
): Entry[] {
  const ids = new Set(readLocalList(IDS))
  const names = new Set(by === 'id' ? [] : readLocalList(NAMES))
  return entries.filter(({ id, name }) => !ids.has(id) && !names.has(name))
}

/** The folder is gone for good: whoever brings it back, from a backup for example, wants to see it. */
export const markRemoved = (id: string) => addToLocalList(REMOVED, [id])
export const removedIds = (): string[] => readLocalList(REMOVED)

export function unentombReturned<Entry extends Marked>(
  entries: readonly Entry[],
  removed: readonly string[],
): Entry[] {
  const returned = entries.filter(({ id }) => removed.includes(id))
  for (const entry of returned) {
    unentomb(entry)
    removeFromLocalList(REMOVED, [entry.id])
  }
  return returned
}

export const isTombstoned = (id: string): boolean => readLocalList(IDS).includes(id)

export const deletedDuzProjectIds = (): string[] => readLocalList(DUZ_IDS)
export const markDuzProjectDeleted = (id?: string | number | null) =>
  addToLocalList(DUZ_IDS, [id ? String(id) : null])
export const unmarkDuzProjectDeleted = (id?: string | number | null) =>
  removeFromLocalList(DUZ_IDS, [id ? String(id) : null])
