import { clipAudioOf, clipCarriesAudio, isTrackAudible } from '@/common/audio'
import {
  CUT_TOLERANCE_S,
  clipEnd,
  type EditorState,
  inTimeOrder,
  isMainTrack,
  isPieceOf,
  isSameTime,
  type TimelineClip,
  trackEnd,
} from '@/common/project'
import { sourceRangeOf } from '@/common/speed'
import { sourceOf } from './follow'
import { type Leader, leaderOf, mostShared, shiftOf } from './leaders'

export interface Picture extends Leader {
  clip: TimelineClip
  /** Captions over a silent one say the words of a voice beside it. */
  isHeard(): boolean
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
  const isFilmChanged = before.tracks.some((track) => isMainTrack(track) && !is!.has(track.clips))
  return { now: isFilmChanged ? now : undefined, added }
}

/** The pictures of the film, or those of them that are wanted, with what an edit has left of them. */
export function picturesIn(
  before: EditorState,
  after: EditorState,
  isWanted?: (clip: TimelineClip) => boolean,
): Picture[] {
  const { tracks, trackControls, media, linkedPairs } = before
  let sounding: ReadonlySet<string> | undefined
  const isBeside = ({ id }: TimelineClip) => {
    sounding ??= new Set(linkedPairs.map(({ videoClipId }) => videoClipId))
    return sounding.has(id)
  }
  const isOf = (clip: TimelineClip, { id }: TimelineClip) => clip.id.startsWith(`${id}_`)
  const { now, added } = changedClips(before, after)
  const film = new Set(after.tracks.find(isMainTrack)?.clips)
  return tracks.filter(isMainTrack).flatMap((track) => {
    // Where others took the place of a picture, what lay over it stays, and so do words that are heard beside it.
    const isReplaced = added.some((clip) => film.has(clip) && !track.clips.some((old) => isOf(clip, old)))
    const isHeard = (clip: TimelineClip) =>
      isBeside(clip) ||
      (isTrackAudible(track, tracks, trackControls) &&
        clipAudioOf(clip).volume !== 0 &&
        clipCarriesAudio(
          clip,
          media.find(({ id }) => id === clip.mediaId),
        ))
    return (isWanted ? track.clips.filter(isWanted) : track.clips).map((clip) => {
      const same = now ? now.get(clip.id) : clip
      const parts = same ? [same] : added.filter((one) => isPieceOf(one.id, clip.id) && !one.isFreezeFrame)
      const whole = leaderOf(clip, parts.length === 0 && isReplaced ? [clip] : parts, isReplaced)
      const said = isReplaced && !isBeside(clip) ? leaderOf(clip, parts) : whole
      return { ...whole, clip, said, isHeard: () => isHeard(clip) }
    })
  })
}

/** The pictures under some clips, and those beside them. */
export function picturesAround(
  { tracks }: EditorState,
  isMeant: (clip: TimelineClip) => boolean,
): (picture: TimelineClip) => boolean {
  const film = inTimeOrder(tracks.find(isMainTrack)?.clips ?? [])
  const found = new Set<TimelineClip>()
  for (const track of tracks)
    for (const clip of isMainTrack(track) ? [] : track.clips)
      if (isMeant(clip)) {
        let [first, behind] = [0, film.length]
        while (first < behind) {
          const middle = (first + behind) >> 1
          if (clipEnd(film[middle]!) > clip.start) behind = middle
          else first = middle + 1
        }
        for (let at = Math.max(0, first - 1); at < film.length; at++) {
          found.add(film[at]!)
          if (film[at]!.start >= clipEnd(clip)) break
        }
      }
  return (picture) => found.has(picture)
}

/** Where the film ended, and how much later its last picture ends now. What is put behind it changes nothing. */
export function endsOf(before: EditorState, after: EditorState): { end: number; behind: number } {
  const [was, is] = [before, after].map(({ tracks }) => tracks.find(isMainTrack)?.clips ?? [])
  const end = trackEnd({ clips: was! })
  const known = new Set(was!.map(({ id }) => id))
  const isLeft = ({ id }: TimelineClip) => known.has(id) || was!.some((old) => id.startsWith(`${old.id}_`))
  let last = Number.NEGATIVE_INFINITY
  for (const clip of is!) {
    if (isLeft(clip)) last = Math.max(last, clipEnd(clip))
    else if (clip.start < end - CUT_TOLERANCE_S) last = Math.max(last, Math.min(end, clipEnd(clip)))
  }
  return { end, behind: Number.isFinite(last) ? last - end : 0 }
}

/** How far pictures were moved together; null when they weren't. */
export function commonShift(pictures: readonly Leader[]): number | null {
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

/** What says the words over some pictures: the one that they share most time with, or all halves of one that was cut. */
export function speakerOf(picture: Picture, touched: readonly Picture[]): Leader {
  if (!areOneTake(touched)) return picture.said
  const [first, last] = [touched[0]!, touched.at(-1)!]
  // Of words that were cut out in their middle, both ends are left.
  const isLeft = [first, last, picture].every(({ said }) => said.left.length > 0)
  const areEndsLeft =
    ![first, last].includes(picture) && first.said.left.length > 0 && last.said.left.length > 0
  if (!isLeft && !areEndsLeft) return picture.said
  return { from: first.from, to: last.to, left: touched.flatMap(({ said }) => said.left) }
}

/** So far words reach over a cut without a thought for the other picture. */
const WORDS_REACH_S = 1
const reachOf = ({ duration }: TimelineClip) => Math.min(WORDS_REACH_S, duration / 4)

/** Those of the pictures that a clip really lies over, and the one that has it alone. */
export function picturesUnder(clip: TimelineClip, touched: readonly Picture[], isWords: boolean) {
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
export function shiftOfCut(clip: TimelineClip, [one, other, ...more]: readonly Leader[]): number | null {
  if (!one || !other || more.length > 0 || clip.start <= one.from || clipEnd(clip) >= other.to) return null
  const [ahead, behind] = [one.left.at(-1)?.now, other.left[0]?.now]
  const [before, after] = [other.from - clip.start, clipEnd(clip) - other.from]
  if (ahead && behind) return isSameTime(clipEnd(ahead), behind.start) ? behind.start - other.from : null
  if (ahead && before > after - CUT_TOLERANCE_S) return clipEnd(ahead) - one.to
  return behind && after > before - CUT_TOLERANCE_S ? behind.start - other.from : null
}

/** Whether something that reaches from its pictures into black has others there now. */
export function isClosedBeside(
  clip: TimelineClip,
  touched: readonly Leader[],
  pictures: readonly Leader[],
): boolean {
  const [first, last] = [touched[0], touched.at(-1)]
  if (!first || !last) return false
  const isApart = (one: Leader, other: Leader | undefined) =>
    other !== undefined && !isSameTime(shiftOf(one) ?? Number.NaN, shiftOf(other) ?? Number.NaN)
  return (
    (clip.start < first.from - CUT_TOLERANCE_S && isApart(first, pictures[pictures.indexOf(first) - 1])) ||
    (clipEnd(clip) > last.to + CUT_TOLERANCE_S && isApart(last, pictures[pictures.indexOf(last) + 1]))
  )
}

/** What lies over black goes with the pictures beside it; null where the film was closed up there, by as much as `behind`. */
export function shiftInGap(
  { start, duration }: TimelineClip,
  pictures: readonly Leader[],
  behind: number,
): number | null {
  const middle = start + duration / 2
  const before = pictures.findLast(({ from }) => from <= middle)
  const next = pictures.find(({ from }) => from > middle)
  const [ahead, later] = [before?.left.at(-1), next?.left[0]]
  const [one = 0, other = one] = [
    ...(before && ahead ? [ahead.place(ahead.to) - before.to] : before ? [] : [0]),
    ...(next && later ? [later.place(later.from) - next.from] : []),
  ]
  const gap = next ? next.from - (before?.to ?? 0) : Number.POSITIVE_INFINITY
  const isClosed = gap + other - one < Math.min(gap, duration) - CUT_TOLERANCE_S
  if (isClosed && isSameTime(other, behind)) return null
  return Math.abs(one) < Math.abs(other) ? one : other
}

/**
 * The pictures of a voice that somebody lays by hand. It goes with the first one, however far it reaches; just before a
 * cut it begins for the next one.
 */
export function picturesOfVoice(
  voice: TimelineClip,
  touched: readonly Picture[],
  under: readonly Picture[],
): readonly Picture[] {
  const first = touched.findIndex(({ from, to }) => {
    const [behind, ahead] = [voice.start - from, to - voice.start]
    return ahead > CUT_TOLERANCE_S && (ahead > behind || ahead > reachOf(voice))
  })
  return touched.filter((picture, at) => at === first || (at > first && under.includes(picture)))
}

/** Where it begins now; null where nothing is left of what it lay over. */
export function beginningOf(
  voice: TimelineClip,
  pictures: readonly Leader[],
  row: readonly Leader[],
): number | null {
  // Under one that goes on, pictures change places without it.
  const [begun, ...others] = pictures
  const startOf = ({ left: [one] }: Leader) => one?.now.start ?? Number.POSITIVE_INFINITY
  const isTurned = begun && begun.left.length > 0 && others.some((one) => startOf(one) < startOf(begun))
  if (isTurned && begun.to - voice.start < voice.duration / 2) return voice.start
  const left = pictures.flatMap((picture) => picture.left)
  const first = mostShared(voice, left) && left.find(({ to }) => to > voice.start + CUT_TOLERANCE_S)
  if (!first) return null
  // It may begin before its picture; what was said over one that is gone is said from the cut on.
  const isWhole = isSameTime(first.from, pictures[0]!.from) && !isClosedBeside(voice, pictures, row)
  return first.place(isWhole ? voice.start : Math.max(first.from, voice.start))
}
