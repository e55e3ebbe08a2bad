/*
 * Draws a text along an SVG path, each character in a text element of its own. `glyphsOn` measures
 * the line on a detached path element and gives each character that fits a place and an angle;
 * `TextOnPath` then finds the animation unit of a character by its index and lays its style over
 * the defaults. The measured elements are shared by all texts through the map `paths`.
 */
import type { CSSProperties } from 'react'
import type { ClipProps } from '@/common/project'
import { resolveTextOutline } from '@/common/text'
import type { AnimatedTextUnit } from '@/ui/render/text'
import { fontFamilyStack } from '@/ui/shell/fonts'

export interface TextPathProps {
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

const paths = new Map<string, SVGPathElement>()
const MOST_PATHS = 64

function pathElement(data: string): SVGPathElement {
  let path = paths.get(data)
  if (path) return path
  path = document.createElementNS('http://www.w3.org/2000/svg', 'path')
  path.setAttribute('d', data)
  // A Map keeps the order of insertion, so this drops the path that was added first, even if it
  // was used just now.
  if (paths.size >= MOST_PATHS) paths.delete(paths.keys().next().value!)
  paths.set(data, path)
  return path
}

interface Glyph {
  text: string
  x: number
  y: number
  /** Degrees. */
  angle: number
  /**
   * Counted in the whole text, so that the units still match when characters before it were left
   * out.
   */
  index: number
}

const FALLBACK_SIZE = 40

/** Where each character stands on its path; those beyond its ends are left out. */
function glyphsOn(path: TextPathProps, text: string, fontSize: number): Glyph[] {
  const line = pathElement(path.pathData!)
  const length = line.getTotalLength()
  const { firstMargin = 0, lastMargin = 0, startOffset = 0, spacing = 1 } = path
  const usable = Math.max(0, length - firstMargin - lastMargin)
  const characters = [...text]
  // Forced, five characters on a usable 400 stand 100 apart. A single one would divide by zero and
  // takes the fixed step, 24 for size 40 and spacing 1.
  const step =
    path.forceAlignment && characters.length > 1 ? usable / (characters.length - 1) : 0.6 * fontSize * spacing
  const at = (distance: number) => line.getPointAtLength(path.reversed ? length - distance : distance)
  return characters.flatMap((character, index) => {
    const distance = firstMargin + (startOffset / 100) * usable + index * step
    if (distance < 0 || distance > length + 0.01) return []
    const { x, y } = at(distance)
    // Two points half a unit to each side give the direction; at an end of the path one of them is
    // that end. Both go through `at`, so on a reversed path the letters turn round as well.
    const [before, after] = [at(Math.max(0, distance - 0.5)), at(Math.min(length, distance + 0.5))]
    const angle = (Math.atan2(after.y - before.y, after.x - before.x) * 180) / Math.PI
    return [{ text: character, x, y, angle: path.perpendicularToPath === false ? 0 : angle, index }]
  })
}

function glyphStyle(unit: AnimatedTextUnit | undefined): CSSProperties {
  // SVG glyphs take their colour from `fill`, and without a box of their own they would turn about
  // the origin, not their middle.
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
  showsPath,
}: {
  props: ClipProps
  path: TextPathProps
  text: string
  /** One for each character. */
  units: AnimatedTextUnit[] | null
  showsPath: boolean
}) {
  const fontSize = Number(props.fontSize) || FALLBACK_SIZE
  const outline = resolveTextOutline(props)
  const isOver = outline?.order === 'fill stroke'
  // Half of a stroke lies inside the glyph. Painted first, that half is covered by the fill, so an
  // outline of 4 needs a stroke of 8 to show 4.
  const strokeOf = (width: number, color: string) => ({
    stroke: color,
    strokeWidth: isOver ? width : 2 * width,
    strokeLinejoin: 'round' as const,
    paintOrder: isOver ? 'fill' : 'stroke',
  })
  return (
    <svg aria-label={text} role="img" className="absolute inset-0 h-full w-full overflow-visible">
      {showsPath && (
        <path d={path.pathData} fill="none" stroke="white" strokeOpacity={0.1} strokeDasharray="4 4" />
      )}
      {glyphsOn(path, text, fontSize).map(({ text: character, x, y, angle, index }) => {
        const unit = path.perCharAnimator === false ? undefined : units?.[index]
        const { strokeColor, strokeWidth = 1 } = unit?.transforms ?? {}
        return (
          <g key={index} transform={`translate(${x} ${y}) rotate(${angle})`}>
            <text
              textAnchor="middle"
              dominantBaseline="central"
              fill={props.color || '#ffffff'}
              fontSize={fontSize}
              fontFamily={fontFamilyStack(props.fontFamily, text)}
              fontWeight={props.fontWeight || 400}
              {...(strokeColor
                ? strokeOf(strokeWidth, strokeColor)
                : outline && strokeOf(outline.width, outline.color))}
              style={glyphStyle(unit)}
            >
              {character}
            </text>
          </g>
        )
      })}
    </svg>
  )
}
