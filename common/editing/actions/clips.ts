/*
 * Puts clips on the timeline and exchanges the file behind one that is there. Media, compositions,
 * test tones and bare clips are first made into a clip, and all then go through addClip, which
 * handles the main sound track and remembers the track last edited. Exchanging a source takes one
 * of three ways: the same file with new values, another file of the same take, or a different
 * recording. They differ in how much of what was made for the old file is kept. Functions that
 * find nothing to do hand back the state they were given.
 */
import { clipAudioOf, withAudioEffect } from '@/common/audio'
import { generateId } from '@/common/basics'
import type { Size } from '@/common/geometry'
import { frameAspectAnew, splitAnew } from '@/common/layout'
import {
  canvasOf,
  clipKind,
  type EditorState,
  emptyTrack,
  inOnePlace,
  type MediaItem,
  nextTrack,
  type TimelineClip,
  type TimelineTrack,
  type ToneParams,
  trackEnd,
  wholeSource,
} from '@/common/project'
import { withSourceRange } from '@/common/speed'
import { clipOfMedium, shownEnd, soundOfMedium } from '@/common/timeline'
import { composeHistoryLabel, trackName } from '../history/names'
import { playingInstead } from '../newSource'
import { coverClips, filmTrack, findTrack, updateClipById, updateTrack, withPart } from '../ops/find'
import { measuredFrom, withoutMeasured } from '../ops/measured'
import { sceneClip, wouldShowItself } from '../ops/nesting'
import { placeClip } from '../ops/place'
import { extractSound, type SoundTrack, withFreeSoundTrack } from '../ops/sound'
import { step } from '../reducer/definition'
import { onAll } from './clipField'
import { selectIds } from './selection'
import { addTrack } from './tracks'

interface AddClip {
  trackId?: string | null
  clip: TimelineClip
}

/**
 * A clip whose kind is not known is treated as a picture.
 */
export const kindOf = (clip: TimelineClip) => clipKind(clip)?.track ?? 'video'

export const newTrack = (kind: TimelineTrack['type'], name: string) =>
  emptyTrack({ id: generateId(`track_${kind}`), name, type: kind })

function addClip(state: EditorState, { trackId, clip }: AddClip): EditorState {
  const track = findTrack(state, trackId)
  // An unknown track leaves the state as it is; addToolClip is the one that makes a track.
  if (!clip || !track) return state
  if (track.isMainAudioTrack) {
    // It only shows the sounds of the pictures above: a clip there would be heard and never seen.
    const free = withFreeSoundTrack(state, clip)
    // Runs through addClip again with the track that was found, in the state that may have gained
    // it.
    return addClip(free.state, { clip, trackId: free.trackId })
  }
  const added = updateTrack(state, trackId!, (track) => placeClip(track, inOnePlace(clip)))
  // Shapes and the like get tracks of their own, where no film is looked for.
  const isPlaceForMore = kindOf(clip) !== 'video' || Boolean(clip.mediaId)
  // A sound or a film is noted as the last edited of its kind. A clip of the kind video without a
  // mediaId leaves the note as it was.
  return coverClips(
    isPlaceForMore
      ? {
          ...added,
          lastEditedTrackByType: { ...state.lastEditedTrackByType, [kindOf(clip)]: trackId },
        }
      : added,
  )
}

/** A project without a fitting track gets one for the clip. */
function addToolClip(state: EditorState, payload: AddClip): EditorState {
  if (payload.trackId) return addClip(state, payload)
  const track = nextTrack(state.tracks, kindOf(payload.clip))
  // The track is made before it is added, so its id is known here and the clip can be sent to it.
  return addClip(addTrack(state, { track, position: 0 }), { ...payload, trackId: track.id })
}

interface AddMedia extends Partial<Pick<MediaItem, 'type' | 'name' | 'duration' | 'thumbnail'>> {
  mediaId: string
  /** Where a sound begins; at the playhead otherwise. */
  time?: number
}

function addMediaToTimeline(state: EditorState, { mediaId, time: at, ...given }: AddMedia): EditorState {
  const time = at ?? state.playheadPosition
  // Later spreads win: the defaults, then what the project knows, then what the payload says. A
  // medium that the project does not list yet can thus still be added from the payload alone.
  const medium = { name: '', type: 'video', ...findMedium(state, mediaId), ...given, id: mediaId } as const
  const clip = clipOfMedium(medium, time)
  // Sounds go to a free track at the time asked for. Pictures go to the end of the film: if that
  // ends at 12, the clip starts at 12 even with the playhead at 3. Only without a film track does
  // a picture keep the time, on a track made for it.
  const sound = medium.type === 'audio' ? withFreeSoundTrack(state, clip) : undefined
  const track = sound ? undefined : filmTrack(state)
  return addToolClip(sound?.state ?? state, {
    trackId: sound?.trackId ?? track?.id,
    clip: track ? { ...clip, start: trackEnd(track) } : clip,
  })
}

function addTone(
  state: EditorState,
  { start = 0, duration = 2, ...tone }: { start?: number; duration?: number; toneParams?: ToneParams } = {},
): EditorState {
  // Given parameters replace the defaults one by one: a frequency of 1000 alone gives a sine of
  // 1000 Hz at amplitude 0.5, and the title follows it.
  const toneParams = { waveform: 'sine', frequency: 440, amplitude: 0.5, ...tone.toneParams } as const
  const clip: TimelineClip = {
    id: generateId('tone'),
    type: 'audio',
    title: `Ton ${toneParams.frequency} Hz`,
    isToneGenerator: true,
    toneParams,
    essentialSoundType: 'sfx',
    start,
    ...wholeSource(duration),
  }
  // The track may exist only in the opened state, so the clip has to be added to that one.
  const opened = withFreeSoundTrack(state, clip)
  return selectIds(addClip(opened.state, { trackId: opened.trackId, clip }), [clip.id])
}

interface AddPrecomp {
  trackId: string
  compositionId: string
  start: number
  duration?: number
}

function addPrecomp(
  state: EditorState,
  { trackId, compositionId, start, duration }: AddPrecomp,
): EditorState {
  const composition = state.compositions.find((candidate) => candidate.id === compositionId)
  if (!composition) return state
  // A length of 0 counts as not given. An empty composition falls back to its own duration, and to
  // 5 seconds if that is 0 too.
  const length = duration || shownEnd(composition.tracks) || composition.duration || 5
  const clip = sceneClip(composition, start, length)
  // A composition that contains itself, directly or through others, could never be drawn to an
  // end, so it is not inserted.
  return wouldShowItself(state, clip) ? state : selectIds(addClip(state, { trackId, clip }), [clip.id])
}

interface ReplaceSource {
  clipId: string
  newMediaId?: string
  newUrl?: string
  newPath?: string
  newThumbnail?: string
  newInPoint?: number
  newOutPoint?: number
  newSourceDuration?: number
  newDuration?: number
  /** The new file shows the same take, from this second of the old one on: what was made for that fits it too. */
  sameTakeFrom?: number
  /** The same was filmed anew: a picture that stands goes on standing. */
  isSameShot?: boolean
}

/**
 * The in and out points stand in two fields each, which have to be set together or they would
 * contradict each other.
 */
const SOURCE_FIELDS = [
  ['newMediaId', ['mediaId']],
  ['newUrl', ['url']],
  ['newPath', ['path']],
  ['newThumbnail', ['thumbnail']],
  ['newInPoint', ['inPoint', 'sourceIn']],
  ['newOutPoint', ['outPoint', 'sourceOut']],
  ['newSourceDuration', ['originalDuration']],
  ['newDuration', ['duration']],
] as const satisfies [keyof ReplaceSource, (keyof TimelineClip)[]][]

function replaceSource(state: EditorState, payload: ReplaceSource): EditorState {
  // Only undefined means not given, so a newInPoint of 0 does set inPoint and sourceIn to 0.
  const changes = SOURCE_FIELDS.flatMap(([from, fields]) =>
    payload[from] === undefined ? [] : fields.map((field) => [field, payload[from]]),
  )
  if (!changes.length) return state
  const { newMediaId, sameTakeFrom, isSameShot } = payload
  return updateClipById(state, payload.clipId, (clip) => {
    // Spread last in each of the three results, so that what the payload names wins over what is
    // worked out here.
    const set = Object.fromEntries(changes)
    const same = sameTakeFrom === undefined ? clip : ofSameTake(state, clip, sameTakeFrom)
    // With the same file, what was made for it stays. Only a shift within the take and the given
    // values are applied.
    if (newMediaId === undefined || newMediaId === clip.mediaId) return { ...same, ...set }
    const medium = findMedium(state, newMediaId)
    // A picture standing at second 10 of the old file stands at 7 in one that begins at its second
    // 3. A still image needs no such time.
    const { freezeSourceTime: still } = clip
    // In the same take a picture that stands has its place, too.
    const standing = (from: number) =>
      still !== undefined &&
      medium?.type !== 'image' && { isFreezeFrame: true, freezeSourceTime: still - from }
    if (sameTakeFrom === undefined) {
      const old = findMedium(state, clip.mediaId ?? '')
      const other = forOtherFile(ofOtherMedium(clip, medium), canvasOf(state), medium, old)
      // ofOtherMedium takes the frozen picture away, so it has to be put back afterwards. The note
      // of the take is cleared, as it spoke of the old recording.
      return { ...other, ...(isSameShot && standing(0)), takeOf: undefined, takeFrom: undefined, ...set }
    }
    // Reads the take from the old clip, before the new mediaId in set covers the one that may have
    // to be remembered.
    return {
      ...ofOtherMedium(same, medium),
      ...standing(sameTakeFrom),
      ...takeShown(clip, sameTakeFrom),
      ...set,
    }
  })
}

/** A clip as another file needs it: nothing measured of the old one, and laid and heard as that was. */
export function forOtherFile(clip: TimelineClip, frame: Size, medium?: MediaItem, old?: MediaItem) {
  const laid = {
    ...splitAnew(clip, { frame, medium: old }, { frame, medium }),
    ...frameAspectAnew(clip, old ?? {}, medium ?? {}),
  }
  return withPart(mixedAs(withoutMeasured(clip), medium, old), 'props', laid)
}

/**
 * A clip without this effect counts as stereo, so that it compares equal to one where stereo was
 * set.
 */
const mixOf = ({ audio }: Pick<TimelineClip, 'audio'>) => audio?.effects?.channelFill?.mode ?? 'stereo'

/** With its microphones mixed as the new file needs it, unless somebody chose otherwise for the old one. */
function mixedAs(clip: TimelineClip, ...media: [medium?: MediaItem, old?: MediaItem]): TimelineClip {
  const [mode, before] = media.map((medium) => mixOf(soundOfMedium(medium)))
  // A mix that differs from what the old file asked for was chosen by hand and stays.
  if (mode === before || mixOf(clip) !== before) return clip
  return { ...clip, audio: withAudioEffect(clipAudioOf(clip), 'channelFill', { mode }) }
}

/** Where in its take a new file begins; of clips from before that was noted, nobody knows. */
function takeShown({ takeOf, takeFrom, mediaId }: TimelineClip, later: number): Partial<TimelineClip> {
  // A clip without takeOf still shows its first file, which begins at 0. With takeOf but no
  // takeFrom the beginning is unknown, and stays so.
  const begins = takeOf ? takeFrom : 0
  // Offsets add up over several exchanges: a file that began at 5, replaced by one from its second
  // 3 on, gives 8, counted in the first file.
  return { takeOf: takeOf ?? mediaId, takeFrom: begins === undefined ? undefined : begins + later }
}

function ofSameTake(state: EditorState, clip: TimelineClip, from: number): TimelineClip {
  const length = findMedium(state, clip.mediaId ?? '')?.duration || clip.originalDuration
  // If no length is known, the largest number stands in, so that nothing is cut off for lying
  // beyond the end.
  return measuredFrom(clip, from, { length: length || Number.MAX_SAFE_INTEGER, fps: state.fps })
}

const findMedium = (state: EditorState, mediaId: string) => state.media.find(({ id }) => id === mediaId)

/** Without what was made of the old medium, its copy that runs backwards or picture that stands, and without a test tone. */
function ofOtherMedium(old: TimelineClip, medium: MediaItem | undefined): TimelineClip {
  const clip = withSourceRange(old)
  const { isReversed, reversedMediaPath, reversedSourceIn, reversedSourceOut, ...forwards } = clip
  const { isFreezeFrame, freezeSourceTime, isToneGenerator, toneParams, ...rest } = forwards
  const isOfMedium = clip.type === 'video' || clip.type === 'image'
  const showsOther = medium?.type === 'video' || medium?.type === 'image'
  // The type changes only between video and image. A sound, or a clip whose new medium is unknown,
  // keeps its own.
  return isOfMedium && showsOther ? { ...playingInstead(rest, medium), type: medium.type } : rest
}

export const clipActions = {
  ADD_CLIP_TO_TRACK: step(addClip, ({ clip, trackId }, after, before) =>
    composeHistoryLabel('Import', {
      targets: clip.title || clip.name || clip.id,
      value: trackName(trackId, after, before),
    }),
  ),
  ADD_CLIP: step(addToolClip, 'Clip hinzufügen'),
  ADD_MEDIA_TO_TIMELINE: step(addMediaToTimeline, 'Medium einfügen'),
  ADD_PRECOMP_CLIP: step(addPrecomp, 'Komposition einfügen'),
  ADD_TONE_CLIP: step(addTone, 'Messton einfügen'),
  REPLACE_CLIP_SOURCE: step(replaceSource, 'Quelle ersetzen'),
  EXTRACT_AUDIO_FROM_CLIP: step(
    onAll((state, clipIds, { tracks }: { trackId?: string; tracks?: SoundTrack[] }) =>
      clipIds.reduce((next, clipId) => extractSound(next, clipId, tracks), state),
    ),
  ),
}
