import { isCaption } from '@/common/captions'
import {
  CUT_TOLERANCE_S,
  clipEnd,
  type EditorState,
  holdsSounds,
  isMainTrack,
  isSameTime,
  type TimelineClip,
  type TimelineTrack,
  trackEnd,
} from '@/common/project'
import { belongings, type Places } from './belongings'
import { shifted } from './besideLeader'
import { evenRuns, type Run, runUnder } from './evenRuns'
import { goesWithPicture, isSyncLocked } from './syncLock'
import { isNamedMusic, isVoice } from './voices'

const NONE: Places = new Map()

/** Where clips are that an edit itself has left in their places. */
function unmoved({ clips }: TimelineTrack, after: TimelineTrack): readonly TimelineClip[] {
  if (clips === after.clips) return clips
  const now = new Map(after.clips.map((clip) => [clip.id, clip]))
  return clips.filter(({ id, start, duration }) => {
    const is = now.get(id)
    return is?.start === start && is.duration === duration
  })
}

const hasStayed = ([run, ...others]: readonly Run[], { clips }: TimelineTrack) =>
  run?.by === 0 &&
  others.length === 0 &&
  isSameTime(run.from, Math.min(...clips.map(({ start }) => start))) &&
  isSameTime(run.to, trackEnd({ clips }))

/** Titles, captions and voices on tracks with Sync Lock, as they lie beside their pictures after an edit by hand. */
export function alongByHand(before: EditorState, after: EditorState): Places {
  const [film, filmNow] = [before, after].map(({ tracks }) => tracks.find(isMainTrack))
  if (!film || !filmNow || film.clips === filmNow.clips) return NONE
  const tracks = before.tracks.filter((track) => !isMainTrack(track) && isSyncLocked(before, track))
  if (tracks.length === 0) return NONE
  const runs = evenRuns(film, filmNow)
  const places = new Map<string, TimelineClip | null>()
  const [end, led] = [trackEnd(film), new Set(before.linkedPairs.map(({ audioClipId }) => audioClipId))]
  const rest = new Set<string>()
  const speaking = new Set<string>()
  let isVoiceLeft = false
  for (const track of tracks) {
    const now = after.tracks.find(({ id }) => id === track.id)
    for (const clip of now ? unmoved(track, now) : []) {
      if (!goesWithPicture(clip, track) || led.has(clip.id)) continue
      const isSpoken = clip.type === 'audio'
      if (isSpoken || isCaption(clip)) speaking.add(clip.id)
      const isAtEdge = clip.start < CUT_TOLERANCE_S || clipEnd(clip) > end - CUT_TOLERANCE_S
      const run = isAtEdge ? undefined : runUnder(runs, clip.start, clipEnd(clip))
      if (!run) {
        rest.add(clip.id)
        isVoiceLeft ||= isSpoken
      } else if (run.by !== 0) places.set(clip.id, shifted(clip, run.by))
    }
  }
  // Captions stay with a narration that goes on over the cut, also with one that has no Sync Lock.
  isVoiceLeft ||= before.tracks.some(
    (track) =>
      holdsSounds(track) &&
      !tracks.includes(track) &&
      track.clips.some(
        (clip) =>
          !led.has(clip.id) &&
          (isVoice(clip, track) ||
            (!isNamedMusic(clip, track) && !runUnder(runs, clip.start, clipEnd(clip)))),
      ),
  )
  if ((rest.size === 0 && !isVoiceLeft) || hasStayed(runs, film)) return places
  if (isVoiceLeft) for (const id of speaking) places.delete(id)
  // Where one has to wait for another, so do those behind it, and their captions.
  const isMeant = ({ id }: TimelineClip) => rest.has(id) || (isVoiceLeft && speaking.has(id))
  for (const [id, place] of belongings(before, after, isMeant)) places.set(id, place)
  return places
}
