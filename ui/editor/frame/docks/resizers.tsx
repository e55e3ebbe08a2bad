import { ResizeHandle } from '@/ui/editor/kit'

interface WidthResizerProps {
  /** Which sidebar it belongs to: the left one stands before it, the right one behind it. */
  side?: 'left' | 'right'
  onResize: (width: number) => void
  min?: number
  max?: number
  label?: string
}

export const WidthResizer = ({
  side = 'left',
  onResize,
  min = 240,
  max = 960,
  label = 'Breite ändern',
}: WidthResizerProps) => (
  <ResizeHandle
    axis="x"
    label={label}
    target={(handle) => (side === 'left' ? handle.previousElementSibling : handle.nextElementSibling)}
    direction={side === 'left' ? 1 : -1}
    min={min}
    max={() => max}
    onResize={onResize}
  />
)

interface TierResizerProps {
  onResize: (height: number) => void
  min?: number
  /** Of the height of the column that holds it. */
  maxRatio?: number
}

export const TierResizer = ({ onResize, min = 200, maxRatio = 0.8 }: TierResizerProps) => (
  <ResizeHandle
    axis="y"
    label="Höhe der oberen Leiste"
    target={(handle) => handle.previousElementSibling}
    min={min}
    max={(handle) => (handle.parentElement?.clientHeight ?? 0) * maxRatio}
    onResize={onResize}
  />
)
