/*
 * Gives filter steps a region from -10,000 to 10,000 in both directions, so that nothing is cut
 * off at the text's box.
 */
import type { ReactNode } from 'react'

/** Farther than any text reaches from its box. */
const REACH = 10_000

/**
 * Filters calculate in linear RGB by default, which would alter the colours.
 */
export const FarFilter = ({ id, children }: { id: string; children: ReactNode }) => (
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
      {children}
    </filter>
  </svg>
)
