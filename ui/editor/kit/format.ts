import type { EditorAction } from '@/common/editing'
import type { Size } from '@/common/geometry'
import type { ClipProps, EditorState, TimelineClip } from '@/common/project'
import type { EditorContextValue } from '@/ui/editor/state'
import { pathBox } from '@/ui/render/shapes'
import { defaultTextMeasure, fitFontString, type TextMeasure } from '@/ui/render/text'

/** Percent of the frame's width that a title may take, which leaves a margin on both sides. */
const WIDEST = 0.9

/** Those with a place of their own follow the frame by themselves, or are meant to stay. */
const isFree = ({ captionData, keyframes = {}, props = {} }: TimelineClip) =>
  !captionData && !props.responsive && !['posX', 'posY', 'scale'].some((key) => keyframes[key]?.length)

interface Fit {
  fixed?: boolean
  w?: number
}

/** Widths of the longest line and of the longest word, which can't be broken. */
function widthsOf({ props = {} }: TimelineClip, measure: TextMeasure): { line: number; word: number } {
  const { pathData } = (props.textPath ?? {}) as { pathData?: string }
  const box = pathData ? pathBox(pathData).width : Number((props.textFit as Fit)?.w ?? props.textBoxWidth)
  if (box > 0) return { line: box, word: box }
  const font = fitFontString(
    props.fontStyle === 'italic',
    props.fontWeight,
    Number(props.fontSize) || 48,
    String(props.fontFamily || 'Inter'),
  )
  const spacing = Number(props.letterSpacing) || 0
  const text = props.textTransform === 'uppercase' ? String(props.text).toUpperCase() : String(props.text)
  const longest = (pieces: string[]) =>
    Math.max(1, ...pieces.map((piece) => measure(piece, font) + spacing * piece.length))
  return { line: longest(text.split('\n')), word: longest(text.split(/\s+/)) }
}

/** Lines that would stick out of the frame break, long words grow smaller. */
function titleInside(clip: TimelineClip, width: number, x: number, measure: TextMeasure): ClipProps {
  const { scale = 100, wrapToWidth, textWidth, textFit } = clip.props ?? {}
  // Its lines break where the frame ends.
  if (textFit && !(textFit as Fit).fixed) return {}
  const { line, word } = widthsOf(clip, measure)
  const fitting = Math.floor(Math.min(scale, (100 * WIDEST * width) / word) * 10) / 10
  const widest = Math.ceil((100 * WIDEST * width) / fitting)
  const wide = wrapToWidth && textWidth ? Number(textWidth) : line
  const room = Math.max(0, (width - (Math.min(wide, widest) * fitting) / 100) / 2)
  return {
    posX: Math.round(Math.min(room, Math.max(-room, x))),
    scale: fitting,
    ...(wide > widest && { textWidth: widest, wrapToWidth: true, textHeight: undefined }),
  }
}

/** What was put somewhere in the picture keeps its place in a frame of another format; titles stay inside. */
export function placesInFormat(
  state: Pick<EditorState, 'tracks' | 'canvasWidth' | 'canvasHeight'> &
    Partial<Pick<EditorState, 'compositions' | 'activeCompositionId'>>,
  { width, height }: Size,
  measure: TextMeasure,
): EditorAction[] {
  const { tracks, canvasWidth, canvasHeight, compositions = [], activeCompositionId } = state
  if (width === canvasWidth && height === canvasHeight) return []
  const others = compositions.filter(({ id }) => id !== activeCompositionId)
  return [{ id: undefined, tracks }, ...others]
    .flatMap(({ id, tracks }) => tracks.flatMap(({ clips }) => clips.map((clip) => [clip, id] as const)))
    .filter(([clip]) => isFree(clip))
    .flatMap(([clip, compositionId]) => {
      const { posX = 0, posY = 0, fitMode } = clip.props ?? {}
      const isTitle = clip.type === 'text'
      // What fills the frame was moved to show another part of it.
      if (!isTitle && (fitMode === 'cover' || (!posX && !posY))) return []
      const x = (posX * width) / canvasWidth
      const props = {
        posX: Math.round(x),
        posY: Math.round((posY * height) / canvasHeight),
        ...(isTitle && titleInside(clip, width, x, measure)),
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
