import { clipCarriesAudio, isSilenced, isTrackAudible } from '@/common/audio'
import {
  CUT_TOLERANCE_S,
  clipEnd,
  clipsById,
  type EditorState,
  isPieceOf,
  isSameTime,
  leadsFilm,
  mediumOf,
  type TimelineClip,
} from '@/common/project'
import { sourceRangeOf } from '@/common/speed'
import { sourceOf } from './changes'
import { hiding, shifted, shownAgain } from './fitted'
import { type Leader, leaderOf, shiftOf } from './leaders'

export interface Picture extends Leader {
  clip: TimelineClip
  /** What of its words is left. */
  said: Leader
}

/** Clips of the tracks that an edit has changed, and those of them that are new. Most tracks stay as they were. */
function changedClips(before: EditorState, after: EditorState) {
  const [was, is] = [before, after].map(({ tracks }) => new Set(tracks.map(({ clips }) => clips)))
  const known = new Set<string>()
  for (const { clips } of before.tracks) if (!is!.has(clips)) for (const { id } of clips) known.add(id)
  const now = new Map<string, TimelineClip>()
  for (const { clips } of after.tracks) if (!was!.has(clips)) for (const clip of clips) now.set(clip.id, clip)
  const added = [...now.values()].filter(({ id }) => !known.has(id))
  const isFilmChanged = before.tracks.some((track) => leadsFilm(track) && !is!.has(track.clips))
  return { known, now: isFilmChanged ? now : undefined, added }
}

/** Whether a picture of the film has a sound, in it or beside it. */
export function heardIn({ tracks, trackControls, media, linkedPairs }: EditorState) {
  const film = tracks.find(leadsFilm)
  const isAudible = film && isTrackAudible(film, tracks, trackControls)
  return (clip: TimelineClip): boolean =>
    linkedPairs.some(({ videoClipId }) => videoClipId === clip.id) ||
    (isAudible === true && !isSilenced(clip) && clipCarriesAudio(clip, mediumOf(clip, media)))
}

/** The pictures of the film, or those of them that are wanted, with what an edit has left of them. */
export function picturesIn(
  before: EditorState,
  after: EditorState,
  isWanted?: (clip: TimelineClip) => boolean,
): Picture[] {
  const soundOf = new Map(
    before.linkedPairs.map(({ videoClipId, audioClipId }) => [videoClipId, audioClipId]),
  )
  const isOf = (clip: TimelineClip, { id }: TimelineClip) => clip.id.startsWith(`${id}_`)
  const { known, now, added } = changedClips(before, after)
  const partsOf = (clip: TimelineClip) => {
    const same = now && known.has(clip.id) ? now.get(clip.id) : clip
    const isLike = ({ isFreezeFrame }: TimelineClip) => isFreezeFrame === clip.isFreezeFrame
    return same ? [same] : added.filter((one) => isPieceOf(one.id, clip.id) && isLike(one))
  }
  const stills = added.filter(({ isFreezeFrame }) => isFreezeFrame)
  /** A picture that stands still for a while is the same one, but nobody speaks. */
  const withStill = ({ id, isFreezeFrame }: TimelineClip, leader: Leader): Leader => {
    const still = stills.find((one) => isPieceOf(one.id, id))
    if (!still || isFreezeFrame) return leader
    const left = leader.left.map((stretch) => {
      const { start, duration } = stretch.now
      return isSameTime(start + duration, still.start)
        ? { ...stretch, now: { start, duration: duration + still.duration }, still: still.duration }
        : stretch
    })
    return { ...leader, left }
  }
  const film = new Set(after.tracks.find(leadsFilm)?.clips)
  return before.tracks.filter(leadsFilm).flatMap((track) => {
    // Where others took the place of a picture, what lay over it stays, and so do words that are heard beside it.
    const isReplaced = added.some((clip) => film.has(clip) && !track.clips.some((old) => isOf(clip, old)))
    const heard = clipsById(isReplaced ? before.tracks : [])
    return (isWanted ? track.clips.filter(isWanted) : track.clips).map((clip) => {
      const rest = leaderOf(clip, partsOf(clip), isReplaced)
      const isCovered = isReplaced && rest.left.every(({ from, place }) => isSameTime(place(from), from))
      const whole = isCovered ? leaderOf(clip, [clip]) : withStill(clip, rest)
      const sound = heard.get(soundOf.get(clip.id) ?? '') ?? clip
      const said = isReplaced ? leaderOf(sound, partsOf(sound)) : rest
      return { ...whole, clip, said }
    })
  })
}

/** Where the film ended, and how much later the last one of its pictures ends now. */
export interface Ends {
  end: number
  behind: number
}

export function endsOf(pictures: readonly Leader[]): Ends {
  const end = Math.max(0, ...pictures.map(({ to }) => to))
  const ends = pictures.flatMap(({ left }) => left.map(({ now }) => clipEnd(now)))
  return { end, behind: ends.length > 0 ? Math.max(...ends) - end : 0 }
}

/** How far pictures were moved together; null when they weren't. */
function commonShift(pictures: readonly Leader[]): number | null {
  const [first = 0, ...others] = pictures.map(shiftOf)
  return first !== null && others.every((by) => by !== null && isSameTime(by, first)) ? first : null
}

export const coversAll = (clip: TimelineClip, { from, to }: Leader) =>
  isSameTime(clip.start, from) && isSameTime(clipEnd(clip), to)

/** Whether some pictures are the halves of one that was cut. */
const areOneTake = (pictures: readonly Picture[]) =>
  pictures.length > 1 &&
  pictures.every(({ clip }, at) => {
    const before = pictures[at - 1]?.clip
    const goesOn = before && isSameTime(sourceRangeOf(before).out, sourceRangeOf(clip).in)
    return !before || (goesOn && sourceOf(before) === sourceOf(clip))
  })

/** So far words reach over a cut without a thought for the other picture. */
const WORDS_REACH_S = 1
export const reachOf = ({ duration }: TimelineClip) => Math.min(WORDS_REACH_S, duration / 4)

interface Below {
  under: readonly Picture[]
  own?: Leader
}

/** Those of the pictures that a clip really lies over, and the one that has it alone. */
export function picturesUnder(clip: TimelineClip, touched: readonly Picture[], isWords: boolean): Below {
  const reach = isWords ? reachOf(clip) : CUT_TOLERANCE_S
  const [start, end] = [clip.start + reach, clipEnd(clip) - reach]
  const under = touched.filter(({ from, to }) => start < to && end > from)
  const [one, last] = [under[0], under.at(-1)]
  if (!one || !last || (one.from <= start && end <= one.to)) return { under, own: one }
  // Of several it has the only one that is left, or all halves of one that was cut.
  const all = { from: one.from, to: last.to, left: under.flatMap(({ left }) => left) }
  const hasAll = (all.left.length === 1 && coversAll(clip, all)) || (isWords && areOneTake(under))
  return { under, own: hasAll ? all : undefined }
}

/** How far the cut was moved that a clip lies over; null where there is none now, or most of it lay over what is gone. */
function shiftOfCut(clip: TimelineClip, [one, other, ...more]: readonly Leader[]): number | null {
  if (!one || !other || more.length > 0 || clip.start <= one.from || clipEnd(clip) >= other.to) return null
  const [ahead, behind] = [one.left.at(-1)?.now, other.left[0]?.now]
  const [before, after] = [other.from - clip.start, clipEnd(clip) - other.from]
  if (ahead && behind) return isSameTime(clipEnd(ahead), behind.start) ? behind.start - other.from : null
  if (ahead && before > after - CUT_TOLERANCE_S) return clipEnd(ahead) - one.to
  return behind && after > before - CUT_TOLERANCE_S ? behind.start - other.from : null
}

/** With its cut; it covers no pictures before and behind the two, however short these are now. */
function movedWithCut(clip: TimelineClip, under: readonly Leader[]): TimelineClip | null {
  const by = shiftOfCut(clip, under)
  if (by === null) return null
  const moved = shifted(clip, by)
  const [first, last] = [under[0]?.left[0]?.now, under[1]?.left.at(-1)?.now]
  const head = first ? Math.max(0, first.start - moved.start) : 0
  const tail = last ? Math.max(0, clipEnd(moved) - clipEnd(last)) : 0
  return clip.type === 'audio' || head + tail < CUT_TOLERANCE_S ? moved : hiding(moved, head, tail)
}

/** A clip beside the pictures that it lies over, where these were only moved; null where they were cut. */
export function movedWith(
  clip: TimelineClip,
  { under, own }: Below,
  { end, behind }: Ends,
): TimelineClip | null {
  const isBehind = clip.start > end - CUT_TOLERANCE_S || (under.length === 0 && clipEnd(clip) > end)
  const by = isBehind ? behind : commonShift(under)
  if (by !== null) return shifted(own ? shownAgain(clip, own) : clip, by)
  return own ? null : movedWithCut(clip, under)
}

/** Whether something belongs to the film as a whole, from its beginning on. */
export const isOfFilm = (clip: TimelineClip, { own }: Below, { end }: Ends) =>
  clip.start < CUT_TOLERANCE_S && (!own || clipEnd(clip) > end - CUT_TOLERANCE_S)
