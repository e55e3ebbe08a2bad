import type { CSSProperties } from 'react'
import type { CutPainting, PictureMove } from './types'

/** Turns a whole picture towards a colour, where something else lies behind it. */
const DIP_FILTERS = {
  black: (amount: number) => `brightness(${1 - amount})`,
  white: (amount: number) => `contrast(${1 - amount}) brightness(${1 + amount})`,
}

/** The style of a clip's frame-sized layer; both of them lie in a box of their own. */
export function moveStyle(
  { isLayered }: CutPainting,
  role: 'from' | 'to',
  move: PictureMove | null,
): CSSProperties {
  if (!move) return { visibility: 'hidden' }
  const isInFront = isLayered ? role === 'from' : role === 'to'
  return {
    ...move,
    zIndex: isInFront ? 1 : 0,
    // Shares of both are added up; what is cut out covers what reaches under it.
    ...(!isLayered && isInFront && !move.clipPath && { mixBlendMode: 'plus-lighter' }),
  }
}

/** The style of the box around both clips. */
export const boxStyle = ({ dip }: CutPainting, isLowest: boolean): CSSProperties => ({
  isolation: 'isolate',
  ...(dip && !isLowest && { filter: DIP_FILTERS[dip.color](dip.amount) }),
})

/** What lies over both clips. Where nothing is behind them, a dip also takes the background. */
export const coversOf = ({ covers = [], dip }: CutPainting, isLowest: boolean) =>
  dip && isLowest ? [...covers, { background: dip.color, opacity: dip.amount }] : covers
