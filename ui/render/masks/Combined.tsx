import type { ReactNode } from 'react'
import type { Size } from '@/common/geometry'
import type { MaskLayer } from './bezierMasks'
import { Blur, Mask, through, wide } from './parts'
import { UnevenOutline } from './UnevenFeather'

/** How much one outline covers, and how much it leaves. */
function OutlineMasks({ id, size, layer }: { id: string; size: Size; layer: MaskLayer }) {
  const { path, opacity, inverted, softness } = layer
  const all = (color: string, alpha: number) => <rect {...wide(size)} fill={color} fillOpacity={alpha} />
  const outline = (color: string) => {
    const fill = { fill: color, fillOpacity: inverted ? 1 : opacity }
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
  const startsFull = layers[0]!.mode === 'subtract' || layers[0]!.mode === 'intersect'
  return layers.map((layer, i) => {
    const own = `${id}-${i}`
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
