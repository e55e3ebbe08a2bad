import { isCaption } from '@/common/captions'
import {
  CUT_TOLERANCE_S,
  clipEnd,
  type EditorState,
  inTimeOrder,
  isMainTrack,
  isSameTime,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { restOfWords, shifted, shownAgain, withPicture, withWords } from './besideLeader'
import { findClip, freeClipId } from './find'
import { grownBy, type Leader, leaderOf, mostShared, sharing, shiftOf } from './leaders'
import {
  beginningOf,
  commonShift,
  coversAll,
  endsOf,
  isClosedBeside,
  picturesAround,
  picturesIn,
  picturesOfVoice,
  picturesUnder,
  shiftInGap,
  shiftOfCut,
  speakerOf,
} from './pictures'
import { isSaidBy, speakersAmong, spokenOver } from './speakers'
import { textsInRows } from './textRows'
import { isLikeMusic, isNamedMusic, isVoice, waiting } from './voices'

/** What goes with its picture is null when that is gone; what may belong to it and stays is as it was. */
export type Places = ReadonlyMap<string, TimelineClip | null>

const NO_ROWS: ReadonlySet<TimelineClip> = new Set()

/** Where the second half of a caption stands that something has come between. */
export const restOf = ({ id }: TimelineClip) => `${id}/rest`

const isStill = (leader: Leader) =>
  isSameTime(shiftOf(leader) ?? Number.NaN, 0) && grownBy(leader).every((by) => isSameTime(by, 0))

/**
 * What belongs to pictures that an edit has moved, cut or made faster, as it lies beside them now: captions, voices, and
 * what else lies over one picture alone. What the edit itself has moved is right already. Where only some clips are
 * meant, these go with a picture that is gone, but for a voice that others have as well; `placed` are then the others.
 */
export function belongings(
  before: EditorState,
  after: EditorState,
  isMeant?: (clip: TimelineClip) => boolean,
  placed: Places = new Map(),
): Places {
  const found = new Map<string, TimelineClip | null>()
  const orphans: TimelineClip[] = []
  if (before.tracks === after.tracks || before.activeCompositionId !== after.activeCompositionId) return found
  const pictures = picturesIn(before, after, isMeant && picturesAround(before, isMeant))
  const isBeside = (track: TimelineTrack) => !isMainTrack(track)
  const led = new Set(before.linkedPairs.map(({ audioClipId }) => audioClipId))
  const canBelong = (clip: TimelineClip) => !led.has(clip.id) && (!isMeant || isMeant(clip))
  const beside = before.tracks
    .filter(isBeside)
    .flatMap((track) => track.clips.filter(canBelong).map((clip) => ({ clip, track })))
  const voices = new Map(
    beside.filter(({ clip, track }) => isVoice(clip, track)).map(({ clip, track }) => [clip, track]),
  )
  const now = new Map<string, TimelineClip>()
  for (const { clips } of after.tracks.filter(isBeside))
    for (const clip of clips) if (canBelong(clip)) now.set(clip.id, clip)
  const hasStayed = pictures.every((picture) => isStill(picture) && isStill(picture.said))
  if (hasStayed && [...voices.keys()].every((voice) => now.get(voice.id) === voice)) return found

  const touchedBy = sharing(pictures)
  const inRows = beside.every(({ clip }) => isCaption(clip)) ? NO_ROWS : textsInRows(before.tracks)
  const { end, behind } = endsOf(before, after)
  /** Where each picture has a name, words at the same height begin with the next one or the one before, too. */
  const isName = (clip: TimelineClip, { clips }: TimelineTrack, own: Leader) => {
    const beside = pictures.filter(({ from, to }) => isSameTime(from, own.to) || isSameTime(to, own.from))
    const isWith = ({ from }: Leader) =>
      clips.some(({ start, props }) => isSameTime(start, from) && props?.posY === clip.props?.posY)
    return isSameTime(clip.start, own.from) && beside.some(isWith)
  }
  /** Other words at the very beginning or end of the film are its own. */
  const shiftWithFilm = (
    clip: TimelineClip,
    track: TimelineTrack,
    own: Leader | undefined,
    isOverBlack: boolean,
  ): number | null => {
    if (clip.start > end - CUT_TOLERANCE_S || (!own && clipEnd(clip) > end && isOverBlack)) return behind
    const isFirst = clip.start < CUT_TOLERANCE_S
    const isAtEdge = isFirst || clipEnd(clip) > end - CUT_TOLERANCE_S
    if (!own || !isAtEdge || (clip.type !== 'text' && clip.type !== 'graphic')) return null
    // By hand they go with the picture that they lie over, while it is there.
    if (isMeant && own.left.length > 0) return null
    const isCut = own.left.length > 0 && shiftOf(own) === null
    if (inRows.has(clip) || isName(clip, track, own) || (isCut && coversAll(clip, own))) return null
    return isFirst ? 0 : behind
  }

  const film = after.tracks.find(isMainTrack)?.clips ?? []
  const row = pictures.toSorted((one, other) => one.from - other.from)
  /** What lies over black goes with it; null where that is gone. */
  const shiftOverBlack = (clip: TimelineClip) => {
    const middle = clip.start + clip.duration / 2
    const isBlack =
      film.some((one) => one.start > middle) &&
      !film.some((one) => one.start < middle && middle < clipEnd(one))
    return shiftInGap(clip, row, behind) ?? (isBlack ? 0 : null)
  }

  const place = (old: TimelineClip, placed: (clip: TimelineClip) => TimelineClip | null) => {
    const clip = now.get(old.id)
    const isAt = (one: TimelineClip) =>
      isSameTime(one.start, old.start) && isSameTime(one.duration, old.duration)
    if (!clip || !isAt(clip)) return
    const next = placed(clip)
    if (!next || next === clip || !isAt(next)) found.set(clip.id, next)
  }
  const stay = (old: TimelineClip) => place(old, (one) => one)
  for (const { clip, track } of beside) {
    if (isCaption(clip)) continue
    const isSpoken = voices.has(clip)
    const touched = touchedBy(clip)
    const { under, own } = picturesUnder(clip, touched, isSpoken || clip.type === 'text')
    const isSound = clip.type === 'audio' && !isSpoken
    if (isSound && (isNamedMusic(clip, track) || isLikeMusic(clip, track, own !== undefined))) continue
    // A voice speaks of its pictures also from the beginning of the film on.
    const isOfFilm = clip.start < CUT_TOLERANCE_S && (!own || clipEnd(clip) > end - CUT_TOLERANCE_S)
    if (isOfFilm && !isSpoken) continue
    const withFilm = shiftWithFilm(clip, track, own, under.length === 0)
    const isInGap = isMeant && withFilm === null && under.length === 0
    const isSaidByHand = isMeant && isSpoken
    // By hand a title over several pictures goes on beginning where it did.
    const begins =
      isMeant && clip.type === 'text' && !own && touched.length > 1 ? beginningOf(clip, touched, row) : null
    const by = isInGap
      ? shiftOverBlack(clip)
      : (withFilm ??
        (isSaidByHand
          ? null
          : begins !== null
            ? begins - clip.start
            : (commonShift(under) ?? (own ? null : shiftOfCut(clip, under)))))
    const isParted =
      isSameTime(withFilm ?? Number.NaN, 0) &&
      own &&
      !own.left.some((stretch) => isSameTime(stretch.now.start, own.from))
    if (by !== null && !isParted) place(clip, (one) => shifted(own ? shownAgain(one, own) : one, by))
    else if (isSaidByHand) {
      const saidOver = picturesOfVoice(clip, touched, under)
      const begins = beginningOf(clip, saidOver, row)
      place(clip, (one) => (begins === null ? null : shifted(one, begins - one.start)))
      if (begins !== null && saidOver[0]!.left.length === 0) orphans.push(clip)
    } else if (by === null && own && own.left.length > 0)
      place(clip, (one) => {
        if (isMeant && !mostShared(clip, own.left)) return null
        if (inRows.has(clip)) return withWords(one, own, true)
        // Somebody who was filmed at the same time goes on saying what the picture shows.
        const isBoth = one.type === 'video' && coversAll(clip, own)
        return (isBoth && withWords(one, own, true)) || withPicture(one, own)
      })
    else {
      const isLost =
        isSpoken || (withFilm === null && (isMeant || inRows.has(clip) || (own && coversAll(clip, own))))
      if (isInGap || (own && isLost)) place(clip, () => null)
      else if (!isSpoken) stay(clip)
    }
  }
  // Who would speak over others now belonged to the picture that is gone.
  for (const clip of orphans) {
    const is = (one: TimelineClip) =>
      (found.has(one.id) ? found.get(one.id) : (placed.get(one.id) ?? one)) ?? []
    const others = before.tracks.flatMap((track) =>
      track.clips.filter((one) => one !== clip && !led.has(one.id) && isVoice(one, track)).flatMap(is),
    )
    if (spokenOver(found.get(clip.id) ?? clip, others) > clip.duration / 2) found.set(clip.id, null)
  }
  // By hand each stays with its picture: two at once are heard, and all later ones in step.
  for (const track of isMeant ? [] : new Set(voices.values())) {
    const present = ({ id }: TimelineClip) => (found.has(id) ? found : now).get(id) ?? []
    const speaking = track.clips.filter((clip) => voices.has(clip)).flatMap(present)
    for (const voice of waiting(speaking)) found.set(voice.id, voice)
  }
  const captions = inTimeOrder(beside.map((one) => one.clip).filter(isCaption))
  const spoken = new Set<TimelineClip>()
  const heard: TimelineClip[] = []
  if (captions.length > 0)
    for (const track of before.tracks.filter(isBeside))
      for (const clip of track.clips) {
        if (clip.type !== 'audio' || led.has(clip.id)) continue
        if (isVoice(clip, track)) spoken.add(clip)
        if (spoken.has(clip) || !isNamedMusic(clip, track)) heard.push(clip)
      }
  const soundBeside = speakersAmong(heard)
  for (const clip of captions) {
    const touched = touchedBy(clip)
    const picture = mostShared(clip, touched)
    const says = (one: TimelineClip) => (spoken.has(one) ? isSaidBy(clip, one) : picture?.isHeard() === false)
    const sound = soundBeside(clip, says)
    // Whoever deletes a voice alone may want to speak it anew.
    const isGone = sound && found.get(sound.id) === null
    const isNow = (id: string) => now.get(id) ?? (isMeant && findClip(after.tracks, id)?.clip)
    const moved = sound && (found.get(sound.id) ?? (spoken.has(sound) && isNow(sound.id)))
    const speaker = sound
      ? leaderOf(sound, isGone ? [] : [moved || sound])
      : picture && speakerOf(picture, touched)
    const isParted =
      !sound && (commonShift(touched.map(({ said }) => said)) === null || isClosedBeside(clip, touched, row))
    if (speaker) {
      place(clip, (one) => (speaker.left.length > 0 ? withWords(one, speaker, isParted) : null))
      const first = found.get(clip.id)
      const rest = first && restOfWords(clip, first, speaker)
      if (rest) found.set(restOf(clip), { ...rest, id: freeClipId(after, `${clip.id}_b`) })
    } else if (clip.start > end - CUT_TOLERANCE_S) place(clip, (one) => shifted(one, behind))
    else if (isMeant && !picture) {
      const by = shiftOverBlack(clip)
      place(clip, (one) => (by === null ? null : shifted(one, by)))
    }
    // The sound may as well be music.
    if (sound && !voices.has(sound) && !moved && picture && !isStill(picture)) stay(clip)
  }
  return found
}
