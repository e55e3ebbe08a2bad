import { isCaption } from '@/common/captions'
import {
  CUT_TOLERANCE_S,
  clipEnd,
  type EditorState,
  isSameTime,
  leadsFilm,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { belongsToPicture, goesWithPicture, isSyncLocked } from '../ops/syncLock'
import { isVoice } from '../ops/voices'
import { captionsAlong, isAtSameTime, type Places, put } from './captions'
import { type Leader, mostShared, sharing, shiftOf } from './film/leaders'
import { reachOf } from './film/pictures'
import { filmPieces, haveStayed, type Piece, withBlack } from './film/pieces'
import { shifted, shownAgain, throughFilm, withPicture, withWords } from './film/placed'
import { sharedWith } from './film/speakers'
import { textsInRows } from './film/textRows'
import { sourceOf } from './sounds/linked'
import { whereNow } from './whereNow'

const NONE: Places = new Map()

/** Where clips are that an edit itself has left in their places. */
function unmoved({ clips }: TimelineTrack, after: TimelineTrack): readonly TimelineClip[] {
  if (clips === after.clips) return clips
  const now = new Map(after.clips.map((clip) => [clip.id, clip]))
  return clips.filter((clip) => now.has(clip.id) && isAtSameTime(now.get(clip.id)!, clip))
}

const within = (pieces: readonly Piece[], from: number, to: number): Leader => ({
  from,
  to,
  left: pieces
    .flatMap(({ left }) => left)
    .map((one) => ({ ...one, from: Math.max(from, one.from), to: Math.min(to, one.to) }))
    .filter((one) => one.to > one.from)
    .map((one) => {
      const start = one.place(one.from)
      return { ...one, now: { start, duration: one.place(one.to) - start } }
    }),
})

/**
 * It begins where the picture lies now that it began over, or the next one that is left of those below it; null where
 * none is. Just before a cut it begins for what comes then.
 */
function beginningOf(
  clip: TimelineClip,
  touched: readonly Piece[],
): { start: number; isOwn: boolean } | null {
  const [only, ...others] = touched
  if (only?.by !== undefined && others.length === 0) return { start: clip.start + only.by, isOwn: true }
  const [reach, end] = [reachOf(clip), clipEnd(clip)]
  const first = touched.findIndex(({ from, to }) => {
    const [behind, ahead] = [clip.start - from, to - clip.start]
    return ahead > CUT_TOLERANCE_S && (ahead > behind || ahead > reach)
  })
  const under = touched.filter(({ from }, at) => at === first || (at > first && from < end - reach))
  const next = under.flatMap(({ left }) => left).find(({ to }) => to > clip.start + CUT_TOLERANCE_S)
  if (!next) return null
  const isOwn = isSameTime(next.from, under[0]!.from)
  const start = next.place(isOwn ? clip.start : Math.max(next.from, clip.start))
  // Pictures can change places under what lies over all of them.
  const own = within(under, clip.start, end).left.map(({ now }) => now)
  const hasStayed = sharedWith(clip, own) > sharedWith({ ...clip, start }, own) + CUT_TOLERANCE_S
  return { start: hasStayed ? clip.start : start, isOwn: under[0]!.left.length > 0 }
}

/** What is left of one take below a title when something was cut out of its middle. */
function restOfTake(
  clip: TimelineClip,
  touched: readonly Piece[],
  film: readonly TimelineClip[],
): Leader | undefined {
  const areEndsLeft = [touched[0], touched.at(-1)].every((piece) => piece && piece.left.length > 0)
  if (touched.length < 3 || !areEndsLeft) return undefined
  const pictures = film.filter((one) => one.start < clipEnd(clip) && clipEnd(one) > clip.start)
  const [source, ...others] = new Set(pictures.map(sourceOf))
  if (!source || others.length > 0) return undefined
  return within(touched, Math.min(...pictures.map(({ start }) => start)), Math.max(...pictures.map(clipEnd)))
}

/** What goes with pictures on tracks with Sync Lock, as they lie beside their pictures after an edit by hand. */
export function alongByHand(before: EditorState, after: EditorState): Places {
  const [film, filmNow] = [before, after].map(({ tracks }) => tracks.find(leadsFilm))
  if (!film || !filmNow || film.clips === filmNow.clips) return NONE
  const tracks = before.tracks.filter((track) => !leadsFilm(track) && isSyncLocked(before, track))
  if (tracks.length === 0) return NONE
  const pieces = filmPieces(before, after)
  if (haveStayed(pieces)) return NONE
  const whole = withBlack(pieces)
  const [touchedBy, behindFilm] = [sharing(whole), whole.at(-1)!]
  const places = new Map<string, TimelineClip | null>()
  const isOverFirstCut = (end: number) => film.clips.some((clip) => clipEnd(clip) < end)
  let rows: ReadonlySet<TimelineClip> | undefined
  const cutNow = whereNow(before, after)
  const titlePlace = (clip: TimelineClip): TimelineClip | null => {
    const reach = reachOf(clip)
    // The film's own title stays at its beginning.
    if (clip.start < CUT_TOLERANCE_S && isOverFirstCut(clipEnd(clip) - reach))
      return throughFilm(clip, behindFilm.from, behindFilm.by!)
    const touched = touchedBy(clip)
    const own =
      restOfTake(clip, touched, film.clips) ??
      touched.find(({ from, to }) => from <= clip.start + reach && clipEnd(clip) - reach <= to)
    if (!own) {
      const begins = beginningOf(clip, touched)
      return begins && shifted(clip, begins.start - clip.start)
    }
    const by = shiftOf(own)
    if (by !== null) return shifted(shownAgain(clip, own), by)
    if (!mostShared(clip, own.left)) return null
    rows ??= textsInRows(before.tracks)
    return rows.has(clip) ? withWords(clip, own) : withPicture(shownAgain(clip, own), own)
  }

  /** Cutaways and photos are somebody's choice: none goes with its picture, it waits at the cut. */
  const picturePlace = (clip: TimelineClip): TimelineClip => {
    if (clip.start < CUT_TOLERANCE_S && isOverFirstCut(clipEnd(clip)))
      return throughFilm(clip, behindFilm.from, behindFilm.by!)
    const touched = touchedBy(clip)
    // What begins with its picture goes on doing so, however much of that is cut off or comes back.
    const first = touched.find(({ from }) => isSameTime(from, clip.start))?.left[0]
    if (first) return shifted(clip, first.now.start - clip.start)
    const { start } = beginningOf(clip, touched) ?? { start: cutNow(clip.start).time }
    return shifted(clip, start - clip.start)
  }

  const led = new Set(before.linkedPairs.map(({ audioClipId }) => audioClipId))
  const captions: TimelineClip[] = []
  const orphans: TimelineClip[] = []
  for (const track of tracks) {
    const now = after.tracks.find(({ id }) => id === track.id)
    for (const clip of now ? unmoved(track, now) : []) {
      // A look lies over the film's time, whatever is seen there.
      if (led.has(clip.id) || clip.type === 'effect' || !goesWithPicture(clip)) continue
      if (isCaption(clip)) captions.push(clip)
      else if (isVoice(clip, track)) {
        const begins = beginningOf(clip, touchedBy(clip))
        put(places, clip, begins && shifted(clip, begins.start - clip.start))
        if (begins && !begins.isOwn) orphans.push(clip)
      } else put(places, clip, belongsToPicture(clip) ? titlePlace(clip) : picturePlace(clip))
    }
  }

  // Who would speak over others now belonged to the picture that is gone.
  const voicesOn = (track: TimelineTrack) =>
    track.clips.filter((one) => isVoice(one, track) && !led.has(one.id))
  const voices = orphans.length > 0 ? before.tracks.flatMap(voicesOn) : []
  const placeOf = (one: TimelineClip) => (places.has(one.id) ? places.get(one.id) : one) ?? []
  for (const clip of orphans) {
    const speaking = voices.filter((one) => one !== clip).flatMap(placeOf)
    if (sharedWith(places.get(clip.id) ?? clip, speaking) > clip.duration / 2) places.set(clip.id, null)
  }
  return captionsAlong(before, after, captions, touchedBy, places)
}
