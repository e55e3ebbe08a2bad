import { CAPTION_STYLE, captionFontSize, largestCaptionSize } from '@/common/captions'
import { canvasOf, type EditorState, type PropsPatch, type TimelineClip } from '@/common/project'
import { textOf } from '@/common/text'
import { world } from '@/making/world'

/** Models often write a line break as two characters. */
export const lineBreaks = (text: string) => text.replaceAll('\\n', '\n')

/** What makes a title wider. */
const WIDENING: ReadonlySet<string> = new Set(
  'text scale fontSize fontFamily fontWeight fontStyle letterSpacing textTransform'.split(' '),
)

const BROKEN = 'it is wider than the picture, so its lines break at the sides'

/** Nobody sees here that words are cut off on both sides: their lines break there, as if they were typed by hand. */
export function withinFrame(state: EditorState, clip: TimelineClip, notes: string[]): PropsPatch {
  const breaks = world.editor.lineBreaks(clip, canvasOf(state).width)
  if (breaks.textWidth) notes.push(BROKEN)
  return breaks
}

const UNBROKEN = { textWidth: undefined, wrapToWidth: undefined }

const unbroken = (clip: TimelineClip) => ({ ...clip, props: { ...clip.props, ...UNBROKEN } }) as TimelineClip

/** Whether the lines of a title break at the sides of the picture, and nobody chose another width. */
export function breaksAtSides(state: EditorState, clip: TimelineClip): boolean {
  const width = clip.props?.textWidth
  return Boolean(width) && world.editor.lineBreaks(unbroken(clip), canvasOf(state).width).textWidth === width
}

/** The same for a title that has changed; lines that broke at the sides do so anew, others were chosen. */
export function withinFrameAgain(
  state: EditorState,
  [before, after]: readonly [TimelineClip, TimelineClip],
  property: string,
  notes: string[],
): PropsPatch {
  if (!WIDENING.has(property) || before.keyframes !== after.keyframes) return {}
  if (!before.props?.textWidth) return withinFrame(state, after, notes)
  return breaksAtSides(state, before) ? { ...UNBROKEN, ...withinFrame(state, unbroken(after), notes) } : {}
}

const MEASURED = 100

/** Told of captions whose letters are so large that long words break within. */
export function brokenWordNotes(state: EditorState, captions: readonly TimelineClip[]): string[] {
  const style = { ...CAPTION_STYLE, ...captions[0]?.captionData?.style }
  const text = captions.flatMap((caption) => textOf(caption).split(/\s+/)).join('\n')
  const props = { text, fontFamily: style.font, fontSize: MEASURED, fontWeight: 400 }
  const width = world.editor.titleWidth({ id: '', type: 'text', start: 0, duration: 1, props })
  const most = largestCaptionSize(width / MEASURED, canvasOf(state))
  return style.size > most
    ? [
        `long words break within, since a line has no room for them: fontSize ${most} is the most that keeps them whole`,
      ]
    : []
}

/** Where the line of a caption stands at the bottom: share of the frame's height below it, and its own height. */
const CAPTION_LINE = { below: 0.08, height: 1.8 }
const LINE_HEIGHT = 1.2

/** Told of a title at the bottom that captions, which lie over everything, would hide. */
export function underCaptionsNotes(state: EditorState, clip: TimelineClip): string[] {
  const { posY = 0, fontSize = 48, scale = 100 } = clip.props ?? {}
  const captions = state.tracks
    .filter(({ hidden }) => !hidden)
    .flatMap(({ clips }) => clips)
    .filter(({ start, duration, captionData }) => {
      const isThere = start < clip.start + clip.duration && start + duration > clip.start
      return isThere && captionData && (captionData.style?.position ?? 'bottom') === 'bottom'
    })
  if (clip.type !== 'text' || captions.length === 0) return []
  const canvas = canvasOf(state)
  const size = Math.max(...captions.map(({ captionData }) => captionData!.style?.size ?? CAPTION_STYLE.size))
  const bottom = (0.5 - CAPTION_LINE.below) * canvas.height
  const top = bottom - CAPTION_LINE.height * captionFontSize(size, canvas)
  const half = (textOf(clip).split('\n').length * LINE_HEIGHT * Number(fontSize) * scale) / 200
  return posY + half > top && posY - half < bottom
    ? [`captions are shown there and hide it: with posY ${Math.floor(top - half)} it stands above them`]
    : []
}
