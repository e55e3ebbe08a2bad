import type { Size } from '@/common/geometry'
import type { SoftStretch } from './bezierMasks'
import { Blur, Mask, through, wide } from './parts'

/** So many greys pass for an even slope, and are drawn far more quickly than a blurred one. */
const GREYS = 128

/** Where one softness holds: all of it near its own stretch, falling off evenly. */
const Near = ({ id, size, stretch: { places, reach } }: { id: string; size: Size; stretch: SoftStretch }) => (
  <>
    <path
      id={`${id}-places`}
      d={places.map(({ x, y }) => `M${x.toFixed(1)} ${y.toFixed(1)}h0`).join('')}
      strokeLinecap="round"
    />
    <Mask id={id} size={size}>
      {Array.from({ length: GREYS }, (_, grey) => {
        const share = (grey + 0.5) / GREYS
        const light = `rgb(${`${100 * share}% `.repeat(3)})`
        return (
          <use key={grey} href={`#${id}-places`} stroke={light} strokeWidth={2 * reach * (1 - 0.8 * share)} />
        )
      })}
    </Mask>
  </>
)

interface UnevenProps {
  id: string
  size: Size
  path: string
  stretches: readonly SoftStretch[]
}

/** The same outline once for each softness; near its own vertices each one takes the place of the sharper ones. */
export const UnevenOutline = ({ id, size, path, stretches }: UnevenProps) => (
  <>
    {stretches.map((stretch, i) => (
      <g key={stretch.feather}>
        <Blur id={`${id}-blur${i}`} size={size} deviation={stretch.feather} />
        {i > 0 && <Near id={`${id}-near${i}`} size={size} stretch={stretch} />}
      </g>
    ))}
    <Mask id={id} size={size}>
      {stretches.map(({ feather }, i) => (
        <g key={feather} mask={i > 0 ? through(`${id}-near${i}`) : undefined}>
          <rect {...wide(size)} />
          <path d={path} fill="#fff" filter={feather > 0 ? through(`${id}-blur${i}`) : undefined} />
        </g>
      ))}
    </Mask>
  </>
)
