import type { Size } from '@/common/geometry'
import type { drawMasks } from './bezierMasks'
import { CombinedMasks } from './Combined'
import { Blur, Mask, through, wide } from './parts'
import type { drawnShape } from './shapeMask'

interface ClipMaskDefsProps {
  id: string
  /** Of the frame that the masks are drawn on. */
  size: Size
  /** Moves the masks with their clip, around the frame's middle. */
  transform: string
  masks?: ReturnType<typeof drawMasks>
  shape?: (NonNullable<ReturnType<typeof drawnShape>> & { isInverted: boolean }) | null
}

/** A mask for a frame-sized layer, as shapes: it is as sharp as its clip at every size. */
export function ClipMaskDefs({ id, size, transform, masks, shape }: ClipMaskDefsProps) {
  const cover = masks && (
    <rect {...wide(size)} fill="#fff" mask={through(`${id}-${masks.layers.length - 1}-sum`)} />
  )
  const blur = masks ? masks.feather : (shape?.blur ?? 0)
  const outline = shape && (
    <path d={shape.path} transform={shape.transform} fill={shape.isInverted ? '#000' : '#fff'} />
  )
  return (
    <svg aria-hidden="true" width="0" height="0" className="absolute" data-clip-mask={id}>
      {masks && <CombinedMasks id={id} size={size} layers={masks.layers} />}
      {blur > 0 && <Blur id={`${id}-blur`} size={size} deviation={blur} />}
      <Mask id={id} size={size} isAlpha={!shape}>
        <g style={{ transform, transformOrigin: `${size.width / 2}px ${size.height / 2}px` }}>
          {shape?.isInverted && <rect {...wide(size)} fill="#fff" />}
          <g filter={blur > 0 ? through(`${id}-blur`) : undefined}>{cover ?? outline}</g>
        </g>
      </Mask>
    </svg>
  )
}
