/*
 * Compares shared content before and after an edit, looking closely only at what the edit
 * replaced. Checks of shape come first, since the later ones compare tracks and clips.
 */
import { isRecord } from '@/common/basics'
import { faultOfChanges } from '@/common/editing'
import { type Composition, createEditorState, type EditorState, isWhole } from '@/common/project'
import type { SharedContent } from './changes'

const fresh = createEditorState()

/**
 * An array is 'object' to typeof, so a list turned into a record would otherwise pass.
 */
const kindOf = (value: unknown) => (Array.isArray(value) ? 'list' : typeof value)

/** What every project has stays there, as what it was. */
const hasAll = (before: SharedContent, after: SharedContent) =>
  (Object.keys(before) as (keyof EditorState)[]).every(
    (field) => (fresh[field] ?? null) === null || kindOf(after[field] ?? undefined) === kindOf(before[field]),
  )

const isFilm = ({ tracks }: Composition) =>
  Array.isArray(tracks) && tracks.every((track) => isRecord(track) && Array.isArray(track.clips))

/** Whether an edit of somebody else leaves a project that everybody can open, see and save. */
export function isIntact(before: SharedContent, after: SharedContent): boolean {
  const { compositions = [] } = before
  // Compared by identity: a composition copied without any difference counts as changed too.
  const changed = (after.compositions ?? []).filter((one) => !compositions.includes(one))
  if (!hasAll(before, after) || !after.compositions?.length || !changed.every(isFilm)) return false
  const parts = Object.entries(after).filter(([field, value]) => value !== before[field as keyof EditorState])
  // What was already not whole before isn't held against this edit.
  if (!isWhole({ ...Object.fromEntries(parts), compositions: changed }) && isWhole(before)) return false
  return changed.every(({ id, tracks }) => {
    // A new composition is compared with no tracks, so all of its tracks count as changes.
    const then = compositions.find((one) => one.id === id)?.tracks ?? []
    return !faultOfChanges({ ...fresh, tracks: then }, { ...fresh, tracks })
  })
}
