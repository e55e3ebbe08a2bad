/*
 * Works out the width and height of a shape clip from the fields that its type uses, with defaults
 * for missing ones.
 */
import type { TimelineClip } from '@/common/project'
import { shapeOf } from './shapeProps'

const RADIUS = 60

/** The size of a shape clip; what is missing is as the preview draws it. */
export function clipShapeSize(clip: Pick<TimelineClip, 'props'>): { w: number; h: number } {
  const shape = shapeOf(clip)
  const { width = 100, height = 100, outerRadius = RADIUS } = shape
  switch (shape.shapeType) {
    case 'ellipse':
      // An ellipse without radii fills its width and height: 100 wide gives 2 * 50 = 100.
      return { w: 2 * (shape.radiusX ?? width / 2), h: 2 * (shape.radiusY ?? height / 2) }
    case 'polygon':
    case 'star':
      return { w: 2 * outerRadius, h: 2 * outerRadius }
    case 'line': {
      // A line has no size of its own; the default ends at -200 and 200 make it 400 wide and 0
      // high.
      const { startPoint: from = { x: -200, y: 0 }, endPoint: to = { x: 200, y: 0 } } = shape
      return { w: to.x - from.x, h: to.y - from.y }
    }
    default:
      return { w: width, h: height }
  }
}
