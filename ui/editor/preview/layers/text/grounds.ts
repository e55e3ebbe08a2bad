import type { CSSProperties } from 'react'
import type { ClipProps } from '@/common/project'
import { lettersOf } from '@/common/text'
import type { AnimatedTextUnit } from '@/ui/render/text'

const px = (value: number) => `${Number(value.toFixed(2))}px`

const lineHeightOf = ({ lineHeight }: ClipProps, fontSize: number) => fontSize * (Number(lineHeight) || 1.2)

/** Slanted and written letters reach beyond their own width, and all beyond lines that lie close together. */
function overhangOf(props: ClipProps, fontSize: number) {
  return { side: 0.2 * fontSize, above: Math.max(0, 1.2 * fontSize - lineHeightOf(props, fontSize)) / 2 }
}

/** Room for them around a ground that they are cut out of. */
export function roomForLetters(props: ClipProps, fontSize: number): CSSProperties {
  const { side, above } = overhangOf(props, fontSize)
  return { padding: `${px(above)} ${px(side)}`, margin: `${px(-above)} ${px(-side)}` }
}

const SHARES: Record<string, number> = { left: 0, start: 0, right: 1, end: 1 }

const movesAlone = ({ style }: AnimatedTextUnit) =>
  style.display === 'inline-block' || style.opacity !== undefined

/**
 * The part of a gradient that each piece of a text gets, or null where the whole text can have it: glyphs cut out of a
 * ground that lies behind all of them stay whole and in their places while their pieces fade and move.
 */
export function groundsOf(
  units: readonly AnimatedTextUnit[],
  fill: CSSProperties,
  { props, fontSize, wraps }: { props: ClipProps; fontSize: number; wraps: boolean },
): CSSProperties[] | null {
  if (!units.some(movesAlone)) return null
  const text = units.map((unit) => unit.text).join('')
  const { widthOf } = lettersOf(props, text, fontSize)
  const widths = [0]
  const places = units.map((unit) => {
    const [first, ...more] = unit.text.split('\n')
    const place = { line: widths.length - 1, x: widths.at(-1)! }
    widths[place.line]! += widthOf(first!)
    for (const piece of more) widths.push(widthOf(piece))
    return place
  })
  const width = Math.max(...widths)
  const lineHeight = lineHeightOf(props, fontSize)
  const { side, above } = overhangOf(props, fontSize)
  const share = SHARES[String(props.textAlign)] ?? 0.5
  return units.map((unit, index) => {
    const { line, x } = places[index]!
    const left = share * (width - widths[line]!) + x
    return {
      ...fill,
      ...(!unit.style.padding && roomForLetters(props, fontSize)),
      backgroundOrigin: 'content-box',
      // Where lines break by themselves nobody knows them here: each piece has all of it.
      ...(!wraps && {
        backgroundSize: `${px(width + 2 * side)} ${px(widths.length * lineHeight + 2 * above)}`,
        backgroundPosition: `${px(-left - side)} ${px(-line * lineHeight - above)}`,
      }),
    }
  })
}
