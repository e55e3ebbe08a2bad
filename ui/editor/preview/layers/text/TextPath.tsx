import { Lru } from '@/common/basics'
import { fontFamilyStack } from '@/common/fonts'
import {
  joinedLetters,
  type PathSample,
  pathBox,
  pathSampler,
  seenOrder,
  splitGraphemes,
} from '@/common/graphics'
import type { ClipProps } from '@/common/project'
import { applyTextTransform, defaultTextMeasure, drawnWeight, fitFontString } from '@/common/text'
import type { AnimatedTextUnit } from '@/ui/render/text'
import { PaintedText, type PaintedUnit } from './paint'

type TextPathProps = NonNullable<ClipProps['textPath']>

interface Line {
  length: number
  at(share: number): PathSample
  /** Its end is its beginning. */
  isRing: boolean
  /** Middle of the line's own box. */
  middle: { x: number; y: number }
  width: number
  height: number
}

const lines = new Lru<Line>(64)

const lineOf = (data: string): Line => lines.get(data, () => measured(data))

function measured(data: string): Line {
  const { x, y, width, height } = pathBox(data)
  const { at, length } = pathSampler(data)
  const [begin, end] = [at(0), at(1)]
  const isRing = length > 1 && Math.hypot(end.x - begin.x, end.y - begin.y) < 0.5
  return { at, length, isRing, middle: { x: x + width / 2, y: y + height / 2 }, width, height }
}

/** Room for the line with its letters on both sides. */
export function textPathSize({ pathData }: TextPathProps, props: ClipProps) {
  const { width, height } = lineOf(pathData!)
  const letters = 2 * (Number(props.fontSize) || FALLBACK_SIZE)
  return { width: Math.ceil(width + letters), height: Math.ceil(height + letters) }
}

const FALLBACK_SIZE = 40

/** Where each character stands on its path; those beyond its ends are left out, on a ring those of a second round. */
function glyphsOn(path: TextPathProps, text: string, fontAt: (index: number) => string, props: ClipProps) {
  const line = lineOf(path.pathData!)
  const { length, isRing } = line
  const { firstMargin = 0, lastMargin = 0, startOffset = 0, spacing = 1 } = path
  const usable = Math.max(0, length - firstMargin - lastMargin)
  const characters = splitGraphemes(applyTextTransform(text, props))
  const room = Number(props.letterSpacing) || 0
  const measure = defaultTextMeasure()
  const widths = joinedLetters(characters).map((character, i) => measure(character, fontAt(i)) + room)
  const begin = firstMargin + (startOffset / 100) * usable
  const isSpread = path.forceAlignment && characters.length > 1
  // On a whole ring the last one would stand on the first.
  const steps = isRing && usable === length ? characters.length : characters.length - 1
  let width = 0
  // Arabic and Hebrew run along it from its end.
  const order = seenOrder(characters) ?? [...characters.keys()]
  const glyphs = order.flatMap((index, place) => {
    const middle = (width + widths[index]! / 2) * spacing
    width += widths[index]!
    const farther = isSpread ? (place * usable) / steps : middle
    const isBeyond = isRing ? farther > length : begin + farther > length + 0.01
    if (begin + farther < 0 || isBeyond) return []
    const distance = isRing ? (begin + farther) % length : begin + farther
    const { x, y, ...way } = line.at((path.reversed ? length - distance : distance) / length)
    const angle = (way.angle * 180) / Math.PI + (path.reversed ? 180 : 0)
    return [{ text: characters[index]!, x, y, angle: path.perpendicularToPath === false ? 0 : angle, index }]
  })
  return glyphs.sort((a, b) => a.index - b.index)
}

/** Words and lines that move as one have one entry for each of their characters. */
const unitsByCharacter = (units: AnimatedTextUnit[] | null) =>
  units?.flatMap((unit) => splitGraphemes(unit.text).map(() => unit))

const px = (value: number) => `${Number(value.toFixed(3))}px`

/** Each glyph as a piece of its own that stands with its middle on the line. */
const placedGlyph = (
  { text, x, y, angle }: ReturnType<typeof glyphsOn>[number],
  unit: AnimatedTextUnit | undefined,
): PaintedUnit => ({
  ...unit,
  transforms: unit?.transforms ?? {},
  text,
  turn: angle,
  style: {
    ...unit?.style,
    position: 'absolute',
    left: 0,
    top: 0,
    margin: 0,
    // Words that are still to come are left out.
    display: unit?.style.display === 'none' ? 'none' : 'inline-block',
    whiteSpace: 'pre',
    transform: `translate(calc(${px(x)} - 50%), calc(${px(y)} - 50%)) rotate(${angle}deg) ${unit?.style.transform ?? ''}`,
  },
})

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
  const fontSize = Number(props.fontSize) || FALLBACK_SIZE
  const characters = path.perCharAnimator === false ? null : unitsByCharacter(units)
  const { middle } = lineOf(path.pathData!)
  const family = fontFamilyStack(props.fontFamily, text)
  /** Words can have letters of their own. */
  const fontAt = (index: number) => {
    const {
      fontStyle,
      fontWeight,
      fontSize: share,
    } = { ...props, fontWeight: drawnWeight(props), fontSize: 1, ...characters?.[index]?.style }
    const size = fontSize * Number.parseFloat(String(share))
    return fitFontString(fontStyle === 'italic', fontWeight, size, family)
  }
  const glyphs = glyphsOn(path, text, fontAt, props)
  return (
    // The path has a place in its own box only; the clip's place is the middle of that.
    <div
      role="img"
      aria-label={text}
      className="absolute top-1/2 left-1/2"
      style={{
        fontSize,
        // The characters come as they are shown, each for itself.
        textTransform: 'none',
        letterSpacing: 'normal',
        textIndent: 0,
        transform: `translate(${px(-middle.x)}, ${px(-middle.y)})`,
      }}
    >
      {showsPath && (
        <svg aria-hidden="true" className="absolute size-px overflow-visible">
          <path d={path.pathData!} fill="none" stroke="white" strokeOpacity={0.1} strokeDasharray="4 4" />
        </svg>
      )}
      <PaintedText
        props={props}
        text={text}
        units={glyphs.map((glyph) => placedGlyph(glyph, characters?.[glyph.index]))}
        fontSize={fontSize}
        lineBox={null}
        flow="apart"
      />
    </div>
  )
}
