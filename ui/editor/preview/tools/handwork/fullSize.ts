import { type Point, showsMedium } from '@/common/project'
import type { WorkedClip } from './HandTool'

/**
 * A clip's picture as large as the film shows it at the clip's full scale: what effects call pixels. `grown` is how much
 * larger it is seen now.
 */
export function fullSizeOf({ clip, space }: WorkedClip) {
  const isPicture = showsMedium(clip)
  const grown = isPicture ? Math.max(0.01, Number(clip.props?.scale ?? 100) / 100) : 1
  const [top, bottom] = [space.toCanvas({ x: 0, y: 0 }), space.toCanvas({ x: 0, y: 100 })]
  const size = {
    width: space.width / grown,
    height: Math.hypot(bottom.x - top.x, bottom.y - top.y) / grown,
  }
  return {
    ...size,
    grown,
    /** From pixels to percent of the picture, and back. */
    toPercent: ({ x, y }: Point): Point => ({ x: (100 * x) / size.width, y: (100 * y) / size.height }),
    toPixels: ({ x, y }: Point): Point => ({ x: (x / 100) * size.width, y: (y / 100) * size.height }),
  }
}
