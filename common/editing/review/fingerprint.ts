import { fnv1aHash32 } from '@/common/hash'
import type { EditorState } from '@/common/project'

const flag = (isSet: boolean | undefined) => (isSet ? 1 : 0)

/** Changes with the name, the tracks, the places of clips and the media; not with how anything looks. */
export function timelineFingerprint(state: EditorState | null | undefined): string {
  if (!state) return '0'
  const parts = [state.projectName ?? '']
  for (const track of state.tracks) {
    parts.push(`T:${track.id}:${track.type}:${flag(track.locked)}`)
    for (const { id, start, duration, inPoint, outPoint, locked } of track.clips)
      parts.push(`C:${id}:${start}:${duration}:${inPoint}:${outPoint}:${flag(locked)}`)
  }
  for (const { id } of state.media) parts.push(`M:${id}`)
  return fnv1aHash32(parts.join('|')).toString(16)
}
