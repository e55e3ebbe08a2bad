import { cameraShift, camerasAt, isOfCamera } from '@/common/editing'
import {
  clipAt,
  type EditorState,
  mediumOf,
  multicamAngles,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { seekTarget, sourceTimeAt } from '@/common/timeline'
import { mediaAddress } from '@/ui/editor/preview'

export type MulticamAngle = Pick<TimelineTrack, 'id' | 'name' | 'clips'>

/** Whether the open composition has cameras to cut between. */
export const hasCameras = ({ compositions, activeCompositionId }: EditorState): boolean =>
  compositions.some(({ id, isMulticam }) => isMulticam && id === activeCompositionId)

const tracksOf = (state: EditorState) => (hasCameras(state) ? state.tracks : [])

export const anglesOf = (state: EditorState): MulticamAngle[] =>
  multicamAngles(tracksOf(state)).filter(({ clips }) => clips.length > 0)

/** Where a camera's clip is played from; what pages can't show has a light copy. */
export const addressOf = ({ media }: EditorState, clip: TimelineClip): string | null =>
  mediaAddress(mediumOf(clip, media), clip, { proxyMode: 'proxy' })

/** By how much the cameras of the sequence run earlier or later beside its cut. */
export const shiftAt = (state: EditorState, time: number) => cameraShift(tracksOf(state), time)

export function cutAngleAt(state: EditorState, time: number): string | null {
  const tracks = tracksOf(state)
  const cut = tracks.find((track) => track.isMulticamOutput)
  const shown = cut && clipAt(cut, time)
  const running = camerasAt(tracks, time).map((track) => ({ id: track.id, seen: clipAt(track, time) }))
  const angle =
    running.find(({ seen }) => shown && seen && isOfCamera(shown, seen)) ??
    // One that was moved since then shows another moment there.
    running.find(({ seen }) => seen && seen.mediaId === shown?.mediaId)
  return angle?.id ?? null
}

/** Where in its file a camera shows a time of the sequence; null where it doesn't run. */
export function angleTime(angle: MulticamAngle, time: number, pictureDelay = 0): number | null {
  const clip = clipAt(angle, time)
  return clip ? pictureDelay + seekTarget(sourceTimeAt(clip, time - clip.start), null) : null
}

/** As many as have a key. */
export const MOST_ANGLES = 9

const WIDE = 16 / 9

/** The columns in which so many cameras are seen largest. */
export function columnsFor(angles: number, { width, height }: { width: number; height: number }): number {
  const widthIn = (columns: number) =>
    Math.min(width / columns, (height / Math.ceil(angles / columns)) * WIDE)
  return Array.from({ length: angles }, (_, i) => i + 1).reduce((best, columns) =>
    widthIn(columns) > widthIn(best) ? columns : best,
  )
}
