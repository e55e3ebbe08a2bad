/*
 * Folds a clip's mask layers into one SVG alpha mask. Each layer gets two luminance masks, what it
 * covers and what it leaves; its mode applies them to the sum of the layers before, which gives
 * the next sum, and ClipMaskDefs reads the last one. An outline of uneven softness is first drawn
 * as a mask of its own. The parts find each other by ids built from a common prefix and fixed
 * suffixes, so both ends must change together.
 */
import type { ReactNode } from 'react'
import type { Size } from '@/common/geometry'
import type { MaskLayer, SoftStretch } from './bezierMasks'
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
        // Later strokes are brighter and narrower and lie on top, so their order makes the slope.
        // With a reach of 100 the widths run from 199.4 down to 40.6: the brightest band ends
        // about 20 from the stretch, and nothing is left beyond 100.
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
  /**
   * Sharpest first: the first is drawn everywhere, the others only near their places. Their
   * feathers are also React keys and must differ.
   */
  stretches: readonly SoftStretch[]
}

/** The same outline once for each softness; near its own vertices each one takes the place of the sharper ones. */
const UnevenOutline = ({ id, size, path, stretches }: UnevenProps) => (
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

/** How much one outline covers, and how much it leaves. */
function OutlineMasks({ id, size, layer }: { id: string; size: Size; layer: MaskLayer }) {
  const { path, opacity, inverted, softness } = layer
  const all = (color: string, alpha: number) => <rect {...wide(size)} fill={color} fillOpacity={alpha} />
  const outline = (color: string) => {
    // Inverted, the opacity sits in the sheet around the outline, so the outline itself must
    // cancel all of it. At 0.7 the surroundings cover 0.7 and leave 0.3, while the inside covers 0
    // and leaves 1.
    const fill = { fill: color, fillOpacity: inverted ? 1 : opacity }
    // The same id names a blur filter for a single softness, but a finished mask for several.
    return typeof softness === 'number' ? (
      <path d={path} filter={softness > 0 ? through(`${id}-soft`) : undefined} {...fill} />
    ) : (
      <rect {...wide(size)} mask={through(`${id}-soft`)} {...fill} />
    )
  }
  return (
    <>
      {typeof softness !== 'number' ? (
        <UnevenOutline id={`${id}-soft`} size={size} path={path} stretches={softness} />
      ) : (
        softness > 0 && <Blur id={`${id}-soft`} size={size} deviation={softness} />
      )}
      <Mask id={`${id}-covers`} size={size}>
        {inverted && all('#fff', opacity)}
        {outline(inverted ? '#000' : '#fff')}
      </Mask>
      <Mask id={`${id}-leaves`} size={size}>
        {all('#fff', inverted ? 1 - opacity : 1)}
        {outline(inverted ? '#fff' : '#000')}
      </Mask>
    </>
  )
}

/** Each mask changes what those before it let through. A first one that takes away does so from the whole clip. */
export function CombinedMasks({
  id,
  size,
  layers,
}: {
  id: string
  size: Size
  layers: readonly MaskLayer[]
}) {
  const white = (mask?: string) => <rect {...wide(size)} fill="#fff" mask={mask && through(mask)} />
  // Needs at least one layer; drawMasks gives null for an empty list.
  const startsFull = layers[0]!.mode === 'subtract' || layers[0]!.mode === 'intersect'
  return layers.map((layer, i) => {
    const own = `${id}-${i}`
    // Null only for a first layer in add or difference mode, which then lets through just what it
    // covers.
    const before = i > 0 ? white(`${id}-${i - 1}-sum`) : startsFull ? white() : null
    const left = before && <g mask={through(`${own}-leaves`)}>{before}</g>
    const sums: Record<MaskLayer['mode'], ReactNode> = {
      add: (
        <>
          {before}
          {white(`${own}-covers`)}
        </>
      ),
      subtract: left,
      intersect: before && <g mask={through(`${own}-covers`)}>{before}</g>,
      difference: (
        <>
          {left}
          <g mask={before ? through(`${own}-outside`) : undefined}>{white(`${own}-covers`)}</g>
        </>
      ),
    }
    return (
      <g key={own}>
        <OutlineMasks id={own} size={size} layer={layer} />
        {layer.mode === 'difference' && before && (
          <Mask id={`${own}-outside`} size={size}>
            {white()}
            <rect {...wide(size)} fill="#000" mask={through(`${id}-${i - 1}-sum`)} />
          </Mask>
        )}
        <Mask id={`${own}-sum`} size={size} isAlpha>
          {sums[layer.mode]}
        </Mask>
      </g>
    )
  })
}
