import { generateId } from '@/common/basics'
import {
  type Composition,
  clipEnd,
  dropFields,
  type EditorState,
  type LinkedPair,
  type SyncOffset,
  TIED_FIELDS,
  type TimelineClip,
  type TimelineTrack,
  trackEnd,
} from '@/common/project'
import { sourceRangeOf } from '@/common/speed'
import { onFrame } from '@/common/time'
import { pieceOf } from './cut'
import { allClips, findClip } from './find'
import { linkPair } from './links'
import { soundBeside } from './sound'

interface CreateSequence {
  name?: string
  clipIds: string[]
  offsets?: SyncOffset[]
  syncMethod?: string
}

/** From a time of a clip on: when the clip would begin if all clocks were one. */
interface Beginning {
  from: number
  at: number
}

interface Recording {
  clip: TimelineClip
  beginnings: [Beginning, ...Beginning[]]
}

/** Sounds and clocks tell when the whole recording began, markers where in the clip the common moment lies. */
function recordingOf(
  clip: TimelineClip,
  sync: SyncOffset | undefined,
  syncMethod: string | undefined,
): Recording {
  const offset = sync?.offset ?? 0
  if (syncMethod === 'markers') return { clip, beginnings: [{ from: 0, at: -offset }] }
  const source = sourceRangeOf(clip)
  const anew = clip.speed ? [] : (sync?.anew ?? [])
  const before = anew.findLast(({ from }) => from <= source.in)
  const later = anew.filter(({ from }) => from > source.in && from < source.out)
  return {
    clip,
    beginnings: [
      { from: 0, at: source.in + (before?.offset ?? offset) },
      ...later.map(({ from, offset }) => ({ from: from - source.in, at: source.in + offset })),
    ],
  }
}

/**
 * The clips of a recording in a sequence that begins at `zero`. They lie on frames: a sound is cut to the sample for that, a
 * picture goes to the nearest one, since it can't be seen between two.
 */
function placed({ clip, beginnings }: Recording, zero: number, end: number, fps: number): TimelineClip[] {
  const parts = beginnings.map(({ from, at }) => {
    const begins = clip.type === 'audio' ? at - zero : onFrame(at - zero, fps)
    return { begins, start: Math.max(0, Math.ceil((begins + from) * fps - 1e-6) / fps) }
  })
  return parts.flatMap(({ begins, start }, i) => {
    const next = parts[i + 1]
    const from = Math.max(0, start - begins)
    const last = next ? next.start - begins : clip.duration
    const to = clip.type === 'audio' ? Math.min(last, end - begins) : last
    return to > from ? [{ ...pieceOf(clip, from, to, generateId('angle')), start }] : []
  })
}

/** A camera whose sound lies beside it is silent itself; a sequence has it with its sound again. */
function withOwnSound(state: EditorState, clip: TimelineClip): TimelineClip {
  const sound = clip.audio?.muted ? soundBeside(state, clip) : undefined
  return sound ? { ...clip, audio: { ...clip.audio, ...sound.audio } } : clip
}

/** A recorder is cut together with the pictures that are shown beside it; music that was added later is none. */
export function recordersBeside(
  sequenceId: string,
  tracks: readonly TimelineTrack[],
  pictures: readonly TimelineClip[],
): LinkedPair[] {
  const isRecorder = ({ id, muted }: TimelineTrack) => !muted && id.startsWith(`${sequenceId}-sound`)
  const sounds = allClips(tracks.filter(isRecorder))
  return pictures.flatMap((picture) =>
    sounds
      .filter((sound) => sound.start < clipEnd(picture) && picture.start < clipEnd(sound))
      .map(({ id }) => linkPair(picture.id, id)),
  )
}

/**
 * One track for each recording, from the first camera's start to the last one's end: a recorder alone would be a black
 * film. A single camera leaves nothing to switch: its picture is the film.
 */
export function createSequence(state: EditorState, payload: CreateSequence): EditorState {
  const fps = state.fps || 30
  const recordings = payload.clipIds
    .flatMap((id) => findClip(state.tracks, id)?.clip ?? [])
    .map((clip) =>
      recordingOf(
        withOwnSound(state, clip),
        payload.offsets?.find(({ clipId }) => clipId === clip.id),
        payload.syncMethod,
      ),
    )
  if (recordings.length < 2) return state
  const timeOf = ({ beginnings: [{ at }] }: Recording) => at
  const cameras = recordings.filter(({ clip }) => clip.type !== 'audio')
  const film = cameras.length === 1 ? cameras[0] : undefined
  const seen = cameras.length ? cameras : recordings
  // The first camera lies on a frame as it is: it is the one that is heard where there is no recorder.
  const leading = timeOf(seen[0]!)
  const first = Math.min(...seen.map(timeOf))
  const zero = leading - Math.ceil((leading - first) * fps - 1e-6) / fps
  const end = Math.max(...seen.map((one) => onFrame(timeOf(one) - zero, fps) + one.clip.duration))
  const id = generateId('comp_multicam')
  /** Out of step, a sound would talk over all others. */
  const isInStep = ({ clip }: Recording) =>
    !payload.offsets?.some(({ clipId, warning }) => clipId === clip.id && warning)
  const laid = new Map(recordings.map((one) => [one, placed(one, zero, end, fps)]))
  const isHeard = (one: Recording) => isInStep(one) && laid.get(one)!.length > 0
  // A recorder sounds better than any camera, and both together hollow.
  const hasRecorder = recordings.some((one) => one.clip.type === 'audio' && isHeard(one))
  const count = { video: 0, audio: 0 }
  const angles = recordings.map((recording): TimelineTrack => {
    const type = recording.clip.type === 'audio' ? 'audio' : 'video'
    const number = ++count[type]
    return {
      id: `${id}-${type === 'audio' ? 'sound' : 'angle'}${number}`,
      name: recording === film ? 'Schnitt' : `${type === 'audio' ? 'Ton' : 'Winkel'} ${number}`,
      type,
      clips: laid.get(recording)!.map((clip) => dropFields(clip, TIED_FIELDS)),
      muted: type === 'video' ? hasRecorder || number > 1 : !isInStep(recording),
      locked: false,
      hidden: false,
      ...(recording === film && { isMainTrack: true }),
    }
  })
  const tracks = [
    ...angles.filter(({ type }) => type === 'video'),
    ...angles.filter(({ type }) => type === 'audio'),
  ]
  const sequence: Composition = {
    id,
    name: payload.name || 'Multicam Sequence',
    tracks,
    duration: Math.max(...tracks.map(trackEnd)),
    resolution: { width: state.canvasSettings.width, height: state.canvasSettings.height },
    frameRate: state.fps,
    backgroundColor: '#000000',
    isMulticam: !film,
  }
  const recorders = film ? recordersBeside(id, tracks, tracks[0]!.clips) : []
  return {
    ...state,
    compositions: [...state.compositions, sequence],
    linkedPairs: [...state.linkedPairs, ...recorders],
  }
}
