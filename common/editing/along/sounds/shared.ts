import { getOrMake, keptFor } from '@/common/basics'
import {
  clipEnd,
  clipsById,
  type EditorState,
  type LinkedPair,
  SAME_TIME_S,
  type TimelineClip,
} from '@/common/project'
import { cutClip } from '../../ops/cut'
import { isHeld } from '../../ops/locks'
import { replaceClips } from '../../ops/replace'

/** Sounds that several pictures lead, with these. */
const sharedSounds = keptFor((pairs: readonly LinkedPair[]): ReadonlyMap<string, ReadonlySet<string>> => {
  const pictures = new Map<string, Set<string>>()
  for (const pair of pairs) getOrMake(pictures, pair.audioClipId, () => new Set()).add(pair.videoClipId)
  return new Map([...pictures].filter(([, ids]) => ids.size > 1))
})

/** Where the later pictures of a sound begin, as far as it is heard there; none while some are seen at once. */
function cutsOf(sound: TimelineClip, pictures: readonly TimelineClip[]): number[] {
  const ordered = pictures.toSorted((a, b) => a.start - b.start)
  const isInTurn = ordered.every((clip, i) => i === 0 || clipEnd(ordered[i - 1]!) <= clip.start + SAME_TIME_S)
  if (!isInTurn) return []
  return ordered
    .slice(1)
    .map(({ start }) => start)
    .filter((time) => time > sound.start + SAME_TIME_S && time < clipEnd(sound) - SAME_TIME_S)
}

/**
 * A picture that another one was laid over lies there in two pieces. Its sound goes on below, cut where the second piece
 * begins: deleting, moving or speeding up one of them would else do the same to the voice of the other.
 */
export function soundsCutWithPictures(state: EditorState): EditorState {
  const sounds = sharedSounds(state.linkedPairs)
  if (!sounds.size) return state
  const clips = clipsById(state.tracks)
  return replaceClips(state, (sound, track) => {
    const pictures = [...(sounds.get(sound.id) ?? [])].flatMap((id) => clips.get(id) ?? [])
    if (pictures.length === 0 || isHeld(track, sound)) return undefined
    const pieces = cutsOf(sound, pictures).reduce<TimelineClip[]>(
      (done, time) => [...done.slice(0, -1), ...cutClip(done.at(-1)!, time)],
      [sound],
    )
    return pieces.length > 1 ? pieces : undefined
  })
}
