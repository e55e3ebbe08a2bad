import { mayFail } from '@/common/basics'
import { withSlashes } from '@/common/media'
import { noteDeletedRevisions } from './cloudRevisions'
import { projectCompanions } from './companions'
import type { HomeProjectEntry } from './entries'
import { planRemovals } from './plans'
import { bringCompanionsBack, carryOutRemovals } from './removal'
import { entomb, unentomb } from './tombstones'

type Deletable = Pick<HomeProjectEntry, 'id' | 'name' | 'path'> & Partial<HomeProjectEntry>

/** Their folders still stand. */
const deleted = new Set<Deletable>()

function bringBack(entry: Deletable): void {
  deleted.delete(entry)
  void bringCompanionsBack(entry)
  unentomb(entry)
}

/** Whoever opens what they have just deleted wants it after all. */
export function keepOpened(path: string): void {
  for (const entry of deleted) if (withSlashes(entry.path ?? '') === withSlashes(path)) bringBack(entry)
}

/** Hides projects at once; what can't be taken back waits for `finish`, at the latest for the next start. */
export function deleteProjects(entries: readonly Deletable[], ids: readonly string[] = []) {
  noteDeletedRevisions(entries)
  // First: whoever is killed from here on finds them in the trash.
  planRemovals(entries)
  entomb(entries, ids)
  for (const entry of entries) deleted.add(entry)
  const traces = entries.flatMap((entry) =>
    projectCompanions().map((companion) => companion.onDeleted?.(entry)),
  )
  return {
    stoppedRuns: traces.reduce((sum, trace) => sum + (trace?.stoppedRuns ?? 0), 0),
    /** Moves folders to the trash and removes everything else; resolves when the folders have gone. */
    finish: () =>
      mayFail('[useProjects] Background delete failed:', () =>
        carryOutRemovals(entries.filter((entry) => deleted.delete(entry))),
      ),
    /** Brings everything back, as long as `finish` has not begun. */
    undo: () => entries.forEach(bringBack),
  }
}
