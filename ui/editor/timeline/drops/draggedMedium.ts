import type { EditorState, MediaItem } from '@/common/project'

/** The medium that a drag carries, cut to the range that came with it. */
export function draggedMedium({ media }: EditorState, data: DataTransfer): MediaItem | undefined {
  const id = data.getData('mediaId') || data.getData('text/plain')
  const item = media.find((candidate) => candidate.id === id)
  const [from, to] = data.getData('mediaRange').split(' ').map(Number)
  return item && to! > from! ? { ...item, isSubclip: true, subclipIn: from, subclipOut: to } : item
}

/** The medium that a drag carries, with the others that were chosen with it. */
export function draggedMedia(state: EditorState, data: DataTransfer): MediaItem[] {
  const held = draggedMedium(state, data)
  if (!held) return []
  const ids = data.getData('mediaIds').split(' ')
  const chosen = ids.flatMap((id) => state.media.find((item) => item.id === id) ?? [])
  return chosen.length > 1 ? chosen : [held]
}
