import { CONTENT_FIELDS, type EditorState, KEPT_FIELDS, type MediaItem } from '@/common/project'

/** Of a medium, only these change in steps; all else are facts that arrive by themselves. */
const UNDOABLE_MEDIA_FIELDS = ['path', 'url', 'status', 'subclipIn', 'subclipOut'] as const

function restoreMedium(stored: MediaItem, present: MediaItem | undefined): MediaItem {
  if (!present || present === stored) return stored
  const restored = { ...present }
  // A copy with a constant rate has taken the place of the file since.
  const wasConverted = stored.isVFR && !present.isVFR
  for (const field of UNDOABLE_MEDIA_FIELDS) {
    if (wasConverted && (field === 'path' || field === 'url')) continue
    if (field in stored) Object.assign(restored, { [field]: stored[field] })
    else delete restored[field]
  }
  return restored
}

function restoreMedia(stored: MediaItem[], present: MediaItem[]): MediaItem[] {
  if (stored === present) return stored
  const now = new Map(present.map((item) => [item.id, item]))
  return stored.map((item) => restoreMedium(item, now.get(item.id)))
}

/** A state of the history as it comes back: the old work with what is known today. */
export function restoreState(stored: EditorState, present: EditorState): EditorState {
  const restored: EditorState = { ...stored, media: restoreMedia(stored.media, present.media) }
  for (const field of KEPT_FIELDS) {
    if (field in present) Object.assign(restored, { [field]: present[field] })
    else delete (restored as Partial<EditorState>)[field]
  }
  return restored
}

/** Whether nothing changed that a step could bring back. */
export const isSameWork = (a: EditorState, b: EditorState): boolean =>
  a === b || CONTENT_FIELDS.every((field) => a[field] === b[field])
