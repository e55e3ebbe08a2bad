import { toLocalMediaUrl } from '@/common/media/address'
import {
  type Composition,
  clipEnd,
  type EditorState,
  multicamAngles,
  type TimelineClip,
} from '@/common/project'
import { clipTimeToSourceTime } from '@/common/speed'

/** One camera of a multicam sequence. */
export interface MulticamAngle {
  id: string
  mediaId: string
  name: string
  url: string | null
  clip: TimelineClip
}

/** The sequence that is recorded, or the open one when it has cameras. */
export function activeMulticamComposition(
  state: Pick<EditorState, 'multicamRecording' | 'compositions' | 'activeCompositionId'>,
): Composition | undefined {
  const { multicamRecording: recording, compositions, activeCompositionId } = state
  const find = (id: string | null | undefined) => compositions.find((composition) => composition.id === id)
  const active = find(activeCompositionId)
  return (
    (recording?.active ? find(recording.compositionId) : null) ?? (active?.isMulticam ? active : undefined)
  )
}

/** The cameras with footage, in the order of their tracks. */
export function anglesOf(state: EditorState): MulticamAngle[] {
  const composition = activeMulticamComposition(state)
  if (!composition) return []
  const tracks = composition.id === state.activeCompositionId ? state.tracks : composition.tracks
  return multicamAngles(tracks).flatMap(({ id, name, clips: [clip] }) => {
    if (!clip) return []
    const medium = state.media.find((item) => item.id === clip.mediaId)
    const url = toLocalMediaUrl(medium?.displayUrl || medium?.url || medium?.path || clip.url || clip.path)
    return [{ id, name, url, clip, mediaId: clip.mediaId ?? clip.id }]
  })
}

/** The medium that the cut of a sequence shows at a time. */
export function cutMediumAt(state: EditorState, time: number): string | null {
  const composition = activeMulticamComposition(state)
  const tracks = composition?.id === state.activeCompositionId ? state.tracks : (composition?.tracks ?? [])
  const cut = tracks.find((track) => track.isMulticamOutput)
  return cut?.clips.find((clip) => clip.start <= time && time < clipEnd(clip))?.mediaId ?? null
}

/** The moment of the recording that belongs to a time of the sequence; null before its start and after its end. */
export function angleTime({ clip }: MulticamAngle, time: number): number | null {
  const { start, duration } = clip
  return time < start || time >= start + duration
    ? null
    : Math.max(0, clipTimeToSourceTime(clip, time - start))
}

/** Two by two cameras, or three by three. */
export const gridSize = (angles: number) => (angles <= 4 ? 2 : 3)
