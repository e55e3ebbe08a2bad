/*
 * Turns text clips and solid clips into layers. For a text, the clip's props become a text source,
 * the words are written as a value that can have keys, placed sets position, scale and opacity,
 * and the anchor comes last, measured from the laid-out text. Whether a text has a frame decides
 * about its box, its alignment and its anchor alike, so textFrameOf is the one place to change
 * that.
 */
import { isNumber } from '@/common/basics'
import { type ClipProps, TEXT_LOOK, type TimelineClip } from '@/common/project'
import { drawnWeight, textOf, textsOf } from '@/common/text'
import { secondsToTicks, snapTicksToFrame } from '@/common/time'
import { makeKey } from '../keys/key'
import { makeGraphicLayer } from '../layers/create'
import { fallbackTextMeasurer, layoutTextCached } from '../layout/cache'
import type { TextMeasurer } from '../layout/types'
import type { GraphicLayer, TextSource, Vec2 } from '../model/types'
import { textStyleAt } from '../text/style'
import { type AnimatedValue, type Channel, channelOf } from './channels'
import { type Conversion, placed, withValue } from './layer'

const sizeOf = (w: unknown, h: unknown) =>
  isNumber(w) && isNumber(h) && w > 0 && h > 0 ? { w, h } : undefined

/** The frame of a paragraph text; none for a text that is as wide as its words. */
export function textFrameOf(props: ClipProps): { w: number; h: number } | undefined {
  // Text on a path has no frame, whatever box it still carries. A paragraph without a textBox
  // falls back on textBoxWidth and textBoxHeight.
  if (props.textPath?.pathData) return undefined
  const box = props.paragraphMode ? (props.textBox as { width?: number; height?: number } | undefined) : null
  return box ? sizeOf(box.width, box.height) : sizeOf(props.textBoxWidth, props.textBoxHeight)
}

const ALIGNS: Readonly<Record<string, string>> = {
  left: 'left',
  center: 'center',
  right: 'right',
  full: 'justifyLeft',
  justify: 'justifyLeft',
}

/** As its clip shows it; none for what only that can. */
export function textAlignOf(props: ClipProps): string | undefined {
  const { justification, textAlign } = props
  // Without a frame only centring is passed on; other values come back as undefined. Within a
  // frame, justification goes before textAlign.
  if (!textFrameOf(props)) return textAlign === 'center' ? 'center' : undefined
  return ALIGNS[String(justification || textAlign || 'left')]
}

export const hasPlainOutline = ({ outlineWidth, outlineOpacity = 100, textEffect }: ClipProps): boolean =>
  Number(outlineWidth) > 0 && Number(outlineOpacity) >= 100 && !textEffect

function outlineOf(props: ClipProps): TextSource {
  if (!hasPlainOutline(props)) return {}
  const strokeColor = String(props.outlineColor || '#000000')
  // A stroke lies half inside the letters, and a fill on top hides that half. Doubling makes up
  // for it: an outline of 3 becomes a stroke of 6, of which 3 show. Painted over the fill, all of
  // it shows and the width stays.
  const width = Number(props.outlineWidth)
  return props.paintOrder === 'fill stroke'
    ? { strokeColor, strokeWidth: width, strokeOverFill: true }
    : { strokeColor, strokeWidth: 2 * width }
}

function textSourceOf(clip: TimelineClip): TextSource {
  const props = clip.props ?? {}
  const { letterSpacing, lineHeight } = props
  const size = props.fontSize || TEXT_LOOK.fontSize.initial
  const box = textFrameOf(props)
  const align = textAlignOf(props)
  // Tracking is in thousandths of the size and leading in absolute units: at size 40, a
  // letterSpacing of 2 gives 50 and a lineHeight of 1.5 gives 60. Fields at their initial value
  // are left out.
  return {
    content: textOf(clip),
    font: props.fontFamily || 'Inter, sans-serif',
    size,
    color: props.color || TEXT_LOOK.color.initial,
    weight: drawnWeight(props),
    ...(isNumber(letterSpacing) && letterSpacing !== 0 && { tracking: (letterSpacing / size) * 1000 }),
    ...(isNumber(lineHeight) &&
      lineHeight > 0 &&
      lineHeight !== TEXT_LOOK.lineHeight.initial && { leading: lineHeight * size }),
    ...(props.fontStyle === 'italic' && { italic: true }),
    ...(props.textTransform === 'uppercase' && { caps: 'allCaps' }),
    ...(box && { box }),
    ...(align && { align }),
    ...outlineOf(props),
  }
}

/**
 * Both axes read the same 'scale' keyframes; a flip only turns the sign of its own axis, so scale
 * 50 with flipH gives -50 and 50.
 */
export const uniformScale = (clip: TimelineClip): [Channel, Channel] => {
  const { scale = 100, flipH, flipV } = clip.props ?? {}
  const along = (flipped: unknown) => channelOf(clip, 'scale', scale, { factor: flipped ? -1 : 1 })
  return [along(flipH), along(flipV)]
}

/** How much lower clips write their lines than layers do, as a share of the size. */
const TEXT_DROP = 0.06

/** The point of a text layer that its clip has in the middle: layers begin at the top of a frame, and lines at their edge. */
export function textMiddle(
  layer: Pick<GraphicLayer, 'root' | 'source'>,
  t: number,
  measurer: TextMeasurer = fallbackTextMeasurer,
): Vec2 {
  const style = textStyleAt(layer, t)
  const { lines, lineHeight, bounds } = layoutTextCached(style, measurer)
  // Height left over in the frame, half of it above the lines; lines that overflow count as 0. At
  // size 50, two lines of 60 in a frame of 300 leave 180, so the anchor is at -3 - 90 = -93.
  const free = style.box ? Math.max(0, style.box.h - lines.length * lineHeight) : 0
  return [style.box ? 0 : bounds.x + bounds.w / 2, -TEXT_DROP * style.size - free / 2]
}

/** Words that follow each other, such as those of a counter. */
function contentOf({ clip, comp }: Conversion): AnimatedValue {
  const said = textsOf(clip)
  const tickOf = (time: number) => snapTicksToFrame(secondsToTicks(clip.start + time), comp.fps)
  // A single text needs no keys. Times count from the clip's start, so a word at 1 s in a clip
  // that starts at 2 s gets its key at 3 s.
  const keys = said.length > 1 ? said.map(({ time, text }) => makeKey(tickOf(time), text)) : []
  return { value: said[0]!.text, keys }
}

export function textLayerOf(conversion: Conversion): GraphicLayer {
  const { clip, comp, gauge, measurer } = conversion
  const text = textSourceOf(clip)
  const layer = makeGraphicLayer('text', {
    comp,
    source: { text },
    name: clip.title || textOf(clip) || undefined,
  })
  const visible = Number(clip.props?.colorOpacity ?? 100) / 100
  const written = withValue(layer, 'text/content', contentOf(conversion))
  const there = placed(written, conversion, { scale: uniformScale(clip), opacityFactor: gauge * visible })
  // Measured on the unplaced layer at tick 0, so a text whose words change keeps one anchor
  // throughout. Written after placed, so that this anchor stands.
  return withValue(there, 'transform/anchor', textMiddle(layer, 0, measurer))
}

export function solidLayerOf(conversion: Conversion): GraphicLayer {
  const { clip, comp } = conversion
  const color = String(clip.props?.solidColor || '#ff0000')
  const layer = makeGraphicLayer('solid', {
    comp,
    source: { color },
    name: clip.title || clip.name || undefined,
  })
  // The factor 1 leaves the track's gauge out of a solid's opacity.
  return placed(layer, conversion, { scale: uniformScale(clip), opacityFactor: 1 })
}
