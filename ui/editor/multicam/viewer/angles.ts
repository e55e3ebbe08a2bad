import { isOfCamera } from '@/common/editing'
import {
  type Composition,
  clipEnd,
  type EditorState,
  multicamAngles,
  type TimelineClip,
} from '@/common/project'
import { clipTimeToSourceTime } from '@/common/speed'
import { mediaAddress } from '@/ui/editor/preview'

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
    const url = mediaAddress(medium, clip, { proxyMode: 'proxy' })
    return [{ id, name, url, clip, mediaId: clip.mediaId ?? clip.id }]
  })
}

/** The camera that the cut of a sequence shows at a time. */
export function cutAngleAt(state: EditorState, time: number): string | null {
  const composition = activeMulticamComposition(state)
  const tracks = composition?.id === state.activeCompositionId ? state.tracks : (composition?.tracks ?? [])
  const cut = tracks.find((track) => track.isMulticamOutput)
  const shown = cut?.clips.find((clip) => clip.start <= time && time < clipEnd(clip))
  const angle = shown && multicamAngles(tracks).find(({ clips: [clip] }) => clip && isOfCamera(shown, clip))
  return angle?.id ?? null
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
