import { extentOf } from '@/common/basics'
import { clipEnd } from '@/common/project'
import { chosenClips } from '@/ui/editor/commands'
import { type EditorContextValue, ZOOM_MAX, ZOOM_MIN } from '@/ui/editor/state'

const SPAN = Math.log(ZOOM_MAX / ZOOM_MIN)

/** The slider's way is even for the eye: each part of it multiplies the zoom by the same factor. */
export const sliderToZoom = (position: number) =>
  ZOOM_MIN * Math.exp(SPAN * Math.min(1, Math.max(0, position)))
export const zoomToSlider = (pxPerSec: number) => Math.log(pxPerSec / ZOOM_MIN) / SPAN

export function zoomToSelection({ getState, zoom, playhead }: EditorContextValue, width: number) {
  const chosen = chosenClips(getState())
  const [start, end] = extentOf(chosen.flatMap(({ clip }) => [clip.start, clipEnd(clip)]))
  if (!(end > start && width > 0)) return
  zoom.zoomToFit(end - start, width, start)
  playhead.seek(start)
}
