import { generateId, isNumber, pick } from '@/common/basics'
import {
  type EditorState,
  holdsSounds,
  isDrawn,
  leadsFilm,
  type MediaItem,
  type SourceMarks,
  sourceRange,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { onFrame } from '@/common/time'
import { clipOfMedium, soundOfMedium } from '@/common/timeline'
import { edgeBeside, editTime } from './editTime'
import { freeSoundTrack } from './sound'

const EPSILON = 0.000001
const SHORTEST_GUESS_S = 5

export interface SourceEditOptions {
  mediaId?: string | null
  /** Source seconds. */
  sourceTime?: number
  /** Timeline seconds. */
  targetTime?: number
}

interface SourceEdit {
  media: MediaItem
  start: number
  duration: number
  srcIn: number
  srcOut: number
  /** Seconds between the marks of the timeline that the source is too short for. */
  missing: number
  targets: { video: string | null; audio: string | null }
}

/** Stands for a track that is made with the edit: no other takes the sound. */
export const NEW_SOUND_TRACK = 'new-sound-track'

const number = (value: unknown) => (isNumber(value) ? value : undefined)

/** Where an edit from a source puts its picture and its sound: on the patched tracks, else on the film's own. */
export function targetsOf(
  state: EditorState,
  media: Pick<MediaItem, 'type' | 'hasAudio'>,
): SourceEdit['targets'] {
  const usable = (isWanted: (track: TimelineTrack) => boolean, ...ids: (string | null | undefined)[]) => {
    const tracks = ids.map((id) => state.tracks.find((track) => track.id === id))
    return tracks.find((track) => track && !track.locked && isWanted(track))?.id ?? null
  }
  const { trackTargets } = state
  // The main sound track only shows the sounds of the pictures above: a clip there would be heard and never seen.
  const isSound = (track: TimelineTrack) => holdsSounds(track) && !track.isMainAudioTrack
  // A nested composition has other tracks than those that are patched.
  const pictures = state.tracks.filter((track) => track.type === 'video')
  const usual = pictures.find(leadsFilm) ?? pictures.findLast((track) => !track.locked) ?? pictures.at(-1)
  const isPicture = media.type !== 'audio'
  const video = isPicture ? usable(isDrawn, trackTargets.video, trackTargets.v1, usual?.id) : null
  const hasSound = media.type !== 'image' && media.hasAudio !== false
  const audio = hasSound ? usable(isSound, trackTargets.audio, trackTargets.a1) : null
  // Nothing but a locked film: trying it tells people why nothing happens.
  const isHeld = isPicture && !video && !audio
  return { video: isHeld ? (usual?.id ?? null) : video, audio }
}

/** A part of a recording is marked as such until somebody marks another one; marks may be those of a longer file. */
export function marksOf({ sourceMarks }: Pick<EditorState, 'sourceMarks'>, item: MediaItem): SourceMarks {
  const { id, isSubclip, subclipIn = 0, subclipOut } = item
  // Where somebody has only looked, a playhead was kept.
  const marks: SourceMarks = {
    ...(isSubclip && { in: subclipIn, out: subclipOut, playhead: subclipIn }),
    ...sourceMarks?.[id],
  }
  const end = (item.type !== 'image' && item.duration) || Number.POSITIVE_INFINITY
  if ((marks.in ?? 0) >= end) marks.in = null
  if (marks.out) marks.out = Math.min(marks.out, end)
  return marks
}

/** The part of a medium that its marks leave, in its seconds. */
export function markedRange(state: Pick<EditorState, 'sourceMarks'>, item: MediaItem) {
  const marks = marksOf(state, item)
  const usual = item.type === 'image' ? 3 : 5
  const from = marks.in ?? 0
  const to = marks.out ?? (item.duration || from + usual)
  return to > from ? { from, to } : { from: 0, to: item.duration || usual }
}

/** Three points are enough: the marks of source and timeline, else the playheads, decide what goes where. */
export function resolveSourceEdit(
  state: EditorState,
  options: SourceEditOptions = {},
): SourceEdit | undefined {
  const media = state.media.find((item) => item.id === (options.mediaId ?? state.sourceMediaId))
  if (!media) return undefined
  const marks = marksOf(state, media)
  const markIn = number(marks.in)
  const markOut = number(marks.out)
  const length =
    media.duration && media.duration > 0 ? media.duration : Math.max(SHORTEST_GUESS_S, markOut ?? 0)
  // A photo is the same at each of its moments, and as long from all of them.
  const position = media.type === 'image' ? 0 : (number(options.sourceTime) ?? number(marks.playhead) ?? 0)
  const from = number(state.timelineInPoint)
  const to = number(state.timelineOutPoint)

  let start: number
  let duration: number
  let srcIn: number
  let missing = 0
  if (from !== undefined && to !== undefined && to > from + EPSILON) {
    start = from
    duration = to - from
    srcIn = markIn ?? (markOut === undefined ? position : markOut - duration)
    // Before its beginning and behind its end a source has nothing to fill the range with.
    const early = Math.max(0, -srcIn)
    const late = media.duration && media.type !== 'image' ? Math.max(0, srcIn + duration - media.duration) : 0
    missing = early + late
    start += early
    duration -= missing
  } else {
    const srcEnd = markOut ?? length
    // Who has just marked the end stands there, and means what lies before it.
    srcIn = markIn ?? (position < srcEnd - EPSILON ? position : 0)
    duration = srcEnd - srcIn
    const playhead = number(options.targetTime) ?? number(state.playheadPosition) ?? 0
    start = from ?? (to === undefined ? playhead : to - duration)
  }
  // Marks are set by eye and lie between two pictures; what they make must not push all later clips off the grid.
  srcIn = Math.max(0, srcIn)
  start = Math.max(0, editTime(state, start))
  duration = Math.max(duration > EPSILON ? 1 / (state.fps || 30) : 0, onFrame(duration, state.fps))
  if (!(duration > EPSILON)) return undefined
  const end = edgeBeside(state, start + duration)
  if (end !== undefined && Math.abs(end - start - duration) > EPSILON) duration = end - start
  const targets = targetsOf(state, media)
  if (!targets.audio && media.type === 'audio' && media.hasAudio !== false)
    targets.audio = freeSoundTrack(state, { ...clipOfMedium(media, start), duration })?.id ?? NEW_SOUND_TRACK
  if (!targets.video && !targets.audio) return undefined
  return { media, start, duration, srcIn, srcOut: srcIn + duration, missing, targets }
}

const newId = (kind: 'v' | 'a') => generateId(`clip_src_${kind}`)

/** The clips of a source edit: a picture, a sound, or both, linked. */
export function clipsOfSourceEdit({ media, start, duration, srcIn, srcOut, targets }: SourceEdit): {
  video?: TimelineClip
  audio?: TimelineClip
} {
  const shared = {
    mediaId: media.id,
    ...pick(media, ['thumbnail', 'url', 'path']),
    start,
    duration,
    originalDuration: media.duration || duration,
    ...sourceRange(srcIn, srcOut),
    keyframes: {},
    ...soundOfMedium(media),
  }
  const video: TimelineClip | undefined = targets.video
    ? {
        ...shared,
        id: newId('v'),
        title: media.name || 'Clip',
        type: media.type,
        props: { opacity: 100, scale: 100, volume: media.type === 'video' ? 100 : 0 },
      }
    : undefined
  const audio: TimelineClip | undefined = targets.audio
    ? {
        ...shared,
        id: newId('a'),
        title: media.type === 'audio' ? media.name || 'Clip' : `Audio - ${media.name || 'Video'}`,
        type: 'audio',
        props: { volume: 100, ...(media.spokenBy && { isSpeech: true }) },
        audio: { volume: 100, pan: 0, fadeIn: 0, fadeOut: 0, muted: false, effects: {}, ...shared.audio },
      }
    : undefined
  if (!video || !audio) return { video, audio }
  return {
    video: {
      ...video,
      linkedClipId: audio.id,
      props: { ...video.props, volume: 0 },
      audio: { muted: true },
    },
    audio: { ...audio, linkedClipId: video.id },
  }
}
