import { isSilenced } from '@/common/audio'
import { generateId } from '@/common/basics'
import { isForCaptions } from '@/common/captions'
import { isCutOut } from '@/common/editing'
import {
  type ClipType,
  canvasOf,
  type EditorState,
  emptyTrack,
  isOpenTrack,
  leadsFilm,
  nextTrack,
  type TimelineClip,
  type TimelineTrack,
  takesSound,
  trackEnd,
} from '@/common/project'
import { isOpaque } from '../../shapes/color'
import { areTogether, belowWords, fillsPicture, groundIn, roomBetween } from '../../shapes/ground'
import { listed, plain, refuse } from '../input'
import { clipFitsTrack, overlappingClip, topTrackCount, trackTypeForClip } from './trackTypes'

interface Place {
  track: TimelineTrack
  /** Of a new track among the others, where it matters. */
  position?: number
  /** On the track that was asked for. */
  isNamed?: boolean
  notes?: string[]
}

/** A title among captions would come and go with them. */
const takers = (state: EditorState, clipType: ClipType) =>
  state.tracks.filter(
    (track) =>
      clipFitsTrack(track.type, clipType) &&
      !track.hidden &&
      !track.isMainAudioTrack &&
      !(clipType === 'text' && isForCaptions(track)),
  )

const spanOf = (clip: { start: number; duration: number }) =>
  `[${clip.start}s..${clip.start + clip.duration}s]`

/** Where the film's next picture begins; 0 without a main track. */
export const rowEnd = ({ tracks }: EditorState) => trackEnd(tracks.find(leadsFilm) ?? { clips: [] })

/** How something gets a place of its own in the film. */
const between = (state: EditorState, { mediaId }: TimelineClip) =>
  mediaId
    ? 'If it was to go before or between clips, insert_from_source with mode insert makes room for it'
    : roomBetween(state)

/** The track that was asked for, where it takes such clips. Where it is taken, texts go to another one; all else is for the model to decide. */
function namedTrack(state: EditorState, clip: TimelineClip, wanted: string | undefined): Place | null {
  if (!wanted) return null
  const called = state.tracks.filter(({ id, name }) => id === wanted || plain(name) === plain(wanted))
  const track = called.find((one) => !overlappingClip(one, clip)) ?? called[0]
  if (!track)
    return {
      track: emptyTrack({ id: wanted, name: wanted, type: trackTypeForClip(clip.type) }),
      isNamed: true,
    }
  // One of them only shows what the films are heard with; music lies where all other sounds do.
  if (!clipFitsTrack(track.type, clip.type) || track.isMainAudioTrack) return null
  const hit = overlappingClip(track, clip)
  if (!hit) return { track, isNamed: true }
  if (clip.type === 'text') return null
  return refuse(
    `clip ${clip.id} ${spanOf(clip)} would overlap ${hit.id} ${spanOf(hit)} on track ${track.id}. ` +
      `Clips on one track may not overlap — start it at ${trackEnd(track)}s or later, or put it on another track. ${between(state, clip)}.`,
  )
}

const isOpaqueColour = ({ type, props, blendMode }: TimelineClip) =>
  type === 'solid' && Number(props?.opacity) >= 100 && isOpaque(props?.solidColor) && !blendMode

/** Whether it takes the whole frame, as far as its shape allows. */
const isWholePicture = (clip: TimelineClip) =>
  (['video', 'image', 'precomp'].includes(clip.type) || isOpaqueColour(clip)) &&
  Number(clip.props?.scale) >= 100

/**
 * A colour beside the film is its ground, and so is a picture behind something that was cut out, as before a green
 * screen.
 */
function behindFilm(state: EditorState, clip: TimelineClip): Place | null {
  const film = state.tracks.find(leadsFilm)?.clips ?? []
  const isNext = rowEnd(state) > 0 && clip.start >= rowEnd(state)
  const isSolid = clip.type === 'solid'
  const isGround = isSolid
    ? isOpaqueColour(clip)
    : film.some((other) => areTogether(other, clip) && isCutOut(other))
  if (!isGround || !isWholePicture(clip) || isNext) return null
  const { position, note } = groundIn(state, clip, canvasOf(state))
  const track = emptyTrack({
    id: generateId('ground'),
    name: isSolid ? 'Farbfläche' : 'Hintergrund',
    type: 'video',
  })
  return { track, position, notes: note ? [note] : [] }
}

/** Told of a picture that hides the film instead of becoming a part of it; a small one is meant to lie over it. */
function coverNotes(state: EditorState, clip: TimelineClip, { track, position = 0 }: Place): string[] {
  const at = state.tracks.indexOf(track)
  const below = { ...state, tracks: state.tracks.slice(at < 0 ? position : at + 1) }
  const hidden = takers(below, clip.type).flatMap((other) => overlappingClip(other, clip) ?? [])
  const isHeard = clip.type === 'video' && !isSilenced(clip)
  return isWholePicture(clip) && hidden.length > 0
    ? [
        `it hides ${listed(hidden.map(({ id }) => id))} while it lasts. ${between(state, clip)}`,
        ...(isHeard && hidden.some(({ type }) => type === 'video')
          ? ['the sounds of both are heard: set its muted to true where somebody speaks below it']
          : []),
      ]
    : []
}

/**
 * Above what covers the film there; a whole picture is the film's next one, or lies right above what it covers, below
 * logos.
 */
function aboveFilm(state: EditorState, clip: TimelineClip): Place {
  const type = trackTypeForClip(clip.type)
  const candidates = takers(state, clip.type)
  const isFree = (track: TimelineTrack) => !overlappingClip(track, clip)
  const covers = (track: TimelineTrack) => {
    const clips = track.clips.filter(
      (other) => leadsFilm(track) || fillsPicture(state, other, canvasOf(state)),
    )
    return !isFree({ ...track, clips })
  }
  const cover = candidates.findIndex(covers)
  const isOpen = (track: TimelineTrack) =>
    (type === 'audio' ? takesSound(track, clip) : isOpenTrack(track)) && isFree(track)
  const seen = (cover < 0 ? candidates : candidates.slice(0, cover)).filter(isOpen)
  const isWhole = isWholePicture(clip)
  const nearest = cover < 0 ? (candidates.find(leadsFilm) ?? seen.at(-1)) : candidates[cover - 1]
  const free = isWhole ? seen.find((track) => track === nearest) : seen[0]
  const name = type === 'text' ? 'Text' : nextTrack(state.tracks, type).name
  const place: Place = free
    ? { track: free }
    : {
        track: emptyTrack({ id: generateId(`${type}_track`), name, type }),
        ...(isWhole && cover >= 0 && { position: state.tracks.indexOf(candidates[cover]!) }),
      }
  return { ...place, notes: coverNotes(state, clip, place) }
}

/** Where a clip goes: the first of these that knows a place decides. */
export function placeOf(state: EditorState, clip: TimelineClip, wanted: string | undefined) {
  const place = namedTrack(state, clip, wanted) ?? behindFilm(state, clip) ?? aboveFilm(state, clip)
  const { track, isNamed = false, notes = [] } = place
  // Pictures go below the words, which they would hide.
  const usual = track.type === 'video' ? belowWords(state, clip, canvasOf(state)) : topTrackCount(state)
  if (wanted && !isNamed)
    notes.push(`track ${wanted} has no place for it, so the clip lies on track ${track.id}`)
  return { track, isNamed, notes, position: place.position ?? usual }
}
