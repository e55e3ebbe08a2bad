import { numberOr } from '@/common/basics'
import type { EditorAction } from '@/common/editing'
import type { Size } from '@/common/geometry'
import { type ClipProps, type EditorState, FRAME_PLACES } from '@/common/project'
import type { EditorContextValue } from '@/ui/editor/state'
import { defaultTextMeasure, type TextMeasure } from '@/ui/render/text'
import { isFree, titleInside } from './titles'

/** What was put somewhere in the picture keeps its place in a frame of another format; titles stay inside. */
export function placesInFormat(
  state: Pick<EditorState, 'tracks' | 'canvasWidth' | 'canvasHeight'> &
    Partial<Pick<EditorState, 'compositions' | 'activeCompositionId'>>,
  { width, height }: Size,
  measure: TextMeasure,
): EditorAction[] {
  const { tracks, canvasWidth, canvasHeight, compositions = [], activeCompositionId } = state
  const grown = { width: width / canvasWidth, height: height / canvasHeight }
  if (width === canvasWidth && height === canvasHeight) return []
  const others = compositions.filter(({ id }) => id !== activeCompositionId)
  return [{ id: undefined, tracks }, ...others]
    .flatMap(({ id, tracks }) => tracks.flatMap(({ clips }) => clips.map((clip) => [clip, id] as const)))
    .filter(([clip]) => isFree(clip))
    .flatMap(([clip, compositionId]) => {
      const { props: old = {} } = clip
      const isTitle = clip.type === 'text'
      const isMoved = FRAME_PLACES.some(({ name }) => old[name])
      // What fills the frame was moved to show another part of it.
      if (!isTitle && (old.fitMode === 'cover' || !isMoved)) return []
      const places = FRAME_PLACES.map(({ name, along }) => [
        name,
        Math.round(numberOr(old[name]) * grown[along]),
      ])
      const props: ClipProps = {
        ...Object.fromEntries(places),
        ...(isTitle && titleInside(clip, width, numberOr(old.posX) * grown.width, measure)),
      }
      return { type: 'UPDATE_CLIP_PROPS', payload: { clipId: clip.id, compositionId, props } }
    })
}

/** Gives the film another format, with everything in its place; one step of undo. */
export function changeFormat(
  { apply, getState }: Pick<EditorContextValue, 'apply' | 'getState'>,
  { id: aspectRatio, width, height }: Size & { id: string },
) {
  const size = { width, height }
  apply(
    [
      { type: 'SET_CANVAS_SETTINGS', payload: { aspectRatio, ...size } },
      ...placesInFormat(getState(), size, defaultTextMeasure()),
    ],
    { label: `Seitenverhältnis ${aspectRatio}` },
  )
}
