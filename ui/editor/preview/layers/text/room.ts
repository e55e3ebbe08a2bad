import type { Size } from '@/common/geometry'
import { placementOf } from '@/common/layout'
import type { Point } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'

export interface TextRoom {
  canvas: Size
  /** The text's middle in canvas pixels. */
  middle: Point
  /** How much the text is enlarged, 1 for not at all. */
  scale: number
}

/**
 * What a text is laid out for. One that moves keeps its lines and size on all of its way: they are those of the place
 * nearest to the frame's middle, and of its largest state.
 */
export function textRoom(clip: ActiveClip, canvas: Size, anchor: Point): TextRoom {
  const now = placementOf(clip)
  const valuesOf = (key: 'posX' | 'posY' | 'scale') => {
    const keyed = clip.keyframes?.[key]
    return keyed?.length ? keyed.map(({ value }) => Number(value)) : [now[key]]
  }
  const nearest = (key: 'posX' | 'posY', place: number, size: number) =>
    valuesOf(key)
      .map((value) => place + value)
      .reduce((best, next) => (Math.abs(next - size / 2) < Math.abs(best - size / 2) ? next : best))
  return {
    canvas,
    middle: {
      x: nearest('posX', (anchor.x / 100) * canvas.width, canvas.width),
      y: nearest('posY', (anchor.y / 100) * canvas.height, canvas.height),
    },
    scale: Math.max(...valuesOf('scale').map(Math.abs)) / 100,
  }
}
