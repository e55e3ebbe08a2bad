import { valuesEqual } from '@/common/graphics'
import {
  COMPOSITION_FIELDS,
  CONTENT_FIELDS,
  type EditorState,
  KEPT_FIELDS,
  type MediaItem,
  ORIGINS,
} from '@/common/project'
import { withoutHidden } from '../actions/selection'
import { usedTables } from '../ops/grade'

/** Of a medium, only these change in steps; all else are facts that arrive by themselves. */
const UNDOABLE_FIELDS = ['path', 'url', 'fileMark', 'status', 'removed', 'subclipIn', 'subclipOut'] as const

function restoreMedium(stored: MediaItem, present?: MediaItem, left?: MediaItem): MediaItem {
  if (!present || present === stored) return stored
  const restored = { ...present }
  for (const field of UNDOABLE_FIELDS) {
    // Found out since, such as that its file is gone.
    if (left && left[field] === stored[field]) continue
    if (field in stored) Object.assign(restored, { [field]: stored[field] })
    else delete restored[field]
  }
  // They are noted without a step, and lost in one.
  for (const field of ORIGINS) if (field in stored) Object.assign(restored, { [field]: stored[field] })
  return restored
}

function restoreMedia(stored: MediaItem[], present: MediaItem[], left: MediaItem[] = []): MediaItem[] {
  if (stored === present) return stored
  const now = new Map(present.map((item) => [item.id, item]))
  const then = new Map(left.map((item) => [item.id, item]))
  return stored.map((item) => restoreMedium(item, now.get(item.id), then.get(item.id)))
}

/** Mostly set without a step of their own, like those below; they belong together, and to one composition. */
const RANGE = COMPOSITION_FIELDS.filter((field) => field !== 'markers')
const ALONE: (keyof EditorState)[][] = [['sourceMarks'], ['captionExportMode']]

const isSame = (fields: readonly (keyof EditorState)[], a: EditorState, b: EditorState) =>
  fields.every((field) => a[field] === b[field])

/** Another state, looked at as this one is. */
export function seenAs(present: EditorState, stored: EditorState): EditorState {
  const seen = { ...stored }
  for (const field of KEPT_FIELDS) {
    if (field in present) Object.assign(seen, { [field]: present[field] })
    else delete (seen as Partial<EditorState>)[field]
  }
  return seen
}

/**
 * A state of the history as it comes back: the old work with what is known today. `left` is the state as the step that
 * the history leaves had recorded it: what is the same in both was set since, and stays.
 */
export function restoreState(stored: EditorState, present: EditorState, left?: EditorState): EditorState {
  const media = restoreMedia(stored.media, present.media, left?.media)
  const restored = seenAs(present, { ...stored, media })
  const isSameFilm = stored.activeCompositionId === present.activeCompositionId
  // What the hand draws to and fro takes a range along each time anew.
  for (const fields of isSameFilm && left !== stored ? [RANGE, ...ALONE] : ALONE)
    if (left && (isSame(fields, left, stored) || (fields === RANGE && !isSame(fields, left, present))))
      for (const field of fields) Object.assign(restored, { [field]: present[field] })
  if (present.lutTables !== stored.lutTables) {
    // Copied colours may name tables that the stored state doesn't have yet.
    const lutTables = usedTables({ ...restored, lutTables: { ...stored.lutTables, ...present.lutTables } })
    if (Object.keys(lutTables).some((id) => !stored.lutTables?.[id])) Object.assign(restored, { lutTables })
  }
  return withoutHidden(restored)
}

/** Whether nothing changed that a step could bring back. */
export const isSameWork = (a: EditorState, b: EditorState): boolean => a === b || isSame(CONTENT_FIELDS, a, b)

/** The later state; an edit that says nothing new has changed no work. */
export const withSameWork = (before: EditorState, after: EditorState): EditorState =>
  !isSameWork(before, after) && CONTENT_FIELDS.every((field) => valuesEqual(before[field], after[field]))
    ? Object.assign({ ...after }, ...CONTENT_FIELDS.map((field) => ({ [field]: before[field] })))
    : after
