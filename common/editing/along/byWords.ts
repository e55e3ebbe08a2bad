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
import { belongsToPicture } from '../ops/syncLock'
import { isLikeMusic, isNamedMusic, isVoice, waiting } from '../ops/voices'
import { captionsAlong, isAtSameTime, type Places, put } from './captions'
import { type Leader, sharing, shiftOf } from './film/leaders'
import { commonShift, coversAll, endsOf, picturesIn, picturesUnder, shiftOfCut } from './film/pictures'
import { filmPieces, haveStayed, withBlack } from './film/pieces'
import { shifted, shownAgain, throughFilm, withPicture, withWords } from './film/placed'
import { textsInRows } from './film/textRows'

const NO_ROWS: ReadonlySet<TimelineClip> = new Set()

/**
 * What belongs to pictures that an edit has moved, cut or made faster, as it lies beside them now: captions, voices, and
 * what else lies over one picture alone. What the edit itself has moved is right already.
 */
export function belongings(before: EditorState, after: EditorState): Places {
  const found = new Map<string, TimelineClip | null>()
  if (before.tracks === after.tracks || before.activeCompositionId !== after.activeCompositionId) return found
  const pieces = filmPieces(before, after)
  const isBeside = (track: TimelineTrack) => !leadsFilm(track)
  const led = new Set(before.linkedPairs.map(({ audioClipId }) => audioClipId))
  const beside = before.tracks
    .filter(isBeside)
    .flatMap((track) => track.clips.filter(({ id }) => !led.has(id)).map((clip) => ({ clip, track })))
  const voices = new Map(
    beside.filter(({ clip, track }) => isVoice(clip, track)).map(({ clip, track }) => [clip, track]),
  )
  const now = new Map<string, TimelineClip>()
  for (const { clips } of after.tracks.filter(isBeside)) for (const clip of clips) now.set(clip.id, clip)
  if (haveStayed(pieces) && [...voices.keys()].every((voice) => now.get(voice.id) === voice)) return found

  const pictures = picturesIn(before, after)
  const touchedBy = sharing(pictures)
  const inRows = beside.every(({ clip }) => isCaption(clip)) ? NO_ROWS : textsInRows(before.tracks)
  const { end, behind } = endsOf(pictures)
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
    const isCut = own.left.length > 0 && shiftOf(own) === null
    if (inRows.has(clip) || isName(clip, track, own) || (isCut && coversAll(clip, own))) return null
    return isFirst ? 0 : behind
  }

  const captions: TimelineClip[] = []
  for (const { clip, track } of beside) {
    const one = now.get(clip.id)
    if (!one || !isAtSameTime(one, clip)) continue
    if (isCaption(clip)) {
      captions.push(clip)
      continue
    }
    const isSpoken = voices.has(clip)
    const { under, own } = picturesUnder(clip, touchedBy(clip), isSpoken || clip.type === 'text')
    const isSound = clip.type === 'audio' && !isSpoken
    if (isSound && (isNamedMusic(clip, track) || isLikeMusic(clip, track, own !== undefined))) continue
    const isOfFilm = clip.start < CUT_TOLERANCE_S && (!own || clipEnd(clip) > end - CUT_TOLERANCE_S)
    if (isOfFilm && !isSpoken) {
      put(found, clip, throughFilm(one, end, behind))
      continue
    }
    const withFilm = shiftWithFilm(clip, track, own, under.length === 0)
    const by = withFilm ?? commonShift(under) ?? (own ? null : shiftOfCut(clip, under))
    const isParted =
      isSameTime(withFilm ?? Number.NaN, 0) &&
      own &&
      !own.left.some((stretch) => isSameTime(stretch.now.start, own.from))
    if (by !== null && !isParted) put(found, clip, shifted(own ? shownAgain(one, own) : one, by))
    else if (by === null && own && own.left.length > 0) {
      // Somebody who was filmed at the same time goes on saying what the picture shows.
      const isBoth = one.type === 'video' && coversAll(clip, own)
      const said = inRows.has(clip) || isBoth ? withWords(one, own) : null
      put(found, clip, inRows.has(clip) ? said : (said ?? withPicture(one, own)))
    } else if (own && (isSpoken || (withFilm === null && (belongsToPicture(clip) || coversAll(clip, own)))))
      found.set(clip.id, null)
    else if (!isSpoken) found.set(clip.id, one)
  }
  for (const track of new Set(voices.values())) {
    const present = ({ id }: TimelineClip) => (found.has(id) ? found : now).get(id) ?? []
    const speaking = track.clips.filter((clip) => voices.has(clip)).flatMap(present)
    for (const voice of waiting(speaking)) found.set(voice.id, voice)
  }
  return captionsAlong(before, after, captions, sharing(withBlack(pieces)), found)
}
