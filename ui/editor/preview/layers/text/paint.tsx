import { type CSSProperties, type ReactNode, useId } from 'react'
import { joinedLetters } from '@/common/graphics'
import type { ClipProps } from '@/common/project'
import { resolveTextOutline, type TextOutline } from '@/common/text'
import type { AnimatedTextUnit } from '@/ui/render/text'
import { isTransparentFill, splitAlpha } from './colours'
import { groundsOf, roomForLetters } from './grounds'
import { areBoxes, directionOf, heldInWords, isLineBreak, lineThrough } from './pieces'
import { type LoneOutline, SheerOutlineDefs, sheerOutlineStyle } from './SheerOutline'
import { fallingAsBefore, outlineRing, shiningAround, textShadows, wideGlow } from './shadows'
import { type LineBox, textPaintOf } from './typography'
import { WideGlowDefs } from './WideGlow'

type LayerName = 'box' | 'glow' | 'back' | 'line' | 'fill'

/** A piece of a text, which may be turned by itself. */
export interface PaintedUnit extends AnimatedTextUnit {
  /** Degrees. */
  turn?: number
}

interface Paint {
  outline: TextOutline | null
  /** Of a second line close around the glyphs. */
  lineWidth: number
  fontSize: number
  isHollow: boolean
  /** What lies behind the text is seen through its letters. */
  isSheer: boolean
  shadows: string[]
}

const HIDDEN_GLYPHS: CSSProperties = { color: 'transparent', WebkitTextFillColor: 'transparent' }

const isBehind = ({ outline, isHollow }: Pick<Paint, 'outline' | 'isHollow'>) =>
  outline?.order === 'stroke fill' && !isHollow

const list = (...shadows: string[]) => (shadows.length ? shadows.join(', ') : 'none')

/** Behind the glyphs: an outline of a colour, or only room for the shadows. */
function backStyle(paint: Paint, width: number, color: string): CSSProperties {
  const [solid] = splitAlpha(color)
  return {
    color: solid,
    WebkitTextFillColor: solid,
    textShadow: list(...outlineRing(width, solid, paint.fontSize), ...paint.shadows),
  }
}

/** What lies behind all glyphs alike. */
function groundStyle(paint: Paint): CSSProperties {
  const { outline, lineWidth, shadows } = paint
  return isBehind(paint) && !paint.isSheer
    ? backStyle(paint, outline!.width + lineWidth, outline!.color)
    : { ...HIDDEN_GLYPHS, textShadow: list(...shadows) }
}

/** The style of one piece in one of the layers that lie on each other. */
function unitStyle(unit: PaintedUnit, layer: LayerName, whole: Paint): CSSProperties {
  const { WebkitTextStroke, color, background, ...rest } = unit.style
  const { strokeColor, strokeWidth = 1 } = unit.transforms
  if (layer === 'fill') return { ...rest, ...(color && { color, WebkitTextFillColor: color }) }
  if (layer !== 'back') return rest
  const { turn } = unit
  const paint = turn
    ? { ...whole, shadows: whole.shadows.map((shadow) => fallingAsBefore(shadow, turn)) }
    : whole
  const behind = {
    ...rest,
    ...(background && { background }),
    ...(turn && paint.shadows.length && groundStyle(paint)),
  }
  const width = unit.outlineWidth ?? (paint.outline?.width ?? 0) + paint.lineWidth
  if (strokeColor) return { ...behind, ...backStyle(paint, Math.max(strokeWidth, width), strokeColor) }
  return unit.outlineColor && width && !paint.isHollow
    ? { ...behind, ...backStyle(paint, width, unit.outlineColor) }
    : behind
}

interface PaintedTextProps {
  props: ClipProps
  text: string
  units: PaintedUnit[] | null
  fontSize: number
  lineBox: LineBox | null
  /** Its lines are as they come, break where its box ends, or each piece has a place of its own. */
  flow: 'lines' | 'wrapped' | 'apart'
}

/** What lies on each other to make the text, the lowest first. */
function layersOf(text: PaintedTextProps, id: string) {
  const { props, units, fontSize, lineBox } = text
  const outline = resolveTextOutline(props)
  const { fill, shadow } = textPaintOf(props)
  const isHollow =
    isTransparentFill(String(props.color ?? '')) ||
    (fill?.WebkitTextFillColor === 'transparent' && !fill.backgroundClip)
  const hasBack = isBehind({ outline, isHollow })
  const hasLine = outline?.order === 'stroke fill' && props.innerLineEnabled
  const lineWidth = hasLine ? Math.max(1, Number(props.innerLineWidth) || 1) : 0
  const { shadows: all, thrown } = textShadows(props, shadow, Boolean(outline))
  const shadows = hasBack ? shiningAround(all, outline!.width + lineWidth) : all
  const isSheer =
    !fill?.backgroundClip &&
    (Number(props.colorOpacity ?? 100) < 100 || splitAlpha(String(props.color))[1] < 1)
  const paint: Paint = { outline, lineWidth, fontSize, isHollow, isSheer, shadows }
  const hasUnitOutlines = units?.some(
    ({ transforms, outlineColor, style }) => transforms.strokeColor || outlineColor || style.background,
  )

  const layers: { name: LayerName; style: CSSProperties }[] = []
  if (lineBox) layers.push({ name: 'box', style: { ...HIDDEN_GLYPHS, opacity: lineBox.opacity } })
  const glow = wideGlow(props)
  if (glow) {
    const style = backStyle({ ...paint, shadows: [] }, hasBack ? outline!.width + lineWidth : 0, glow.colour)
    layers.push({ name: 'glow', style: { ...style, filter: `url(#${id}glow)` } })
  }
  if (hasBack || shadows.length || hasUnitOutlines) {
    const opacity = hasBack ? splitAlpha(outline!.color)[1] : undefined
    layers.push({ name: 'back', style: { ...groundStyle(paint), opacity } })
  }
  const line = { width: lineWidth, colour: String(props.innerLineColor || '#000000'), id: `${id}line` }
  const isAround = outline?.order === 'stroke fill' && (isHollow || isSheer)
  const sheer: LoneOutline[] = isAround
    ? [{ width: outline!.width + lineWidth, colour: outline!.color, id }, ...(lineWidth ? [line] : [])]
    : []
  for (const one of sheer) layers.push({ name: 'line', style: sheerOutlineStyle(one, fontSize) })
  if (lineWidth && !isAround) {
    // A stroke of its own would have spikes at sharp corners, which reach beyond the outline.
    const style = backStyle({ ...paint, shadows: [] }, lineWidth, line.colour)
    layers.push({ name: 'line', style: { ...style, opacity: splitAlpha(line.colour)[1] } })
  }
  const ground = !isHollow && fill?.backgroundClip ? fill : null
  const grounds = ground && units && groundsOf(units, ground, { ...text, wraps: text.flow !== 'lines' })
  layers.push({
    name: 'fill',
    style: {
      ...(isHollow || grounds ? HIDDEN_GLYPHS : fill),
      ...(ground && !grounds && roomForLetters(props, fontSize)),
    },
  })
  if (outline?.order === 'fill stroke') {
    const over = { width: outline.width, colour: outline.color, id, isOver: true }
    sheer.push(over)
    layers.push({ name: 'line', style: sheerOutlineStyle(over, fontSize) })
  }
  return { layers, glow, thrown, paint, grounds, sheer, isOnGround: ground !== null }
}

/** Seen as small pictures, not as a shape that a gradient could fill. */
const EMOJIS =
  /((?:\p{RI}\p{RI}|\p{Emoji}(?:\uFE0F\u20E3|\p{EMod})|\p{Emoji_Presentation}|\p{Emoji}\uFE0F)(?:\u200D\p{Emoji}(?:\uFE0F|\p{EMod})?)*)/u

/** Text in the colours of a ground behind it, but for its emojis. */
export const onGround = (text: string): ReactNode =>
  EMOJIS.test(text)
    ? text.split(EMOJIS).map((part, i) =>
        i % 2 ? (
          <span key={i} style={{ color: '#fff', WebkitTextFillColor: 'currentColor' }}>
            {part}
          </span>
        ) : (
          part
        ),
      )
    : text

/** Each line in a box that is as high as its largest word; there is nothing behind an empty one. */
function inBoxes(
  pieces: readonly { text: string; drawn: ReactNode; size?: unknown }[],
  box: CSSProperties,
): ReactNode {
  const lines: { text: string; drawn: ReactNode[]; more: number }[] = []
  pieces.forEach(({ text, drawn, size }, i) => {
    const isBreak = isLineBreak(text)
    if (isBreak || !i || isLineBreak(pieces[i - 1]!.text)) lines.push({ text: '', drawn: [], more: 0 })
    const line = lines.at(-1)!
    line.text += text
    line.drawn.push(drawn)
    line.more = Math.max(line.more, Number.parseFloat(String(size ?? 1)) - 1)
  })
  return lines.map(({ text, drawn, more }, i) => {
    const room = more > 0 && {
      borderStyle: 'solid',
      borderColor: 'transparent',
      borderWidth: `${0.75 * more}em 0 ${0.2 * more}em`,
    }
    return (
      <span key={i} style={/\S/.test(text) ? { ...box, ...room } : undefined}>
        {drawn}
      </span>
    )
  })
}

/** Blanks that people have set themselves, which a page would take away with the others. */
const SET_BLANKS = /^ | {2}|\t/m
/** Where a line breaks by itself, the blank there would go on as its box or underline. */
const endsWithWords = ({ flow, text }: PaintedTextProps) => flow === 'wrapped' && !SET_BLANKS.test(text)

const ROOM = 600
/** What stands between a room and its pieces, without ending it. */
const GOES_ON: CSSProperties = { display: 'inline-block', transformStyle: 'preserve-3d' }

/** Its pieces are seen from one place, in front of the text's middle, instead of each from straight ahead. */
const inRoom = (style: CSSProperties): CSSProperties => ({
  ...style,
  display: 'inline-block',
  whiteSpace: 'pre',
  transformStyle: 'preserve-3d',
  transform: style.transform?.replace(/perspective\([^)]*\)\s*/, ''),
})

/** The text as glyphs, with its outline, lines, fill and shadows in layers on each other. */
export function PaintedText(text: PaintedTextProps) {
  const id = useId()
  const { layers, glow, thrown, paint, grounds, sheer, isOnGround } = layersOf(text, id)
  const { units, lineBox } = text
  const isInRoom = Boolean(text.props.perCharacter3D && units)
  const isTrimmed = !isInRoom && endsWithWords(text)
  const writtenIn = (layer: LayerName) => (words: string) =>
    layer === 'fill' && isOnGround ? onGround(words) : words
  const pieces = (layer: LayerName): ReactNode => {
    const written = writtenIn(layer)
    if (!units) return written(text.text)
    const line = areBoxes(units) ? String(text.props.textDecoration ?? '') : ''
    const letters = units.map((unit) => unit.text)
    const shaped = areBoxes(units) ? joinedLetters(letters) : letters
    const drawn = units.map((unit, i) => {
      const style = {
        ...(layer === 'fill' && grounds?.[i]),
        ...lineThrough(units, i, line),
        ...unitStyle(unit, layer, paint),
      }
      // In a box of its own a blank would have no width.
      if (isTrimmed && style.display === 'inline-block' && !/\S/.test(unit.text)) style.display = 'inline'
      return (
        <span
          key={i}
          className="indent-0"
          style={isInRoom && !unit.text.includes('\n') ? inRoom(style) : style}
        >
          {written(shaped[i]!)}
        </span>
      )
    })
    return text.flow === 'wrapped'
      ? heldInWords(units, drawn, isInRoom ? (lineBox ? { perspective: ROOM } : GOES_ON) : {})
      : drawn
  }
  /** Every layer gets the boxes' room, so that their glyphs stay on each other. */
  const boxed = (name: LayerName, { room, color }: LineBox) => {
    const isOneLine = isInRoom && text.flow !== 'wrapped'
    const box: CSSProperties = {
      ...room,
      ...(name === 'box' ? { background: color } : isOneLine && { ...GOES_ON, paddingBlock: 0 }),
    }
    const drawn = pieces(name)
    // Where lines break by themselves, words hold their letters.
    if (units && text.flow === 'wrapped') return <span style={box}>{drawn}</span>
    const parts = units
      ? units.map(({ text, style }, i) => ({
          // Around words that are still to come a box would be a dot.
          text: style.display === 'none' ? '' : text,
          drawn: (drawn as ReactNode[])[i],
          size: style.fontSize,
        }))
      : text.text.split(/(\n)/).map((line) => ({ text: line, drawn: writtenIn(name)(line) }))
    return inBoxes(parts, box)
  }
  const drawn = layers.map(({ name, style }, index) => (
    <span
      key={index}
      aria-hidden={name !== 'fill' || undefined}
      className="relative [grid-area:1/1]"
      style={{
        ...style,
        perspective: isInRoom ? ROOM : undefined,
        // Of a title in two languages, each line is read in its own direction.
        unicodeBidi: units ? undefined : 'plaintext',
      }}
    >
      {lineBox ? boxed(name, lineBox) : pieces(name)}
    </span>
  ))
  return (
    <span
      className="grid"
      style={{
        whiteSpace: isTrimmed ? 'pre-line' : undefined,
        // The space behind the last letter belongs to nobody; boxes around lines leave it out by themselves.
        direction: units ? directionOf(text.text) : undefined,
        marginRight: (!lineBox && -Number(text.props.letterSpacing)) || undefined,
      }}
    >
      {glow && <WideGlowDefs id={`${id}glow`} {...glow} />}
      {sheer.map((one) => (
        <SheerOutlineDefs key={one.id} {...one} />
      ))}
      {thrown ? (
        <>
          {/* Letters throw their shadow on the boxes behind them. */}
          {lineBox && drawn[0]}
          <span className="relative grid [grid-area:1/1]" style={{ filter: thrown }}>
            {drawn.slice(lineBox ? 1 : 0)}
          </span>
        </>
      ) : (
        drawn
      )}
    </span>
  )
}
