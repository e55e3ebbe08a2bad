import type { CSSProperties } from 'react'
import { outlineRing } from './shadows'

/** Letters and the ring around them in colours that the filter tells apart. */
export const sheerOutlineStyle = (id: string, width: number, fontSize: number): CSSProperties => ({
  color: '#000',
  WebkitTextFillColor: '#000',
  textShadow: outlineRing(width, '#f00', fontSize).join(', '),
  filter: `url(#${id})`,
})

/** Farther than any text reaches from its box. */
const REACH = 10_000

/** Leaves of a text's outline only what lies around its letters, for those that one can see through. */
export const SheerOutlineDefs = ({ id, colour }: { id: string; colour: string }) => (
  <svg aria-hidden="true" className="absolute size-0">
    <filter
      id={id}
      filterUnits="userSpaceOnUse"
      x={-REACH}
      y={-REACH}
      width={2 * REACH}
      height={2 * REACH}
      colorInterpolationFilters="sRGB"
    >
      <feColorMatrix values="0 0 0 0 0  0 0 0 0 0  0 0 0 0 0  1 -1 -1 0 0" />
      <feComposite in2="SourceAlpha" operator="in" result="ring" />
      <feFlood floodColor={colour} />
      <feComposite in2="ring" operator="in" />
    </filter>
  </svg>
)
