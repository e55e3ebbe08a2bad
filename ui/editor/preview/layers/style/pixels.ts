import type { Size } from '@/common/geometry'

/** Percentages of the frame as pixels, for what has no frame-sized box that they could mean. */
export const inPixels = (transform: string, { width, height }: Size) =>
  transform.replace(/(translate[XY]?)\(([^)]*)\)/g, (_, name: string, values: string) => {
    const lengths = values.split(',').map((value, i) => {
      const side = name === 'translateY' || i === 1 ? height : width
      return value.trim().endsWith('%') ? `${(Number.parseFloat(value) / 100) * side}px` : value.trim()
    })
    return `${name}(${lengths.join(', ')})`
  })
