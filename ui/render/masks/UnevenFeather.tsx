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

/** Where one softness holds, and where it doesn't. */
function Near({ id, size, stretch: { feather, places, reach } }: NearProps) {
  const masks = [
    { name: id, gradient: `${id}-light`, ground: '#000', dot: '#fff', blend: 'lighten' as const },
    { name: `${id}-not`, gradient: `${id}-dark`, ground: '#fff', dot: '#000', blend: 'darken' as const },
  ]
  return (
    <>
      <Blur id={`${id}-blur`} size={size} deviation={feather} />
      {masks.map(({ name, gradient, ground, dot, blend }) => (
        <g key={name}>
          <radialGradient id={gradient}>
            <stop offset="0.2" stopColor={dot} />
            <stop offset="1" stopColor={ground} />
          </radialGradient>
          <Mask id={name} size={size}>
            <g style={{ isolation: 'isolate' }}>
              <rect {...wide(size)} fill={ground} />
              {places.map(({ x, y }, at) => (
                <circle
                  key={at}
                  cx={x}
                  cy={y}
                  r={reach}
                  fill={through(gradient)}
                  style={{ mixBlendMode: blend }}
                />
              ))}
            </g>
          </Mask>
        </g>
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
