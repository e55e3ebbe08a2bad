/*
 * Works out where clips on Sync Lock tracks belong after the main track was edited by hand. The
 * film is split into runs that moved by one amount, and what lies within a run takes over its
 * shift. Captions come second, because they follow the voice that speaks them and need its new
 * place. What no run settles is collected in `rest` and left to `belongings`, which gets the
 * places found so far.
 */
import { isCaption } from '@/common/captions'
import {
  CUT_TOLERANCE_S,
  clipEnd,
  type EditorState,
  holdsSounds,
  inTimeOrder,
  isMainTrack,
  isSameTime,
  type TimelineClip,
  type TimelineTrack,
  trackEnd,
} from '@/common/project'
import { belongings, type Places } from './belongings'
import { shifted } from './besideLeader'
import { evenRuns, type Run, runUnder } from './evenRuns'
import { isSaidBy, speakersAmong } from './speakers'
import { goesWithPicture, isSyncLocked } from './syncLock'
import { isNamedMusic, isVoice } from './voices'

const NONE: Places = new Map()

/** Where clips are that an edit itself has left in their places. */
function unmoved({ clips }: TimelineTrack, after: TimelineTrack): readonly TimelineClip[] {
  if (clips === after.clips) return clips
  const now = new Map(after.clips.map((clip) => [clip.id, clip]))
  // Exact comparison: a clip that the edit itself moved, trimmed or removed drops out and isn't
  // shifted a second time.
  return clips.filter(({ id, start, duration }) => {
    const is = now.get(id)
    return is?.start === start && is.duration === duration
  })
}

/**
 * A single run with shift 0 must reach from the first clip to the end of the track; if it covers
 * less, some picture was cut or removed.
 */
const hasStayed = ([run, ...others]: readonly Run[], { clips }: TimelineTrack) =>
  run?.by === 0 &&
  others.length === 0 &&
  isSameTime(run.from, Math.min(...clips.map(({ start }) => start))) &&
  isSameTime(run.to, trackEnd({ clips }))

/** Titles, captions and voices on tracks with Sync Lock, as they lie beside their pictures after an edit by hand. */
export function alongByHand(before: EditorState, after: EditorState): Places {
  const [film, filmNow] = [before, after].map(({ tracks }) => tracks.find(isMainTrack))
  // The same array means that the edit left the pictures alone.
  if (!film || !filmNow || film.clips === filmNow.clips) return NONE
  const tracks = before.tracks.filter((track) => !isMainTrack(track) && isSyncLocked(before, track))
  if (tracks.length === 0) return NONE
  const runs = evenRuns(film, filmNow)
  if (hasStayed(runs, film)) return NONE
  const places = new Map<string, TimelineClip | null>()
  const [end, led] = [trackEnd(film), new Set(before.linkedPairs.map(({ audioClipId }) => audioClipId))]
  const rest = new Set<string>()
  const captions: TimelineClip[] = []
  for (const track of tracks) {
    const now = after.tracks.find(({ id }) => id === track.id)
    for (const clip of now ? unmoved(track, now) : []) {
      // Linked sounds are left out here; they are no loose companions of a picture.
      if (led.has(clip.id)) continue
      if (isCaption(clip)) captions.push(clip)
      else if (goesWithPicture(clip, track)) follow(clip)
    }
  }
  function follow(clip: TimelineClip) {
    // At the very beginning or end of the film a run doesn't decide; `belongings` has its own
    // rules for clips there.
    const isAtEdge = clip.start < CUT_TOLERANCE_S || clipEnd(clip) > end - CUT_TOLERANCE_S
    const run = isAtEdge ? undefined : runUnder(runs, clip.start, clipEnd(clip))
    // A run with shift 0 leaves no entry, so a clip absent from both `places` and `rest` stays
    // where it is.
    if (!run) rest.add(clip.id)
    else if (run.by !== 0) places.set(clip.id, shifted(clip, run.by))
  }
  const voices = new Set<TimelineClip>()
  const others: TimelineClip[] = []
  // Looks at tracks without Sync Lock too, since a caption may be spoken by a voice there.
  for (const track of captions.length > 0 ? before.tracks.filter(holdsSounds) : []) {
    const now = after.tracks.find(({ id }) => id === track.id)
    // Begins with the whole track and loses what is unmoved; if the track is gone, its clips all
    // count as moved.
    const moved = new Set(now?.clips === track.clips ? [] : track.clips)
    for (const clip of now && moved.size > 0 ? unmoved(track, now) : []) moved.delete(clip)
    for (const clip of track.clips) {
      if (led.has(clip.id)) continue
      if (isVoice(clip, track) && !moved.has(clip)) voices.add(clip)
      else if (isVoice(clip, track)) others.push(clip)
      else if (!isNamedMusic(clip, track) && !runUnder(runs, clip.start, clipEnd(clip))) others.push(clip)
    }
  }
  const speakerOf = speakersAmong([...voices, ...others])
  for (const caption of inTimeOrder(captions)) {
    const speaker = speakerOf(caption, (sound) => !voices.has(sound) || isSaidBy(caption, sound))
    // Captions stay with their voice, also with one that goes on over the cut or has no Sync Lock.
    if (!speaker) follow(caption)
    else if (!voices.has(speaker) || rest.has(speaker.id)) rest.add(caption.id)
    else {
      // A voice going from 10 to 7 gives -3, and its caption at 11 lands at 8. A voice without an
      // entry gives 0.
      const by = (places.get(speaker.id) ?? speaker).start - speaker.start
      if (by !== 0) places.set(caption.id, shifted(caption, by))
    }
  }
  if (rest.size === 0) return places
  for (const [id, place] of belongings(before, after, ({ id }) => rest.has(id), places)) places.set(id, place)
  return places
}
