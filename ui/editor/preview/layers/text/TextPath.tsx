import { type CSSProperties, useId } from 'react'
import { splitGraphemes } from '@/common/graphics'
import type { ClipProps } from '@/common/project'
import { resolveTextOutline, type TextOutline } from '@/common/text'
import { type PathSample, pathBox, pathSampler } from '@/ui/render/shapes'
import {
  type AnimatedTextUnit,
  applyTextTransform,
  defaultTextMeasure,
  fitFontString,
} from '@/ui/render/text'
import { fontFamilyStack } from '@/ui/shell/fonts'
import { withOpacity } from './colours'
import { extrusionSteps, textShadows } from './shadows'
import { textGradientOf } from './typography'

interface TextPathProps {
  pathData?: string
  reversed?: boolean
  spacing?: number
  /** Percent. */
  startOffset?: number
  firstMargin?: number
  lastMargin?: number
  forceAlignment?: boolean
  perpendicularToPath?: boolean
  perCharAnimator?: boolean
}

export const textPathOf = (props: ClipProps) => {
  const path = props.textPath as TextPathProps | undefined
  return path?.pathData ? path : null
}

interface Line {
  length: number
  at(share: number): PathSample
  /** Middle of the line's own box. */
  middle: { x: number; y: number }
  width: number
  height: number
}

const lines = new Map<string, Line>()
const MOST_LINES = 64

function lineOf(data: string): Line {
  const known = lines.get(data)
  if (known) return known
  const { x, y, width, height } = pathBox(data)
  const { at, length } = pathSampler(data)
  const line = { at, length, middle: { x: x + width / 2, y: y + height / 2 }, width, height }
  if (lines.size >= MOST_LINES) lines.delete(lines.keys().next().value!)
  lines.set(data, line)
  return line
}

/** Room for the line with its letters on both sides. */
export function textPathSize({ pathData }: TextPathProps, props: ClipProps) {
  const { width, height } = lineOf(pathData!)
  const letters = 2 * (Number(props.fontSize) || FALLBACK_SIZE)
  return { width: Math.ceil(width + letters), height: Math.ceil(height + letters) }
}

interface Glyph {
  text: string
  x: number
  y: number
  /** Degrees. */
  angle: number
  index: number
}

const FALLBACK_SIZE = 40

/** Where each character stands on its path; those beyond its ends are left out. */
function glyphsOn(path: TextPathProps, text: string, font: string, props: ClipProps): Glyph[] {
  const line = lineOf(path.pathData!)
  const { length } = line
  const { firstMargin = 0, lastMargin = 0, startOffset = 0, spacing = 1 } = path
  const usable = Math.max(0, length - firstMargin - lastMargin)
  const characters = splitGraphemes(applyTextTransform(text, String(props.textTransform ?? '')))
  const room = Number(props.letterSpacing) || 0
  const measure = defaultTextMeasure()
  const widths = characters.map((character) => measure(character, font) + room)
  const begin = firstMargin + (startOffset / 100) * usable
  let width = 0
  return characters.flatMap((character, index) => {
    const middle = (width + widths[index]! / 2) * spacing
    width += widths[index]!
    const isSpread = path.forceAlignment && characters.length > 1
    const distance = begin + (isSpread ? (index * usable) / (characters.length - 1) : middle)
    if (distance < 0 || distance > length + 0.01) return []
    const { x, y, ...way } = line.at((path.reversed ? length - distance : distance) / length)
    const angle = (way.angle * 180) / Math.PI + (path.reversed ? 180 : 0)
    return [{ text: character, x, y, angle: path.perpendicularToPath === false ? 0 : angle, index }]
  })
}

/** Words and lines that move as one have one entry for each of their characters. */
const unitsByCharacter = (units: AnimatedTextUnit[] | null) =>
  units?.flatMap((unit) => splitGraphemes(unit.text).map(() => unit))

function glyphStyle(unit: AnimatedTextUnit | undefined): CSSProperties {
  const { display, WebkitTextStroke, color, transform, ...rest } = unit?.style ?? {}
  return {
    ...rest,
    ...(color && { fill: color }),
    ...(transform && { transform, transformBox: 'fill-box', transformOrigin: 'center' }),
  }
}

/** What lies behind the glyphs: copies of them all, the lowest first. */
function copiesBehind(props: ClipProps, outline: TextOutline | null) {
  const copies: { dx?: number; dy?: number; fill: string; width?: number; blur?: number }[] = []
  for (const { x, y, blur, colour } of extrusionSteps(props).toReversed())
    copies.push({ dx: x, dy: y, fill: colour, blur: blur / 2 })
  if (outline?.order !== 'stroke fill') return copies
  const inner = props.innerLineEnabled ? Math.max(1, Number(props.innerLineWidth) || 1) : 0
  copies.push({ fill: outline.color, width: 2 * (outline.width + inner) })
  if (inner) copies.push({ fill: String(props.innerLineColor || '#000000'), width: 2 * inner })
  return copies
}

/** A text along a line, one character after the other. */
export function TextOnPath({
  props,
  path,
  text,
  units,
  showsPath,
}: {
  props: ClipProps
  path: TextPathProps
  text: string
  units: AnimatedTextUnit[] | null
  showsPath: boolean
}) {
  const id = useId()
  const fontSize = Number(props.fontSize) || FALLBACK_SIZE
  const outline = resolveTextOutline(props)
  const family = fontFamilyStack(props.fontFamily, text)
  const weight = props.fontWeight || 'bold'
  const isSlanted = props.fontStyle === 'italic'
  const characters = unitsByCharacter(units)
  const { middle } = lineOf(path.pathData!)
  const size = textPathSize(path, props)
  const { shadows, thrown } = textShadows({ ...props, extrusionDepth: 0 }, null, true)
  const filter = [thrown, ...shadows.map((shadow) => `drop-shadow(${shadow})`)].filter(Boolean).join(' ')
  const gradient = textGradientOf(props)
  const fill = gradient ? `url(#${id}-fill)` : withOpacity(props.color || '#ffffff', props.colorOpacity)
  const glyphs = glyphsOn(path, text, fitFontString(isSlanted, weight, fontSize, family), props)
  const behind = copiesBehind(props, outline)

  /** All glyphs; copies behind them take colour and line from the group around them. */
  const draw = (isCopy: boolean) =>
    glyphs.map(({ text: character, x, y, angle, index }) => {
      const unit = path.perCharAnimator === false ? undefined : characters?.[index]
      const { strokeColor, strokeWidth = 1 } = unit?.transforms ?? {}
      const { fill: ownFill, ...style } = glyphStyle(unit)
      return (
        <g key={index} transform={`translate(${x} ${y}) rotate(${angle})`}>
          <text
            textAnchor="middle"
            dominantBaseline="central"
            {...(!isCopy && strokeColor && { stroke: strokeColor, strokeWidth: 2 * strokeWidth })}
            style={isCopy ? style : { ...style, fill: ownFill }}
          >
            {character}
          </text>
        </g>
      )
    })
  return (
    <svg
      aria-label={text}
      role="img"
      // The path has a place in its own box only; the clip's place is the middle of that.
      viewBox={`${middle.x - size.width / 2} ${middle.y - size.height / 2} ${size.width} ${size.height}`}
      className="absolute inset-0 h-full w-full overflow-visible"
      style={{
        filter: filter || undefined,
        // The characters come as they are shown, each for itself.
        textTransform: 'none',
        letterSpacing: 'normal',
      }}
      {...{ fontSize, fontFamily: family, fontWeight: weight, strokeLinejoin: 'round', paintOrder: 'stroke' }}
      fontStyle={isSlanted ? 'italic' : undefined}
    >
      {showsPath && (
        <path d={path.pathData} fill="none" stroke="white" strokeOpacity={0.1} strokeDasharray="4 4" />
      )}
      {gradient && (
        <linearGradient id={`${id}-fill`} x1={0} y1={0} x2={0} y2={1}>
          <stop offset="15%" stopColor={gradient.top} />
          <stop offset="85%" stopColor={gradient.bottom} />
        </linearGradient>
      )}
      {behind.length > 0 && (
        <defs>
          <g id={`${id}-copy`}>{draw(true)}</g>
        </defs>
      )}
      {behind.map(({ dx, dy, fill: colour, width, blur }, index) => (
        <use
          key={index}
          href={`#${id}-copy`}
          x={dx}
          y={dy}
          fill={colour}
          stroke={width ? colour : undefined}
          strokeWidth={width}
          style={{ filter: blur ? `blur(${blur}px)` : undefined }}
        />
      ))}
      <g
        fill={fill}
        {...(outline?.order === 'fill stroke' && {
          stroke: outline.color,
          strokeWidth: outline.width,
          paintOrder: 'fill',
        })}
      >
        {draw(false)}
      </g>
    </svg>
  )
}
