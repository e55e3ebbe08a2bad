import { clipAudioOf, clipCarriesAudio } from '@/common/audio'
import { type EditorState, type MediaItem, mediumOf, type TimelineClip } from '@/common/project'
import { sourceRangeOf } from '@/common/speed'
import { newSourceOf } from './newSource'
import type { EditorAction } from './reducer/table'

/** Seconds that a film may be shorter than what it was made of. */
const ROUNDING_S = 0.1

interface Made {
  /** The second of the clip's source with which the new one begins. */
  begins?: number
  /** It sounds as the clip did; else the clip's sound goes on beside it. */
  hasSound?: boolean
}

/**
 * Has a clip show what was made of its picture, at its place, as long and with the sound as before. Null when the new
 * film or picture has not all that the clip shows.
 */
export function playInstead(
  { media }: Pick<EditorState, 'media'>,
  clip: TimelineClip,
  made: MediaItem,
  { begins = 0, hasSound = false }: Made = {},
): EditorAction[] | null {
  const { id: clipId } = clip
  const { in: from, out: to } = sourceRangeOf(clip)
  const newInPoint = Math.max(0, from - begins)
  const newOutPoint = newInPoint + to - from
  if (from < begins - ROUNDING_S || newOutPoint > (made.duration || Infinity) + ROUNDING_S) return null
  const payload = { clipId, ...newSourceOf(made), newInPoint, newOutPoint, sameTakeFrom: begins }
  const replace: EditorAction = { type: 'REPLACE_CLIP_SOURCE', payload }
  if (hasSound || clip.type !== 'video') return [replace]
  const medium = mediumOf(clip, media)
  return [
    clipCarriesAudio(clip, medium)
      ? { type: 'EXTRACT_AUDIO_FROM_CLIP', payload: { clipId } }
      : { type: 'UPDATE_CLIP_AUDIO', payload: { clipId, audio: { ...clipAudioOf(clip), muted: true } } },
    replace,
  ]
}
