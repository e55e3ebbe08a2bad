/*
 * Shows what lies behind it as a red copy and a green-blue copy, each shifted by its own amount.
 * An SVG filter makes the copies and screens them together, and a Sheet applies it by id as a
 * backdrop filter, so two splits on one page need different ids.
 */
import { Moved } from '../filters'
import { Sheet } from './Sheet'

/**
 * Four rows of five numbers make red, green, blue and opacity in turn. Together the two matrices
 * keep each colour once, so unshifted copies screen back to the same picture.
 */
const RED = '1 0 0 0 0  0 0 0 0 0  0 0 0 0 0  0 0 0 1 0'
const CYAN = '0 0 0 0 0  0 1 0 0 0  0 0 1 0 0  0 0 0 1 0'

interface ChannelSplitProps {
  id: string
  /** Pixels across and down. */
  red: readonly [number, number]
  cyan: readonly [number, number]
  /** 0 leaves the picture. */
  strength: number
}

/** Takes the picture's colours apart. */
export function ChannelSplit({ id, red, cyan, strength }: ChannelSplitProps) {
  // Two unshifted copies would only give the picture again, so the filter is spared.
  if (strength <= 0 || (!red[0] && !cyan[0] && !red[1] && !cyan[1])) return null
  return (
    <>
      <svg aria-hidden="true" width="0" height="0" className="absolute">
        <filter id={id} x="0" y="0" width="1" height="1" colorInterpolationFilters="sRGB">
          <feColorMatrix in="SourceGraphic" type="matrix" values={RED} result="r" />
          <feColorMatrix in="SourceGraphic" type="matrix" values={CYAN} result="c" />
          <Moved from="r" by={red} />
          <Moved from="c" by={cyan} />
          <feBlend mode="screen" in="r-moved" in2="c-moved" />
        </filter>
      </svg>
      <Sheet style={{ backdropFilter: `url(#${id})`, opacity: Math.min(1, strength) }} />
    </>
  )
}
