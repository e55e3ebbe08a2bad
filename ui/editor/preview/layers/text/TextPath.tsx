import type { CSSProperties } from 'react'
import type { ClipProps } from '@/common/project'
import { resolveTextOutline } from '@/common/text'
import { type PathSample, pathBox, pathSampler } from '@/ui/render/shapes'
import { type AnimatedTextUnit, defaultTextMeasure, fitFontString } from '@/ui/render/text'
import { fontFamilyStack } from '@/ui/shell/fonts'
import { textShadows } from './shadows'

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
}

const lines = new Map<string, Line>()
const MOST_LINES = 64

function lineOf(data: string): Line {
  const known = lines.get(data)
  if (known) return known
  const { x, y, width, height } = pathBox(data)
  const { at, length } = pathSampler(data)
  const line = { at, length, middle: { x: x + width / 2, y: y + height / 2 } }
  if (lines.size >= MOST_LINES) lines.delete(lines.keys().next().value!)
  lines.set(data, line)
  return line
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
function glyphsOn(path: TextPathProps, text: string, font: string): Glyph[] {
  const line = lineOf(path.pathData!)
  const { length } = line
  const { firstMargin = 0, lastMargin = 0, startOffset = 0, spacing = 1 } = path
  const usable = Math.max(0, length - firstMargin - lastMargin)
  const characters = [...text]
  const measure = defaultTextMeasure()
  const widths = characters.map((character) => measure(character, font))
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
  units?.flatMap((unit) => [...unit.text].map(() => unit))

function glyphStyle(unit: AnimatedTextUnit | undefined): CSSProperties {
  const { display, WebkitTextStroke, color, transform, ...rest } = unit?.style ?? {}
  return {
    ...rest,
    ...(color && { fill: color }),
    ...(transform && { transform, transformBox: 'fill-box', transformOrigin: 'center' }),
  }
}

/** A text along a line, one character after the other. */
export function TextOnPath({
  props,
  path,
  text,
  units,
  canvas,
  showsPath,
}: {
  props: ClipProps
  path: TextPathProps
  text: string
  units: AnimatedTextUnit[] | null
  canvas: { width: number; height: number }
  showsPath: boolean
}) {
  const fontSize = Number(props.fontSize) || FALLBACK_SIZE
  const outline = resolveTextOutline(props)
  const isOver = outline?.order === 'fill stroke'
  const strokeOf = (width: number, color: string) => ({
    stroke: color,
    strokeWidth: isOver ? width : 2 * width,
    strokeLinejoin: 'round' as const,
    paintOrder: isOver ? 'fill' : 'stroke',
  })
  const family = fontFamilyStack(props.fontFamily, text)
  const weight = props.fontWeight || 'bold'
  const isSlanted = props.fontStyle === 'italic'
  const characters = unitsByCharacter(units)
  const { middle } = lineOf(path.pathData!)
  const { shadows, thrown } = textShadows({ ...props, extrusionDepth: 0 }, null, true)
  const filter = [thrown, ...shadows.map((shadow) => `drop-shadow(${shadow})`)].filter(Boolean).join(' ')
  return (
    <svg
      aria-label={text}
      role="img"
      // The path has a place in its own box only; the clip's place is the middle of that.
      viewBox={`${middle.x - canvas.width / 2} ${middle.y - canvas.height / 2} ${canvas.width} ${canvas.height}`}
      className="absolute inset-0 h-full w-full overflow-visible"
      style={{ filter: filter || undefined }}
    >
      {showsPath && (
        <path d={path.pathData} fill="none" stroke="white" strokeOpacity={0.1} strokeDasharray="4 4" />
      )}
      {glyphsOn(path, text, fitFontString(isSlanted, weight, fontSize, family)).map(
        ({ text: character, x, y, angle, index }) => {
          const unit = path.perCharAnimator === false ? undefined : characters?.[index]
          const { strokeColor, strokeWidth = 1 } = unit?.transforms ?? {}
          return (
            <g key={index} transform={`translate(${x} ${y}) rotate(${angle})`}>
              <text
                textAnchor="middle"
                dominantBaseline="central"
                fill={props.color || '#ffffff'}
                fontSize={fontSize}
                fontFamily={family}
                fontWeight={weight}
                fontStyle={isSlanted ? 'italic' : undefined}
                {...(strokeColor
                  ? strokeOf(strokeWidth, strokeColor)
                  : outline && strokeOf(outline.width, outline.color))}
                style={glyphStyle(unit)}
              >
                {character}
              </text>
            </g>
          )
        },
      )}
    </svg>
  )
}
