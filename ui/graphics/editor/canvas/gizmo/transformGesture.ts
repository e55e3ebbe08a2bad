import type { PointerEvent as ReactPointerEvent } from 'react'
import { hundredths } from '@/common/basics'
import {
  findLayer,
  layerTransformAt,
  layerWorldMatrix,
  mat3Identity,
  mat3InvertAffine,
  mat3TransformPoint,
  mat3TransformVector,
  type Vec2,
} from '@/common/graphics'
import { cancelOnEscape, type EditGesture, trackPointerDrag } from '../../editing'
import { graphicViewStore } from '../../view'
import type { Stage } from '../stage'
import { scaleFromHandleDrag } from './scaleFromHandleDrag'

/** Screen pixels that a hand may shake without meaning a drag. */
export const DRAG_THRESHOLD = 3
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

function companionsOf(layerId: string, { comp, time }: TransformInput['stage']) {
  const chosen = graphicViewStore.get().selectedLayerIds
  if (!chosen.includes(layerId)) return []
  const hangsOnChosen = (id: string): boolean => {
    const parent = findLayer(comp, id)?.parentId
    return Boolean(parent) && (chosen.includes(parent!) || hangsOnChosen(parent!))
  }
  return chosen.flatMap((id) => {
    const layer = id === layerId || hangsOnChosen(id) ? null : findLayer(comp, id)
    if (!layer || layer.switches.locked) return []
    const parent = layer.parentId ? layerWorldMatrix(comp, layer.parentId, time) : mat3Identity()
    const toParent = mat3InvertAffine(parent)
    return toParent ? [{ id, place: layerTransformAt(layer, time).position, toParent }] : []
  })
}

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
  const parent = layer.parentId ? layerWorldMatrix(comp, layer.parentId, time) : mat3Identity()
  const toLayer = mat3InvertAffine(world)
  const toParent = mat3InvertAffine(parent)
  const pivot = mat3TransformPoint(world, start.anchor)
  const isMirrored = parent[0] * parent[4] - parent[1] * parent[3] < 0
  const from = pointAt(event)
  const angleAt = ([x, y]: Vec2) => (Math.atan2(y - pivot[1], x - pivot[0]) * 180) / Math.PI
  let lastAngle = angleAt(from)
  let swept = 0

  const valueAt = (at: Vec2, isFixed: boolean): [path: string, value: number | Vec2] | null => {
    switch (input.kind) {
      case 'move': {
        if (!toParent) return null
        const way = mat3TransformVector(toParent, [at[0] - from[0], at[1] - from[1]])
        return ['position', tidyPair([start.position[0] + way[0], start.position[1] + way[1]])]
      }
      case 'scale': {
        if (!toLayer) return null
        const pointer = mat3TransformPoint(toLayer, at)
        const { anchor, scale: startScale } = start
        const { handle, axes } = input
        const scale = scaleFromHandleDrag({ startScale, anchor, handle, axes, pointer, uniform: isFixed })
        return ['scale', tidyPair(scale)]
      }
      case 'rotate': {
        // Summed up step by step, so that more than half a turn is possible.
        swept += turned(lastAngle, angleAt(at))
        lastAngle = angleAt(at)
        const angle = start.rotation + (isMirrored ? -swept : swept)
        return ['rotation', isFixed ? Math.round(angle / TURN_STEP) * TURN_STEP : hundredths(angle)]
      }
    }
  }

  /** The others that are chosen go along, as far as they don't hang on one that moves. */
  const companions = input.kind === 'move' ? companionsOf(layerId, stage) : []

  let gesture: EditGesture | undefined
  const move = (pointer: PointerEvent) => {
    if (!gesture) {
      const way = Math.hypot(pointer.clientX - event.clientX, pointer.clientY - event.clientY)
      if (way < DRAG_THRESHOLD) return
      gesture = cancelOnEscape(gestures.begin('gizmo'))
      gesture.onEnd(detach)
    }
    const change = valueAt(pointAt(pointer), pointer.shiftKey)
    if (!change) return
    const [path, value] = change
    run('prop.set', { compId, layerId, path: `transform/${path}`, value }, { coalesceKey: gesture.key })
    const at = pointAt(pointer)
    for (const { id, place, toParent } of companions) {
      const way = mat3TransformVector(toParent, [at[0] - from[0], at[1] - from[1]])
      const position = tidyPair([place[0] + way[0], place[1] + way[1]])
      run(
        'prop.set',
        { compId, layerId: id, path: 'transform/position', value: position },
        { coalesceKey: gesture.key },
      )
    }
  }
  const detach = trackPointerDrag(move, () => gesture?.end())
}
