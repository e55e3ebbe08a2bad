import { type BezierPath, type Mat3, type Vec2, valuesEqual } from '@/common/graphics'
import type { EditGesture, RunGraphicCommand } from '../../editing'
import { draggedPath, type PathHit } from './editPath'

const DRAG_THRESHOLD = 2

interface PathDrag {
  begin(kind: string): EditGesture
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

/** One drag of a point or handle: nothing happens until the path really changes, and then it is one step. */
export function pathDragSession(drag: PathDrag) {
  const { begin, run, compId, layerId, itemPath, t, path, hit, matrix, start } = drag
  let sent = path
  let gesture: EditGesture | null = null
  return {
    move(at: Vec2, breaks: boolean) {
      const way: Vec2 = [at[0] - start[0], at[1] - start[1]]
      if (!gesture && Math.hypot(...way) < DRAG_THRESHOLD) return
      const value = draggedPath(path, hit, matrix, way, breaks)
      if (valuesEqual(value, sent)) return
      sent = value
      gesture ??= begin('pathedit')
      run('prop.set', { compId, layerId, path: `${itemPath}/path`, value, t }, { coalesceKey: gesture.key })
    },
    end: () => gesture?.end(),
  }
}
