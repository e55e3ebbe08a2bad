import { clipEnd, type EditorState, selectedClipIdsOf } from '@/common/project'
import { type EditorContextValue, ZOOM_MAX, ZOOM_MIN } from '@/ui/editor/state'

const SPAN = Math.log(ZOOM_MAX / ZOOM_MIN)

/** The slider's way is even for the eye: each part of it multiplies the zoom by the same factor. */
export const sliderToZoom = (position: number) =>
  ZOOM_MIN * Math.exp(SPAN * Math.min(1, Math.max(0, position)))
export const zoomToSlider = (pxPerSec: number) => Math.log(pxPerSec / ZOOM_MIN) / SPAN

function selectionBounds(state: EditorState): { start: number; end: number } | null {
  const ids = new Set(selectedClipIdsOf(state))
  const clips = state.tracks.flatMap((track) => track.clips.filter((clip) => ids.has(clip.id)))
  if (!clips.length) return null
  const start = Math.min(...clips.map((clip) => clip.start))
  const end = Math.max(...clips.map(clipEnd))
  return end > start ? { start, end } : null
}

export function zoomToSelection({ getState, zoom, playhead }: EditorContextValue, width: number) {
  const bounds = selectionBounds(getState())
  if (!bounds || !(width > 0)) return
  zoom.zoomToFit(bounds.end - bounds.start, width, bounds.start)
  playhead.seek(bounds.start)
}
