import { CAPTION_STYLE, captionFontSize, isCaption, largestCaptionSize } from '@/common/captions'
import { type ResponsivePlacement, responsiveShift } from '@/common/frame'
import { canvasOf, type EditorState, type PropsPatch, type TimelineClip } from '@/common/project'
import { textOf } from '@/common/text'
import { breaksAtSides, FREE_LINES, lineBreaksOf } from '@/common/titles'

/** Models often write a line break as two characters. */
export const lineBreaks = (text: string) => text.replaceAll('\\n', '\n')

const WIDENING: ReadonlySet<string> = new Set(
  'text scale fontSize fontFamily fontWeight fontStyle letterSpacing textTransform'.split(' '),
)

/** Nobody sees here that words are cut off on both sides: their lines break there, as if they were typed by hand. */
export function withinFrame(state: EditorState, clip: TimelineClip, notes: string[]): PropsPatch {
  const breaks = lineBreaksOf(clip, canvasOf(state).width)
  // Where it puts a title, that stays: it is told how far to the side there is room.
  if (!('textWidth' in breaks || 'responsive' in breaks)) return {}
  if (breaks.textWidth) notes.push('it is wider than the picture, so its lines break at the sides')
  return breaks
}

/** The same for a title whose letters have changed; lines that broke at the sides do so anew, others were chosen. */
export function withinFrameAgain(
  state: EditorState,
  [before, after]: readonly [TimelineClip, TimelineClip],
  property: string,
  notes: string[],
): PropsPatch {
  if (!WIDENING.has(property) || before.keyframes !== after.keyframes) return {}
  const { props = {} } = before
  if (!props.textWidth) return withinFrame(state, after, notes)
  if (!breaksAtSides(props, canvasOf(state).width)) return {}
  const free = { ...after, props: { ...after.props, ...FREE_LINES } }
  return { ...FREE_LINES, ...withinFrame(state, free, notes) }
}

/** Told of captions whose letters stay smaller than the others', since their words are long. */
export function longWordNotes(state: EditorState, clips: readonly TimelineClip[]): string[] {
  const captions = clips.filter(({ captionData }) => captionData)
  if (captions.length === 0) return []
  const style = { ...CAPTION_STYLE, ...captions[0]?.captionData?.style }
  const mostOf = (clip: TimelineClip) => largestCaptionSize(textOf(clip), style.font, canvasOf(state))
  const most = Math.min(...captions.map(mostOf))
  return style.size > most
    ? [
        `captions with long words stay smaller, and so do those of many lines: fontSize ${most} is the most that all can have`,
      ]
    : []
}

/** Where the line of a caption stands at the bottom: share of the frame's height below it, and its own height. */
const CAPTION_LINE = { below: 0.08, height: 1.8 }
const LINE_HEIGHT = 1.2

const halfHeightOf = (clip: TimelineClip) => {
  const { fontSize = 48, scale = 100 } = clip.props ?? {}
  return (textOf(clip).split('\n').length * LINE_HEIGHT * Number(fontSize) * scale) / 200
}

/** From where to where a caption stands, in pixels from the middle; null for one that stands elsewhere by its style. */
function captionBand(state: EditorState, caption: TimelineClip): { top: number; bottom: number } | null {
  const canvas = canvasOf(state)
  const { captionData, props = {} } = caption
  if (captionData) {
    const { position, size } = { ...CAPTION_STYLE, ...captionData.style }
    const bottom = (0.5 - CAPTION_LINE.below) * canvas.height
    return position === 'bottom'
      ? { top: bottom - CAPTION_LINE.height * captionFontSize(size, canvas), bottom }
      : null
  }
  const held = responsiveShift(
    props.responsive as ResponsivePlacement | undefined,
    state.tracks,
    caption.start,
    canvas,
  )
  const middle = held.y + (props.posY ?? 0)
  return { top: middle - halfHeightOf(caption), bottom: middle + halfHeightOf(caption) }
}

/** Told of a title where captions stand, which would hide it. */
export function underCaptionsNotes(state: EditorState, clip: TimelineClip): string[] {
  if (clip.type !== 'text' || isCaption(clip)) return []
  const { posY = 0 } = clip.props ?? {}
  const half = halfHeightOf(clip)
  const tops = state.tracks
    .filter(({ hidden }) => !hidden)
    .flatMap(({ clips }) => clips.filter(isCaption))
    .filter(({ start, duration }) => start < clip.start + clip.duration && start + duration > clip.start)
    .flatMap((caption) => {
      const band = captionBand(state, caption)
      return band && posY + half > band.top && posY - half < band.bottom ? [band.top] : []
    })
  return tops.length > 0
    ? [
        `captions are shown there and hide it: with posY ${Math.floor(Math.min(...tops) - half)} it stands above them`,
      ]
    : []
}
