import { searchable } from '@/common/basics'
import type { HomeProjectEntry } from '@/ui/projects'

interface ShownBy {
  kind?: 'video' | 'graphic'
  /** Only what lies in this folder; without one, only what lies in none. */
  folderId?: string | null
  search: string
}

const changedAt = ({ lastSaved, modifiedAt = 0, createdAt = 0 }: HomeProjectEntry) =>
  Math.max(Date.parse(lastSaved ?? '') || 0, modifiedAt, createdAt)

/** The projects that a section shows, the one that was worked on last first. */
export function shownEntries(
  entries: readonly HomeProjectEntry[],
  { kind = 'video', folderId = null, search }: ShownBy,
): HomeProjectEntry[] {
  const wanted = searchable(search.trim())
  return entries
    .filter(
      (entry) =>
        (entry.projectType === 'graphic') === (kind === 'graphic') &&
        (kind === 'graphic' || (entry.folderId ?? null) === folderId) &&
        searchable(entry.name).includes(wanted),
    )
    .toSorted((a, b) => changedAt(b) - changedAt(a))
}

/** What is seen of a selection: nobody means to delete what a search hides. */
export const shownSelection = (
  selected: readonly string[],
  entries: readonly Pick<HomeProjectEntry, 'id'>[],
): string[] => selected.filter((chosen) => entries.some(({ id }) => id === chosen))
