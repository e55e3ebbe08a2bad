import { type BezierPath, type Mat3, type Vec2, valuesEqual } from '@/common/graphics'
import type { EditGesture, RunGraphicCommand } from '../../editing'
import { draggedPath, type PathHit } from './editPath'

const DRAG_THRESHOLD = 2

interface PathDrag {
  run: RunGraphicCommand
  compId: string
  layerId: string
  itemPath: string
  t: number
  /** All of these as they were at the press. */
  path: BezierPath
  hit: PathHit
  matrix: Mat3
  start: Vec2
}

/** Follows a drag of a point or handle: nothing happens until the path really changes. */
export function pathDrag({ run, compId, layerId, itemPath, t, path, hit, matrix, start }: PathDrag) {
  let sent = path
  return (at: Vec2, breaks: boolean, gesture: () => EditGesture) => {
    const way: Vec2 = [at[0] - start[0], at[1] - start[1]]
    if (sent === path && Math.hypot(...way) < DRAG_THRESHOLD) return
    const value = draggedPath(path, hit, matrix, way, breaks)
    if (valuesEqual(value, sent)) return
    sent = value
    const options = { coalesceKey: gesture().key }
    run('prop.set', { compId, layerId, path: `${itemPath}/path`, value, t }, options)
  }
}
