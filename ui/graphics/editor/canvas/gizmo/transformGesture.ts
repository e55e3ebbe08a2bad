import type { PointerEvent as ReactPointerEvent } from 'react'
import { hundredths } from '@/common/basics'
import {
  findLayer,
  layerTransformAt,
  layerWorldMatrix,
  mat3InvertAffine,
  mat3TransformPoint,
  mat3TransformVector,
  type Vec2,
} from '@/common/graphics'
import { trackRealDrag } from '../../editing'
import { graphicViewStore } from '../../view'
import type { Stage } from '../stage'
import { draggedLayers } from './draggedLayers'
import { scaleFromHandleDrag } from './scaleFromHandleDrag'

const TURN_STEP = 15

type Change =
  | { kind: 'move' | 'rotate' }
  /** The handle's point in the layer's own space, and the sides it pulls. */
  | { kind: 'scale'; handle: Vec2; axes: readonly [boolean, boolean] }

type TransformInput = Change & {
  event: Pick<ReactPointerEvent, 'clientX' | 'clientY'>
  stage: Pick<Stage, 'comp' | 'compId' | 'time' | 'toComp' | 'toPixel' | 'run' | 'gestures'>
  layerId: string
}

const tidyPair = ([x, y]: Vec2): Vec2 => [hundredths(x), hundredths(y)]

/** The short way round, also where the angle jumps. */
const turned = (from: number, to: number) => ((((to - from + 180) % 360) + 360) % 360) - 180

/** Where the dragged layers are, each in the space of its parent. */
const placesOf = (layerId: string, { comp, time }: TransformInput['stage']) =>
  draggedLayers(comp, layerId, graphicViewStore.get().selectedLayerIds).flatMap((id) => {
    const layer = findLayer(comp, id)!
    const toParent = mat3InvertAffine(layerWorldMatrix(comp, layer.parentId, time))
    return toParent ? [{ id, place: layerTransformAt(layer, time).position, toParent }] : []
  })

/** Moves, scales or turns a layer with the pointer, from the first real move to the release. */
export function beginTransformGesture(input: TransformInput): void {
  const { event, layerId, stage } = input
  const { comp, compId, time, run, gestures } = stage
  // Sharp edges would blur between whole pixels.
  const pointAt = input.kind === 'move' ? stage.toPixel : stage.toComp
  const layer = findLayer(comp, layerId)
  if (!layer || layer.switches.locked) return
  const start = layerTransformAt(layer, time)
  const world = layerWorldMatrix(comp, layerId, time)
  const parent = layerWorldMatrix(comp, layer.parentId, time)
  const toLayer = mat3InvertAffine(world)
  const pivot = mat3TransformPoint(world, start.anchor)
  const isMirrored = parent[0] * parent[4] - parent[1] * parent[3] < 0
  const from = pointAt(event)
  const angleAt = ([x, y]: Vec2) => (Math.atan2(y - pivot[1], x - pivot[0]) * 180) / Math.PI
  let lastAngle = angleAt(from)
  let swept = 0

  const places = input.kind === 'move' ? placesOf(layerId, stage) : []

  const changesAt = (at: Vec2, isFixed: boolean): [id: string, path: string, value: number | Vec2][] => {
    switch (input.kind) {
      case 'move':
        return places.map(({ id, place, toParent }) => {
          const way = mat3TransformVector(toParent, [at[0] - from[0], at[1] - from[1]])
          return [id, 'position', tidyPair([place[0] + way[0], place[1] + way[1]])]
        })
      case 'scale': {
        if (!toLayer) return []
        const { anchor, scale: startScale } = start
        const { handle, axes } = input
        // A handle may be grabbed beside its middle.
        const way = mat3TransformVector(toLayer, [at[0] - from[0], at[1] - from[1]])
        const pointer: Vec2 = [handle[0] + way[0], handle[1] + way[1]]
        const scale = scaleFromHandleDrag({ startScale, anchor, handle, axes, pointer, uniform: isFixed })
        return [[layerId, 'scale', tidyPair(scale)]]
      }
      case 'rotate': {
        // Summed up step by step, so that more than half a turn is possible.
        swept += turned(lastAngle, angleAt(at))
        lastAngle = angleAt(at)
        const angle = start.rotation + (isMirrored ? -swept : swept)
        const rotation = isFixed ? Math.round(angle / TURN_STEP) * TURN_STEP : hundredths(angle)
        return [[layerId, 'rotation', rotation]]
      }
    }
  }

  trackRealDrag(
    event,
    () => gestures.begin('gizmo'),
    (pointer, coalesceKey) => {
      // While the graphic plays, a moving layer gets one key and not one at each frame.
      for (const [id, path, value] of changesAt(pointAt(pointer), pointer.shiftKey))
        run('prop.set', { compId, layerId: id, path: `transform/${path}`, value, t: time }, { coalesceKey })
    },
  )
}
