import { projectCompanions } from './companions'
import type { HomeProjectEntry } from './entries'
import { carryOutRemovals, dropRemovals, planRemovals } from './removal'
import { entomb, markDuzProjectDeleted, unentomb, unmarkDuzProjectDeleted } from './tombstones'

type Deletable = Pick<HomeProjectEntry, 'id' | 'name' | 'path'> & Partial<HomeProjectEntry>

export interface Deletion {
  /** Runs of the projects that were stopped. */
  stoppedRuns: number
  /** Removes folders and everything else for good. */
  finish(): Promise<void>
  /** Brings everything back, as long as `finish` has not begun. */
  undo(): void
}

/** Hides projects at once; what can't be taken back waits for `finish`, at the latest for the next start. */
export function deleteProjects(entries: readonly Deletable[], ids: readonly string[] = []): Deletion {
  entomb(entries, ids)
  planRemovals(entries)
  for (const { duzOrigin } of entries) markDuzProjectDeleted(duzOrigin?.duz_project_id)
  const traces = entries.flatMap((entry) =>
    projectCompanions().map((companion) => companion.onDeleted?.(entry as HomeProjectEntry)),
  )
  return {
    stoppedRuns: traces.reduce((sum, trace) => sum + (trace?.stoppedRuns ?? 0), 0),
    finish: () =>
      carryOutRemovals(entries).catch((error) =>
        console.error('[useProjects] Background delete failed:', error),
      ),
    undo() {
      dropRemovals(entries.map(({ id }) => id))
      for (const entry of entries) {
        unentomb(entry)
        unmarkDuzProjectDeleted(entry.duzOrigin?.duz_project_id)
      }
      for (const trace of traces) trace?.restore?.()
    },
  }
}
