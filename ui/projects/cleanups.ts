/*
 * Tidies what earlier versions left in localStorage, once for each of two jobs. Both feed the
 * tombstone lists, so what they find counts as deleted from then on, and each leaves a flag that
 * makes later calls return at once.
 */
import { storeJson } from '@/common/basics'
import type { HomeProjectEntry } from './entries'
import { addToLocalList, readLocalList } from './localSets'

const TOMBSTONES = 'dravik_deleted_project_ids_v1'
const TOMBSTONE_NAMES = 'dravik_deleted_project_names_v1'
const OLDER_TOMBSTONES = ['dravik_dashboard_deleted_project_ids_v1', 'dravik_dashboard_tombstones_v1']
const MIGRATED = 'dravik_tombstone_migration_v2_done'
const PURGED = 'dravik_purged_v1_done'
export const CACHE_KEY = 'dravik_dashboard_projects_v1'

/** Takes over what older versions knew of deleted projects. */
export function migrateTombstones(): void {
  if (localStorage.getItem(MIGRATED) === '1') return
  addToLocalList(TOMBSTONES, OLDER_TOMBSTONES.flatMap(readLocalList))
  localStorage.setItem(MIGRATED, '1')
}

/**
 * Matches "C:\Reel", "/Users/ada/Reel" and whatever contains a backslash; an id like "proj_1"
 * passes.
 */
const PATH_AS_ID = /^[a-z]:[\\/]|\\|^\/(?:Users|home|Volumes|mnt|var|opt)\//i

/** Drops entries of older versions that have a path in the place of their id. */
export function purgeBadProjectEntries() {
  if (localStorage.getItem(PURGED) === '1') return { skipped: true }
  // Set before the cache is parsed: if that throws, the next call skips the job instead of
  // throwing again.
  localStorage.setItem(PURGED, '1')
  const cached: unknown = JSON.parse(localStorage.getItem(CACHE_KEY) ?? '[]')
  if (!Array.isArray(cached)) return { skipped: true, reason: 'projects-cache-not-array' }
  const isBad = (entry: Partial<HomeProjectEntry> | null) =>
    typeof entry === 'object' && entry !== null && (!entry.id || PATH_AS_ID.test(String(entry.id)))
  const bad: Partial<HomeProjectEntry>[] = cached.filter(isBad)
  const badNames = bad.map(({ name }) => name).filter((name): name is string => Boolean(name))
  // Entries without an id are dropped too, but leave at most their name behind.
  const badIds = bad.map(({ id }) => id).filter((id): id is string => typeof id === 'string' && id !== '')
  addToLocalList(TOMBSTONE_NAMES, badNames)
  addToLocalList(TOMBSTONES, badIds)
  // The cache is written again only when something was dropped.
  if (bad.length > 0)
    storeJson(
      CACHE_KEY,
      cached.filter((entry) => !isBad(entry)),
    )
  return { skipped: false, droppedLocal: bad.length, badNames, badIds }
}
