import type { ReactNode } from 'react'
import type { Size } from '@/common/geometry'
import type { SoftStretch } from './bezierMasks'
import { Blur, Mask, through, wide } from './parts'

const nearId = (id: string, i: number) => `${id}-near${i}`

interface NearProps {
  id: string
  size: Size
  stretch: SoftStretch
}

/** Where one softness holds, and where it doesn't: all of it near its own stretch, falling off evenly. */
function Near({ id, size, stretch: { feather, places, reach } }: NearProps) {
  const masks = [
    { name: id, ground: '#000', stretch: '#fff' },
    { name: `${id}-not`, ground: '#fff', stretch: '#000' },
  ]
  return (
    <>
      <Blur id={`${id}-blur`} size={size} deviation={feather} />
      <Blur id={`${id}-fade`} size={size} deviation={0.25 * reach} />
      {masks.map(({ name, ground, stretch }) => (
        <Mask key={name} id={name} size={size}>
          <g filter={through(`${id}-fade`)}>
            <rect {...wide(size)} fill={ground} />
            <path
              d={places.map(({ x, y }) => `M${x.toFixed(1)} ${y.toFixed(1)}h0`).join('')}
              stroke={stretch}
              strokeWidth={1.2 * reach}
              strokeLinecap="round"
            />
          </g>
        </Mask>
      ))}
    </>
  )
}

interface UnevenProps {
  id: string
  size: Size
  stretches: readonly SoftStretch[]
}

export const UnevenFeatherDefs = ({ id, size, stretches }: UnevenProps) =>
  stretches.map((stretch, i) => (
    <Near key={stretch.feather} id={nearId(id, i)} size={size} stretch={stretch} />
  ))

interface UnevenCoverProps extends UnevenProps {
  children: ReactNode
}

/** The same cover once for each softness; near its own vertices each one takes the place of the sharper ones. */
export function UnevenCover({ id, size, stretches, children }: UnevenCoverProps) {
  const last = stretches.length - 1
  const near = nearId(id, last)
  const soft = <g filter={stretches[last]!.feather > 0 ? through(`${near}-blur`) : undefined}>{children}</g>
  if (last === 0) return soft
  return (
    <g style={{ isolation: 'isolate' }}>
      <g mask={through(`${near}-not`)}>
        <UnevenCover id={id} size={size} stretches={stretches.slice(0, -1)}>
          {children}
        </UnevenCover>
      </g>
      <g mask={through(near)} style={{ mixBlendMode: 'plus-lighter' }}>
        {soft}
      </g>
    </g>
  )
}
