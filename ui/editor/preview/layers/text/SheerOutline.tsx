import type { CSSProperties } from 'react'
import { FarFilter } from './FarFilter'
import { outlineRing } from './shadows'

/** An outline that a filter leaves of a text: around its letters, or half of it over their edge. */
export interface LoneOutline {
  id: string
  width: number
  colour: string
  isOver?: boolean
}

/** Letters and the ring around them in colours that the filter tells apart. */
export const sheerOutlineStyle = ({ id, width, isOver }: LoneOutline, fontSize: number): CSSProperties => ({
  color: '#000',
  WebkitTextFillColor: '#000',
  textShadow: outlineRing(isOver ? width / 2 : width, '#f00', fontSize).join(', '),
  filter: `url(#${id})`,
})

/** Rectangles that make nearly a circle together, as parts of its radius. */
const ROUND = [
  [1, 0.4],
  [0.7, 0.7],
  [0.4, 1],
] as const

/**
 * Leaves of a text its outline alone. A stroke would also draw the pieces that many fonts make a letter of, and what
 * one can see through would show what lies behind the letters.
 */
export const SheerOutlineDefs = ({ id, colour, width, isOver }: LoneOutline) => (
  <FarFilter id={id}>
    {/* Emojis have red in them, too. */}
    <feColorMatrix values="0 0 0 0 0  0 0 0 0 0  0 0 0 0 0  1 -2 -2 0 0" />
    <feComposite in2="SourceAlpha" operator="in" result="ring" />
    {isOver && (
      <>
        {/* Where two letters touch, both are a little see-through, and still one. */}
        <feComposite in="SourceAlpha" in2="ring" operator="arithmetic" k2={1.4} k3={-1.4} result="letters" />
        {ROUND.map(([x, y], i) => (
          <feMorphology
            key={x}
            in="letters"
            operator="erode"
            radius={`${(x * width) / 2} ${(y * width) / 2}`}
            result={`inner${i}`}
          />
        ))}
        <feComposite in="inner0" in2="inner1" operator="in" />
        <feComposite in2="inner2" operator="in" result="inner" />
        <feComposite in="SourceAlpha" in2="inner" operator="out" result="ring" />
      </>
    )}
    <feFlood floodColor={colour} />
    <feComposite in2="ring" operator="in" />
  </FarFilter>
)
