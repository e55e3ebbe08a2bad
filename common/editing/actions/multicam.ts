import { generateId } from '@/common/basics'
import {
  type Composition,
  clipEnd,
  dropFields,
  type EditorState,
  multicamAngles,
  sourceRange,
  TIED_FIELDS,
  type TimelineClip,
  type TimelineTrack,
  trackEnd,
} from '@/common/project'
import { firstCutOf, isOfCamera } from '../ops/cameras'
import { cutClip, pieceOf, withEdges } from '../ops/cut'
import { allClips, findClip, findTrack, mapKeeping, updateTrack } from '../ops/find'
import { sourceWaysOf } from '../ops/limits'
import { carryOver } from '../ops/links'
import { withoutMeasured } from '../ops/measured'
import { replaceClips } from '../ops/replace'
import { soundBeside } from '../ops/sound'
import { silent, step } from '../reducer/definition'

const CROSSFADE_FRAMES = 5

interface CreateSequence {
  name?: string
  clipIds: string[]
  offsets?: { clipId: string; offset: number }[]
  syncMethod?: string
}

/**
 * When a camera's clip would begin if all clocks were one. Sounds and clocks tell when the whole recording began,
 * markers where in the clip the common moment lies.
 */
function beginningOf(clip: TimelineClip, offset: number, syncMethod: string | undefined): number {
  return syncMethod === 'markers' ? -offset : offset + (clip.inPoint ?? clip.sourceIn ?? 0)
}

/** Clips lie on frames; what is cut off for that keeps the cameras in step to less than a frame. */
function onFrame(clip: TimelineClip, time: number, fps: number): TimelineClip {
  const start = Math.max(0, Math.ceil(time * fps - 1e-6)) / fps
  const late = start - time
  if (late < 1e-9 || clip.duration <= late || (clip.speed?.rate ?? 1) !== 1) return { ...clip, start }
  const inPoint = (clip.inPoint ?? clip.sourceIn ?? 0) + late
  const duration = Math.max(1, Math.floor((clip.duration - late) * fps + 1e-6)) / fps
  const outPoint = inPoint + duration
  return { ...clip, start, duration, inPoint, sourceIn: inPoint, outPoint, sourceOut: outPoint }
}

/** A camera whose sound lies beside it is silent itself; a sequence has it with its sound again. */
function withOwnSound(state: EditorState, clip: TimelineClip): TimelineClip {
  const sound = clip.audio?.muted ? soundBeside(state, clip) : undefined
  return sound ? { ...clip, audio: { ...clip.audio, ...sound.audio } } : clip
}

/** One track for each camera; the earliest one starts the sequence. */
function createSequence(state: EditorState, payload: CreateSequence): EditorState {
  const clips = payload.clipIds
    .flatMap((id) => findClip(state.tracks, id)?.clip ?? [])
    .map((clip) => withOwnSound(state, clip))
  if (clips.length < 2) return state
  const offsets = new Map(payload.offsets?.map(({ clipId, offset }) => [clipId, offset]))
  const beginnings = clips.map((clip) => beginningOf(clip, offsets.get(clip.id) ?? 0, payload.syncMethod))
  const first = Math.min(...beginnings)
  const id = generateId('comp_multicam')
  // A recorder sounds better than any camera, and both together hollow.
  const hasRecorder = clips.some(({ type }) => type === 'audio')
  const count = { video: 0, audio: 0 }
  const recordings = clips.map((clip, index): TimelineTrack => {
    const placed = onFrame(clip, beginnings[index]! - first, state.fps || 30)
    const type = clip.type === 'audio' ? 'audio' : 'video'
    const number = ++count[type]
    return {
      id: `${id}-${type === 'audio' ? 'sound' : 'angle'}${number}`,
      name: `${type === 'audio' ? 'Ton' : 'Winkel'} ${number}`,
      type,
      clips: [{ ...dropFields(placed, TIED_FIELDS), id: generateId('angle') }],
      muted: type === 'audio' ? number > 1 : hasRecorder || number > 1,
      locked: false,
      hidden: false,
    }
  })
  const angles = [
    ...recordings.filter(({ type }) => type === 'video'),
    ...recordings.filter(({ type }) => type === 'audio'),
  ]
  const sequence: Composition = {
    id,
    name: payload.name || 'Multicam Sequence',
    tracks: angles,
    duration: Math.max(...angles.map(trackEnd)),
    resolution: { width: state.canvasSettings.width, height: state.canvasSettings.height },
    frameRate: state.fps,
    backgroundColor: '#000000',
    isMulticam: true,
  }
  return { ...state, compositions: [...state.compositions, sequence] }
}

const outputOf = (tracks: TimelineTrack[]) => tracks.find((track) => track.isMulticamOutput)

/** Records into a track above the cameras; it starts with the first one, and with others where that doesn't run. */
function startRecording(
  state: EditorState,
  payload: { compositionId: string | null; outputTrackId: string | null } | undefined,
): EditorState {
  const sequence = state.compositions.find(({ id }) => id === state.activeCompositionId)
  const cameras = multicamAngles(state.tracks).flatMap(({ clips }) => clips.slice(0, 1))
  if (!sequence?.isMulticam || !cameras.length) return state
  const output = findTrack(state, payload?.outputTrackId) ?? outputOf(state.tracks)
  const recording = (outputTrackId: string) => ({ active: true, compositionId: sequence.id, outputTrackId })
  if (output) return { ...state, multicamRecording: recording(output.id) }
  const track: TimelineTrack = {
    id: `${sequence.id}-cut`,
    name: 'Schnitt',
    type: 'video',
    isMulticamOutput: true,
    clips: firstCutOf(cameras),
    muted: state.tracks.some(({ type }) => type === 'audio'),
    locked: false,
    hidden: false,
  }
  const angles = mapKeeping(state.tracks, (angle) =>
    angle.muted || angle.type === 'audio' ? angle : { ...angle, muted: true },
  )
  return { ...state, tracks: [track, ...angles], multicamRecording: recording(track.id) }
}

/** A camera in the place of a clip, as it looks itself at that moment; what lies between clips stays. */
function shownAt(angle: TimelineClip, { id, start, duration, ...clip }: TimelineClip): TimelineClip {
  const from = start - angle.start
  const { toSource } = sourceWaysOf(angle)
  const shown =
    from >= 0 && from + duration <= angle.duration
      ? pieceOf(angle, from, from + duration, id)
      : withEdges(angle, from, from + duration, {
          in: Math.max(0, toSource(from)),
          out: Math.max(0, toSource(from + duration)),
        })
  const { transitionIn, transitionOut, crossfadeIn, crossfadeOut } = clip
  return { ...shown, id, start, transitionIn, transitionOut, crossfadeIn, crossfadeOut }
}

interface RecordCut {
  splitTime: number
  newMediaId: string
  /** The camera's track, where several play parts of one recording. */
  angleId?: string
  trackId: string | null
}

function recordCut(state: EditorState, { splitTime, newMediaId, angleId, trackId }: RecordCut): EditorState {
  const output = findTrack(state, trackId ?? state.multicamRecording?.outputTrackId)
  const cameras = multicamAngles(state.tracks)
  const camera =
    cameras.find(({ id }) => id === angleId) ??
    cameras.find(({ clips: [clip] }) => clip && (clip.mediaId ?? clip.id) === newMediaId)
  const angle = camera?.clips[0]
  const shown = output?.clips.find((clip) => clip.start <= splitTime && splitTime < clipEnd(clip))
  const medium = state.media.find((item) => item.id === newMediaId)
  if (!output || !shown) return state
  const isSeen = angle ? isOfCamera(shown, angle) : shown.mediaId === newMediaId
  if (isSeen && shown.start < splitTime) return state
  // A camera that doesn't run yet has nothing to show; its later pictures would be out of step.
  if (angle && (splitTime < angle.start - 1e-6 || splitTime >= clipEnd(angle))) return state
  const switched = (clip: TimelineClip): TimelineClip => {
    if (angle) return shownAt(angle, clip)
    return {
      ...withoutMeasured(clip),
      mediaId: newMediaId,
      title: medium?.name ?? clip.title,
      url: medium?.url,
      path: medium?.path,
      thumbnail: medium?.thumbnail,
      originalDuration: medium?.duration ?? clip.originalDuration,
      ...sourceRange(clip.start, clip.start + clip.duration),
    }
  }
  // Choosing another angle at the very start of a piece only changes that piece.
  if (splitTime - shown.start < 0.001)
    return updateTrack(state, output.id, (track) => ({
      ...track,
      clips: track.clips.map((clip) => (clip === shown ? switched(clip) : clip)),
    }))
  const frames = state.multicamCrossfadeFrames ?? CROSSFADE_FRAMES
  return replaceClips(state, (clip) => {
    if (clip !== shown) return undefined
    const [before, after] = cutClip(clip, splitTime)
    const next = switched(after)
    if (!frames) return [before, next]
    const duration = Math.min(frames / (state.fps || 30), before.duration, next.duration)
    const fade = { duration, type: 'constantPower' as const, beyondCut: true }
    return [
      { ...before, crossfadeOut: { ...fade, linkedClipId: next.id } },
      { ...next, crossfadeIn: { ...fade, linkedClipId: before.id } },
    ]
  })
}

/**
 * The recorded cuts stay as ordinary clips, and the cameras below them go. What is seen above the cuts stays too, and what
 * is heard beside them: a separate recorder, music, titles.
 */
function flattenSequence(state: EditorState, { compositionId }: { compositionId: string }): EditorState {
  const isOpen = state.activeCompositionId === compositionId
  const sequence = state.compositions.find(({ id }) => id === compositionId)
  const all = (isOpen ? state.tracks : sequence?.tracks) ?? []
  const output = outputOf(all)
  if (!sequence || !output) return state
  const cameras = multicamAngles(all.slice(all.indexOf(output)))
  const tracks = all
    .filter((track) => !cameras.includes(track))
    .map((track) => (track === output ? { ...output, isMulticamOutput: undefined } : track))
  return {
    ...carryOver(state, new Map(allClips(cameras).map(({ id }) => [id, []]))),
    tracks: isOpen ? tracks : state.tracks,
    compositions: mapKeeping(state.compositions, (composition) =>
      composition === sequence ? { ...sequence, tracks, isMulticam: false } : composition,
    ),
    multicamRecording: undefined,
  }
}

export const multicamActions = {
  CREATE_MULTICAM_SEQUENCE: step(createSequence),
  START_MULTICAM_RECORDING: step(startRecording),
  STOP_MULTICAM_RECORDING: silent((state) =>
    state.multicamRecording?.active
      ? { ...state, multicamRecording: { ...state.multicamRecording, active: false } }
      : state,
  ),
  RECORD_MULTICAM_CUT: step(recordCut),
  SET_MULTICAM_CROSSFADE_SETTINGS: step((state, { frames }: { frames: number }) => ({
    ...state,
    multicamCrossfadeFrames: Math.min(15, Math.max(0, Math.round(frames))),
  })),
  FLATTEN_MULTICAM: step(flattenSequence),
}
