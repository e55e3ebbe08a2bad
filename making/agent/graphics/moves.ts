import { isRecord } from '@/common/basics'
import {
  easingBetween,
  findShapeItem,
  type GraphicCompBody,
  type GraphicLayer,
  layerEffectInstances,
  layerPropertyAt,
  layerValueAt,
  makeGraphicId,
  newShapeItemId,
  resolvedKeys,
  shapeContentsOutline,
  shapeHandleTargets,
} from '@/common/graphics'
import { secondsToTicks, snapTicksToFrame, ticksToSeconds } from '@/common/time'
import { inOwnTime, movesIn, opensFromMiddle } from '../moves/course'
import { type Change, changed, coursesOf, movedBy, type Stored } from '../moves/courses'
import { LAYER_MOVES, normalizeShapeAnimations, type ShapeAnimation } from '../shapes/animation'
import { moveNamed } from '../shapes/tables'
import { graphicShapeKind, layerBoxAt, layerSizeAt, positionForCentre } from './place'
import type { GraphicEditRunner } from './runner'

type Property = ShapeAnimation['property']

/** Where a layer keeps a number that moves, with the names of all numbers that are kept there. */
type Target = readonly [path: string, names: readonly string[]]

const POSITION: Target = ['transform/position', ['x', 'y']]

function targetOf(layer: GraphicLayer, property: Property): Target | null {
  const { box, stroke, trim } = shapeHandleTargets(layer)
  const ending = (path: string | null, name: string): Target | null =>
    path ? [`${path}/${name}`, [property]] : null
  switch (property) {
    case 'x':
    case 'y':
      return POSITION
    case 'width':
    case 'height':
      return box?.mode === 'size' || box?.mode === 'scale' ? [box.paths[0]!, ['width', 'height']] : null
    case 'strokeWidth':
      return ending(stroke, 'width')
    case 'trimEnd':
      return ending(trim, 'end')
    case 'blur': {
      const blur = layerEffectInstances(layer, layer.inPoint).find(({ effectId }) => effectId === 'blur')
      return ending(blur ? `effects/${blur.instanceId}` : null, 'radius')
    }
    default:
      // What hangs on a point moves with it, but doesn't fade with it.
      if (property === 'opacity' && layer.kind === 'null') return null
      return [`transform/${property}`, property === 'scale' ? ['scale', 'scale'] : [property]]
  }
}

const keysAt = (layer: GraphicLayer, target: Target | null) =>
  resolvedKeys(target ? layerPropertyAt(layer, target[0])! : { keys: [] }).map((key, index, all) => ({
    time: ticksToSeconds(key.t - layer.inPoint),
    value: String(key.v),
    easing: all[index + 1] && easingBetween(key, all[index + 1]!),
  }))

/** A size moves the middle of its box, by which places are kept. */
const alongOf = (layer: GraphicLayer, target: Target) =>
  target === POSITION ? keysAt(layer, targetOf(layer, 'width')) : []

/** What a layer keeps, in the words of moves: places are those of the corner in the picture. */
const storedAt = (comp: GraphicCompBody, layer: GraphicLayer, target: Target): Stored => ({
  keys: keysAt(layer, target),
  along: alongOf(layer, target),
  at(time) {
    const t = snapTicksToFrame(layer.inPoint + secondsToTicks(time), comp.fps)
    if (target !== POSITION) return [layerValueAt(layer, target[0], t)].flat() as number[]
    const { x, y } = layerBoxAt(comp, layer, t, layer.inPoint)
    return [x, y]
  },
})

/** What a number is by now, in seconds from the layer's start. */
export function numberAt(comp: GraphicCompBody, layer: GraphicLayer, property: Property, time: number) {
  const target = targetOf(layer, property)
  return target && storedAt(comp, layer, target).at(time)[target[1].indexOf(property)]
}

/** What moves of a layer, in the words in which it is asked for. */
export const movesOfLayer = (comp: GraphicCompBody, layer: GraphicLayer) =>
  LAYER_MOVES.flatMap((property) => {
    const target = targetOf(layer, property)
    if (!target || keysAt(layer, target).length === 0) return []
    return movesIn(property, coursesOf(storedAt(comp, layer, target))[target[1].indexOf(property)]!.keys)
  })

/** Whether a field of a shape's description has keyframes. */
export const isMoving = (layer: GraphicLayer, field: string) =>
  keysAt(layer, targetOf(layer, moveNamed(field))).length > 0

/** What moves has to be there: a stroke is drawn on by a trim of its own group, and blurred by an effect. */
function addMissing(runner: GraphicEditRunner, layerId: string, { property, from }: ShapeAnimation) {
  const layer = runner.layer(layerId)
  if (targetOf(layer, property)) return
  if (property === 'blur') {
    const instanceId = makeGraphicId('fx')
    runner.run('effect.add', { layerIds: [layerId], effectId: 'blur', instanceId, params: { radius: from } })
  }
  if (property !== 'trimEnd' || !shapeHandleTargets(layer).stroke) return
  const { items } = shapeContentsOutline(layer)
  const parent = findShapeItem(items, (kind) => kind === 'stroke')?.parent
  runner.run('shape.trim.add', {
    layerId,
    itemId: newShapeItemId(),
    copyGroupId: newShapeItemId(),
    ...(parent && { parentPath: parent.path }),
  })
}

/** Changes how some numbers of a layer move. */
export function changeMoves(
  runner: GraphicEditRunner,
  layerId: string,
  properties: readonly Property[],
  change: Change,
  label: string,
) {
  const { comp } = runner
  const before = runner.layer(layerId)
  const sizes = properties.filter((property) => property === 'width' || property === 'height')
  // A box that grows keeps its corner, and so moves its middle: sizes come first.
  const isFromMiddle =
    sizes.length > 0 && opensFromMiddle(keysAt(before, targetOf(before, sizes[0]!)), keysAt(before, POSITION))
  const all = [...sizes, ...(sizes.length > 0 && !isFromMiddle ? (['x'] as const) : []), ...properties]
  const targets = new Map(all.map((property) => targetOf(before, property)!).map((one) => [one[0], one]))
  for (const [path, target] of targets)
    runner.attempt(`${label}: ${target[1].join(' and ')}`, () => {
      const layer = runner.layer(layerId)
      const size = targetOf(layer, 'width')
      const growing = size ? coursesOf(storedAt(comp, layer, size)) : []
      // A side that doesn't move grows from its middle, where nobody says a place.
      const boxes = (['x', 'y'] as const).map((edge, axis) =>
        properties.includes(edge) || growing[axis]?.keys.length ? layer : before,
      )
      const valueFor = ([x = 0, y = 0]: readonly number[], t: number) => {
        if (target !== POSITION) return target[1].length > 1 ? [x, y] : x
        const [w = 0, h = 0] = boxes.map((one, axis) => layerSizeAt(comp, one, t, layer.inPoint)?.[axis])
        return positionForCentre(comp, layer, [x + w / 2, y + h / 2], layer.inPoint)
      }
      const stored = storedAt(comp, before, target)
      const fps = comp.fps.num / comp.fps.den
      const keys = changed(stored, target[1], change, fps, alongOf(layer, target)).map((key) => {
        const t = runner.snap(layer.inPoint + secondsToTicks(key.time))
        return { t, v: valueFor(key.value, t), easing: key.easing }
      })
      runner.run('prop.setKeys', { layerId, path, keys })
    })
}

/** Models take half a second and a soft end for granted where something becomes sharp. */
const asWished = (move: unknown) =>
  isRecord(move) && move.property === 'blur'
    ? { easing: 'ease-out', ...(move.end === undefined && { duration: 0.5 }), ...move }
    : move

/**
 * Gives a layer the moves of a request; one that it can't make is told and stops no other. They name the box that was
 * asked for, and `beside` is how far from its corner that lies which was drawn.
 */
export function moveLayer(
  runner: GraphicEditRunner,
  layerId: string,
  { animations, keyframes }: Record<string, unknown>,
  label: string,
  beside: Readonly<Record<string, number>> = {},
) {
  const layer = runner.layer(layerId)
  const [start, end] = [layer.inPoint, layer.outPoint].map(ticksToSeconds) as [number, number]
  const wished = [animations, keyframes].find(Array.isArray) ?? []
  const asked = normalizeShapeAnimations(
    inOwnTime(start, wished.map(asWished)),
    graphicShapeKind(layer),
    `${label}.animations`,
    runner.warnings,
    (property, time) => {
      const now = numberAt(runner.comp, layer, property, time)
      return typeof now === 'number' ? now - (beside[property] ?? 0) : null
    },
    end - start,
    LAYER_MOVES,
  )
  const moves = asked.map((move) => {
    const by = beside[move.property] ?? 0
    return { ...move, from: move.from + by, to: move.to + by }
  })
  const possible = moves.filter((move, index) =>
    runner.attempt(`${label}.animations[${index}]`, () => {
      addMissing(runner, layerId, move)
      if (!targetOf(runner.layer(layerId), move.property))
        throw new Error(`die Ebene hat keine Eigenschaft für "${move.property}"`)
    }),
  )
  const properties = possible.map(({ property }) => property)
  changeMoves(runner, layerId, properties, movedBy(moves, runner.comp.fps.num / runner.comp.fps.den), label)
}
