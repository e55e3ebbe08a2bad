import type { CSSProperties, ReactNode } from 'react'

/** Above every clip. Each sheet stands alone there, so that it mixes with the picture and not with its family. */
const ABOVE_CLIPS = 5000

interface SheetProps {
  /** How far it reaches beyond the picture's edges, or stays inside. */
  inset?: string
  style?: CSSProperties
  children?: ReactNode
}

/** One layer over the film. */
export const Sheet = ({ inset = '0', style, children }: SheetProps) => (
  <div
    data-sheet=""
    className="pointer-events-none absolute"
    style={{ inset, zIndex: ABOVE_CLIPS, ...style }}
  >
    {children}
  </div>
)
