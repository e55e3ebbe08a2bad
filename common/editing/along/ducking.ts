import { getOrMake } from '@/common/basics'
import { type EditorState, isOfClip, type TimelineClip } from '@/common/project'
import { type Ducking, heardIn, loweringUnder, spokenFor } from '../ops/ducking'
import { allClips } from '../ops/find'
import { mapFreeClips } from '../ops/locks'

const levelsOf = ({ keyframes }: TimelineClip) =>
  (keyframes?.volume ?? []).map(({ time, value }) => `${time.toFixed(3)} ${value}`).join()

/** How speech lowers music before an edit and after it, also what of that lies on another track now. */
function loweringIn(before: EditorState, after: EditorState, ducking: Ducking) {
  const [was, is] = [spokenFor(before, ducking), spokenFor(after, ducking) ?? []]
  if (!was) return null
  const spoken = new Set([...was, ...is].map(({ id }) => id))
  return [was, heardIn(after).filter(({ id }) => spoken.has(id))].map((clips) =>
    loweringUnder(clips, ducking),
  )
}

/** Music that was drawn low under speech is so wherever that is heard now, unless somebody has changed its volume. */
export function duckingAlong(before: EditorState, after: EditorState): EditorState {
  const isLow = ({ props }: TimelineClip) => props?.duckAmount === 0 && props.lowUnder
  const music = before.tracks === after.tracks ? [] : allClips(before.tracks).filter(isLow)
  if (music.length === 0) return after
  const known = new Map<string, ReturnType<typeof loweringIn>>()
  const lowered = (clip: TimelineClip, now: 0 | 1) => {
    const ducking = clip.props!.lowUnder as Ducking
    const ways = getOrMake(known, JSON.stringify(ducking), () => loweringIn(before, after, ducking))
    return ways ? ways[now]!(clip) : clip
  }
  const drawn = music.filter((clip) => levelsOf(lowered(clip, 0)) === levelsOf(clip))
  return mapFreeClips(after, (clip) => {
    if (!isLow(clip) || !drawn.some(({ id }) => isOfClip(clip.id, id))) return clip
    const anew = lowered(clip, 1)
    return levelsOf(anew) === levelsOf(clip) ? clip : anew
  })
}
