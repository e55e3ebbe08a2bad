import type { ReactNode } from 'react'
import type { Size } from '@/common/geometry'

/** A frame with its surroundings: a clip that is made smaller shows what its mask does there. */
export const wide = ({ width, height }: Size) => ({
  x: -2 * width,
  y: -2 * height,
  width: 5 * width,
  height: 5 * height,
})

interface MaskProps {
  id: string
  size: Size
  /** Covers by how opaque it is instead of by how bright. */
  isAlpha?: boolean
  children: ReactNode
}

export const Mask = ({ id, size, isAlpha, children }: MaskProps) => (
  <mask
    id={id}
    maskUnits="userSpaceOnUse"
    {...wide(size)}
    style={{ maskType: isAlpha ? 'alpha' : 'luminance' }}
  >
    {children}
  </mask>
)

export const through = (id: string) => `url(#${id})`

export const Blur = ({ id, size, deviation }: { id: string; size: Size; deviation: number }) => (
  <filter id={id} filterUnits="userSpaceOnUse" colorInterpolationFilters="sRGB" {...wide(size)}>
    <feGaussianBlur stdDeviation={deviation} />
  </filter>
)
