import type { MaskVertex, Point } from '@/common/project'
import type { MaskPart } from './MaskOutline'

const HANDLES = { in: ['inX', 'inY', 'outX', 'outY'], out: ['outX', 'outY', 'inX', 'inY'] } as const

/** An outline with one of its parts moved by so many percent; a handle takes its other side along. */
export const movedBy = (
  { part, index, vertices }: MaskPart & { vertices: readonly MaskVertex[] },
  { x, y }: Point,
  isAlone: boolean,
): MaskVertex[] =>
  vertices.map((vertex, i) => {
    if (part === 'outline' || (part === 'vertex' && i === index))
      return { ...vertex, x: vertex.x + x, y: vertex.y + y }
    if (part === 'vertex' || i !== index) return vertex
    const [ownX, ownY, otherX, otherY] = HANDLES[part]
    const own = { x: (vertex[ownX] ?? 0) + x, y: (vertex[ownY] ?? 0) + y }
    const other = isAlone ? {} : { [otherX]: -own.x, [otherY]: -own.y }
    return { ...vertex, [ownX]: own.x, [ownY]: own.y, ...other }
  })
