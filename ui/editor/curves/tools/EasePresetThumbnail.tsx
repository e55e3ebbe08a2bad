import type { BezierHandles } from '@/common/project'

const MARGIN = 3

/** A small picture of a curve from the lower left to the upper right; it may leave its box. */
export function EasePresetThumbnail({
  outX,
  outY,
  inX,
  inY,
  size = 28,
}: Required<BezierHandles> & { size?: number }) {
  const room = size - 2 * MARGIN
  const at = (x: number, y: number) => `${MARGIN + x * room} ${size - MARGIN - y * room}`
  return (
    <svg aria-hidden="true" width={size} height={size} className="overflow-visible rounded bg-text/3">
      <path d={`M${at(0, 0)} L${at(1, 1)}`} className="stroke-text/10" strokeWidth={0.5} />
      <path
        d={`M${at(0, 0)} C${at(outX, outY)} ${at(inX, inY)} ${at(1, 1)}`}
        className="fill-none stroke-accent"
        strokeWidth={1.5}
      />
    </svg>
  )
}
