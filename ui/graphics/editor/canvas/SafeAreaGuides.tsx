import type { Vec2 } from '@/common/graphics'

interface SafeAreaGuidesProps {
  /** Upper left corner of the composition in the viewport. */
  origin: Vec2
  size: Vec2
  zoom: number
}

/** Five and ten percent from every side: where pictures and titles are never cut off. Bright pictures show the dark edge. */
export const SafeAreaGuides = ({ origin, size, zoom }: SafeAreaGuidesProps) =>
  [0.05, 0.1].map((inset) => (
    <div
      key={inset}
      className="pointer-events-none absolute border border-text/50 outline outline-surface/60"
      style={{
        left: origin[0] + size[0] * zoom * inset,
        top: origin[1] + size[1] * zoom * inset,
        width: size[0] * zoom * (1 - 2 * inset),
        height: size[1] * zoom * (1 - 2 * inset),
      }}
    />
  ))
