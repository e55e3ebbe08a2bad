import { numberOr, tenths } from '@/common/basics'
import type { EditorAction } from '@/common/editing'
import type { Size } from '@/common/geometry'
import { type ClipProps, type EditorState, FRAME_PLACES } from '@/common/project'
import type { EditorContextValue } from '@/ui/editor/state'
import { defaultTextMeasure, type TextMeasure } from '@/ui/render/text'
import { titleInside } from './titleInside'
import { isFree, isInFrame } from './titles'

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
    .filter(([clip]) => isInFrame(clip))
    .flatMap(([clip, compositionId]): EditorAction[] => {
      const { props: old = {}, keyframes = {} } = clip
      const isTitle = clip.type === 'text' && isFree(clip)
      const keyed = FRAME_PLACES.filter(({ name }) => keyframes[name]?.length)
      const isMoved = keyed.length > 0 || FRAME_PLACES.some(({ name }) => old[name])
      // What fills the frame was moved to show another part of it.
      if (!isTitle && (old.fitMode === 'cover' || !isMoved)) return []
      const places = FRAME_PLACES.map(({ name, along }) => [name, tenths(numberOr(old[name]) * grown[along])])
      const props: ClipProps = {
        ...Object.fromEntries(places),
        ...(isTitle && titleInside(clip, canvasWidth, width, measure)),
      }
      const ways = keyed.map(({ name, along }): EditorAction => {
        const moved = keyframes[name]!.map((keyframe) => ({
          ...keyframe,
          value: tenths(numberOr(keyframe.value) * grown[along]),
        }))
        const payload = { clipId: clip.id, property: name, keyframes: moved }
        return inComposition(compositionId, { type: 'SET_KEYFRAMES', payload })
      })
      return [{ type: 'UPDATE_CLIP_PROPS', payload: { clipId: clip.id, compositionId, props } }, ...ways]
    })
}

const inComposition = (compositionId: string | undefined, action: EditorAction): EditorAction =>
  compositionId ? { type: 'IN_COMPOSITION', payload: { compositionId, action } } : action

/** As many pixels along its shorter side as the film has now: one in 4K stays that. */
function asFine({ width, height }: Size, { canvasWidth, canvasHeight }: EditorState): Size {
  const finer = Math.min(canvasWidth, canvasHeight) / Math.min(width, height)
  const even = (pixels: number) => 2 * Math.round((pixels * finer) / 2)
  return { width: even(width), height: even(height) }
}

/** Gives the film another format, with everything in its place; one step of undo. */
export function changeFormat(
  { apply, getState }: Pick<EditorContextValue, 'apply' | 'getState'>,
  { id: aspectRatio, ...ratio }: Size & { id: string },
) {
  const size = asFine(ratio, getState())
  apply(
    [
      { type: 'SET_CANVAS_SETTINGS', payload: { aspectRatio, ...size } },
      ...placesInFormat(getState(), size, defaultTextMeasure()),
    ],
    { label: `Seitenverhältnis ${aspectRatio}` },
  )
}
