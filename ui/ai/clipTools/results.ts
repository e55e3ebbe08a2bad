import { actionWith, type EditorAction, inStep, type OpenProject, piecesOf } from '@/common/editing'
import { clipsOfFilm, type MediaItem, type TimelineClip } from '@/common/project'

/** What a tool remembers of its last result, with the clip. */
export interface AiResultMarker {
  /** Milliseconds. */
  at: number
  mediaId?: string
  /** Further media that were made with it. */
  others?: readonly string[]
  /** Media of the results before it. */
  earlier?: readonly string[]
  url?: string | null
  size?: string
  /** Why it was made in a simpler way. */
  reason?: string
  savedBytes?: number
  audioMediaId?: string
  duration?: number
  /** The seconds of the source that a cleaned voice has. */
  span?: { from: number; to: number } | null
  voiceId?: string
  /** Of the voice; its clip may get another one. */
  name?: string
  /** The second of the clip's source with which a sound begins that was made for it; its first when absent. */
  begins?: number
  /** What its clips need to look right, such as a key for a green background. */
  effect?: string
}

export type MarkerKey =
  | 'aiUpscale'
  | 'aiBgRemove'
  | 'aiCompress'
  | 'aiLipSync'
  | 'aiDubbing'
  | 'aiRemix'
  | 'aiVoiceClone'
  | 'aiVoiceIsolate'
  | 'aiReplace'
  | 'aiErase'
  | 'aiExtend'
  | 'aiFoley'
  | 'aiVoiceSwap'
  | 'aiDubbedSound'
  | 'aiSketch'
  | 'aiStems'
  /** A tool has silenced what the clip itself said. */
  | 'aiOwnVoice'

export const markerOf = (clip: Pick<TimelineClip, 'props'>, key: MarkerKey) =>
  (clip.props?.quality as Partial<Record<MarkerKey, AiResultMarker>> | undefined)?.[key] ?? null

export const mediaOf = (marker: AiResultMarker | null): string[] =>
  marker?.mediaId ? [...(marker.others ?? []), marker.mediaId] : []

/** The media of a tool's last result and of those before it. */
export const everMadeOf = (marker: AiResultMarker | null): string[] => [
  ...(marker?.earlier ?? []),
  ...mediaOf(marker),
]

/** The changes that write a marker, or without a value take it away; others of the clip stay. */
export function markerAction(
  project: Pick<OpenProject, 'state'>,
  clipId: string,
  key: MarkerKey,
  value?: Omit<AiResultMarker, 'at'>,
): EditorAction[] {
  const pieces = piecesOf(project.state().tracks, clipId).map(({ id }) => id)
  const notes = { [key]: value ? { ...value, at: Date.now() } : null }
  // Whoever takes a cut back finds it, too.
  const all = pieces.length > 0 ? new Set([clipId, ...pieces]) : []
  return [...all].map((id) => ({ type: 'UPDATE_CLIP_PROPS', payload: { clipId: id, notes } }))
}

/** The changes that let a clip and its pieces forget a result; what plays of it goes on giving way to the next one. */
export function forgetActions(project: Pick<OpenProject, 'state'>, clip: TimelineClip, key: MarkerKey) {
  const clips = clipsOfFilm(project.state())
  const played = new Set(clips.map(({ mediaId }) => mediaId))
  const marker = markerOf(clip, key)
  const earlier = everMadeOf(marker).filter((id) => played.has(id))
  const knows = (other: TimelineClip) => marker?.mediaId && markerOf(other, key)?.mediaId === marker.mediaId
  return clips
    .filter((other) => other.id === clip.id || knows(other))
    .flatMap(({ id }) => markerAction(project, id, key, earlier.length > 0 ? { earlier } : undefined))
}

/**
 * Gives a picture that was made from another one's file the looks of that medium. What is painted green stays as it is:
 * a medium's looks come before the key of its clips, which have them instead.
 */
export const sameLooks = (
  medium: Pick<MediaItem, 'type' | 'masterClipEffects'> | null,
  { type, mediaId, effect }: Pick<MediaItem, 'type'> & { mediaId: string; effect?: string },
): EditorAction[] =>
  medium?.masterClipEffects?.length && type !== 'audio' && !effect
    ? [actionWith('UPDATE_MEDIA', { mediaId, updates: { masterClipEffects: medium.masterClipEffects } })]
    : []

/**
 * The project for a tool whose changes, made in a row, are one step of the history: below all that was done since
 * `begunAt`.
 */
export function inOneStep<Project extends Pick<OpenProject, 'apply'>>(
  project: Project,
  label: string,
  begunAt?: number,
): Project {
  return inStep(project, { label, begunAt, partOf: `${label}_${Date.now()}` })
}
