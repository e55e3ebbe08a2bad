import type { CSSProperties } from 'react'
import type { CutPainting, PictureMove } from './types'

/** Turns a whole picture towards a colour, where something else lies behind it. */
const DIP_FILTERS = {
  black: (amount: number) => `brightness(${1 - amount})`,
  white: (amount: number) => `contrast(${1 - amount}) brightness(${1 + amount})`,
}

/** Shares of both pictures are added up; what is cut out covers what reaches under it. */
const addsUp = ({ isLayered, from }: CutPainting) => !isLayered && !from?.clipPath

/** The style of a clip's frame-sized layer; both of them lie in a box of their own. */
export function moveStyle(
  painting: CutPainting,
  role: 'from' | 'to',
  move: PictureMove | null,
): CSSProperties {
  if (!move) return { visibility: 'hidden' }
  const isInFront = painting.isLayered ? role === 'from' : role === 'to'
  return {
    ...move,
    zIndex: isInFront ? 1 : 0,
    ...(isInFront && addsUp(painting) && { mixBlendMode: 'plus-lighter' }),
  }
}

/**
 * The style of the box around both clips. Of a film in another size than its project's, the last row and column would be
 * darker where they add up: a filter, though it changes nothing, has the page draw the box in whole pixels.
 */
export const boxStyle = (painting: CutPainting, isLowest: boolean, isResized = false): CSSProperties => {
  const { dip, from, to, filter } = painting
  return {
    isolation: 'isolate',
    ...(isResized && from && to && addsUp(painting) && { filter: 'opacity(1)' }),
    ...(filter && !to?.filter && { filter: `url(#${filter.id})` }),
    ...(dip && !isLowest && { filter: DIP_FILTERS[dip.color](dip.amount) }),
  }
}

/** What lies over both clips. Where nothing is behind them, a dip also takes the background. */
export const coversOf = ({ covers = [], dip }: CutPainting, isLowest: boolean) =>
  dip && isLowest ? [...covers, { background: dip.color, opacity: dip.amount }] : covers
