import { getOrMake } from '@/common/basics'
import { valuesEqual } from '@/common/graphics'
import { type EditorState, isOfClip, type TimelineClip } from '@/common/project'
import { type Ducking, loweringUnder, spokenFor } from '../ops/ducking'
import { allClips } from '../ops/find'
import { mapFreeClips } from '../ops/locks'

const levelsOf = ({ keyframes }: TimelineClip) =>
  (keyframes?.volume ?? []).flatMap(({ time, value }) => [100 * time, Number(value)])

/** Whether two songs go down alike, but for what was rounded when all of one became louder. */
function isAlike(one: TimelineClip, other: TimelineClip): boolean {
  const [levels, others] = [levelsOf(one), levelsOf(other)]
  return levels.length === others.length && levels.every((level, i) => Math.abs(level - others[i]!) < 0.5)
}

/** How speech lowers music before an edit and after it, also what of that lies elsewhere now. */
function loweringIn(before: EditorState, after: EditorState, ducking: Ducking) {
  const was = spokenFor(before, ducking)
  const there = new Set(spokenFor(after, ducking).map(({ id }) => id))
  // Who was silent with the track may speak elsewhere.
  const ids = [ducking.dialogTrackId].flat()
  const own = before.tracks.flatMap(({ id, clips }) => (ids.includes(id) ? clips : []))
  const is = spokenFor(after, ducking, new Set([...was, ...own].map(({ id }) => id)))
  const left = is.flatMap(({ id }) => (there.has(id) ? [] : id))
  const lowUnder = { ...ducking, dialogTrackId: [...ids, ...left] }
  return [loweringUnder(was, ducking), loweringUnder(is, left.length > 0 ? lowUnder : ducking)]
}

/** Music that was drawn low under speech is so wherever that is heard now, unless somebody has changed its volume. */
export function duckingAlong(before: EditorState, after: EditorState): EditorState {
  const isLow = ({ props }: TimelineClip) => props?.duckAmount === 0 && props.lowUnder
  const music = before.tracks === after.tracks ? [] : allClips(before.tracks).filter(isLow)
  if (music.length === 0) return after
  const known = new Map<string, ReturnType<typeof loweringIn>>()
  const lowered = (clip: TimelineClip, now: 0 | 1) => {
    const ducking = clip.props!.lowUnder as Ducking
    return getOrMake(known, JSON.stringify(ducking), () => loweringIn(before, after, ducking))[now]!(clip)
  }
  const drawn = music.filter((clip) => isAlike(lowered(clip, 0), clip))
  // The copy of a song lies under others who speak.
  const originalOf = (clip: TimelineClip) =>
    music.find(({ id }) => isOfClip(clip.id, id)) ?? drawn.find((one) => isAlike(one, clip))
  return mapFreeClips(after, (clip) => {
    if (!isLow(clip) || !drawn.includes(originalOf(clip)!)) return clip
    const anew = lowered(clip, 1)
    return isAlike(anew, clip) && valuesEqual(anew.props, clip.props) ? clip : anew
  })
}
