import type { Size } from '@/common/geometry'
import { fittedPicture } from '@/common/layout'
import { type Point, showsMedium } from '@/common/project'
import type { WorkedClip } from './HandTool'

/**
 * A clip's picture as large as the film shows it at the clip's full scale: what effects call pixels. `grown` is how much
 * larger it is seen now, whatever enlarges it.
 */
export function fullSizeOf({ clip, space }: WorkedClip, canvas: Size) {
  const { width: wide, height: high } = clip.mediaItem ?? {}
  const medium = { width: wide || canvas.width, height: high || canvas.height }
  const { width, height } = showsMedium(clip) ? fittedPicture(clip, medium, canvas) : canvas
  return {
    width,
    height,
    grown: space.width / width,
    /** From pixels to percent of the picture, and back. */
    toPercent: ({ x, y }: Point): Point => ({ x: (100 * x) / width, y: (100 * y) / height }),
    toPixels: ({ x, y }: Point): Point => ({ x: (x / 100) * width, y: (y / 100) * height }),
  }
}
