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
import { inOwnTime } from '../moves/course'
import { moved, type Stored } from '../moves/courses'
import { LAYER_MOVES, normalizeShapeAnimations, SHAPE_PROPERTY_ALIASES, type ShapeAnimation } from '../shapes'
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
      return [`transform/${property}`, property === 'scale' ? ['scale', 'scale'] : [property]]
  }
}

const numbersOf = (value: unknown) => [value].flat() as number[]

const keysAt = (layer: GraphicLayer, path: string) =>
  resolvedKeys(layerPropertyAt(layer, path)!).map((key, index, all) => ({
    time: ticksToSeconds(key.t - layer.inPoint),
    value: String(key.v),
    easing: all[index + 1] && easingBetween(key, all[index + 1]!),
  }))

/** A size moves the middle of its box, by which places are kept. */
function sizeKeysOf(layer: GraphicLayer) {
  const target = targetOf(layer, 'width')
  return target ? keysAt(layer, target[0]) : []
}

/** What a layer keeps at a path, in the words of moves: places are those of the corner in the picture. */
function storedAt(comp: GraphicCompBody, layer: GraphicLayer, path: string): Stored {
  const isPlace = path === POSITION[0]
  return {
    keys: keysAt(layer, path),
    courses: layerPropertyAt(layer, path)!.courses,
    along: isPlace ? sizeKeysOf(layer) : [],
    at(time) {
      const t = snapTicksToFrame(layer.inPoint + secondsToTicks(time), comp.fps)
      const { x, y } = layerBoxAt(comp, layer, t, layer.inPoint)
      return isPlace ? [x, y] : numbersOf(layerValueAt(layer, path, t))
    },
  }
}

/** What a number is by now, in seconds from the layer's start. */
export function numberAt(comp: GraphicCompBody, layer: GraphicLayer, property: Property, time: number) {
  const target = targetOf(layer, property)
  return target && storedAt(comp, layer, target[0]).at(time)[target[1].indexOf(property)]
}

/** Whether a field of a shape's description has keyframes. */
export function isMoving(layer: GraphicLayer, field: string) {
  const target = targetOf(layer, SHAPE_PROPERTY_ALIASES[field] ?? (field as Property))
  return target !== null && layerPropertyAt(layer, target[0])!.keys.length > 0
}

/** Puts moves into what a layer keeps at a path; `before` is how it was until its size changed. */
function keyMoves(
  runner: GraphicEditRunner,
  layerId: string,
  [path, names]: Target,
  moves: Parameters<typeof moved>[2],
  before = runner.layer(layerId),
) {
  const { comp } = runner
  const layer = runner.layer(layerId)
  const { num, den } = comp.fps
  const { keys, courses } = moved(
    storedAt(comp, before, path),
    names,
    moves,
    num / den,
    path === POSITION[0] ? sizeKeysOf(layer) : [],
  )
  const stops = keys.map(({ time, value, easing }) => {
    const t = runner.snap(layer.inPoint + secondsToTicks(time))
    const [x = 0, y = 0] = value
    const [w, h] = layerSizeAt(layer, t) ?? [0, 0]
    const place = () => positionForCentre(comp, layer, [x + w / 2, y + h / 2], layer.inPoint)
    return { t, v: path === POSITION[0] ? place() : names.length > 1 ? value : x, easing }
  })
  runner.run('prop.setKeys', { layerId, path, keys: stops, ...(names.length > 1 && { courses }) })
}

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

const isSize = ({ property }: ShapeAnimation) => property === 'width' || property === 'height'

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
  const targets = new Map<string, Target>()
  // A box that grows keeps its corner, and so moves its middle: sizes come first.
  for (const move of moves.toSorted((a, b) => Number(isSize(b)) - Number(isSize(a))))
    runner.attempt(`${label}.animations[${moves.indexOf(move)}]`, () => {
      addMissing(runner, layerId, move)
      const target = targetOf(runner.layer(layerId), move.property)
      if (!target) throw new Error(`die Ebene hat keine Eigenschaft für "${move.property}"`)
      for (const one of isSize(move) ? [target, POSITION] : [target]) targets.set(one[0], one)
    })
  const before = runner.layer(layerId)
  for (const target of targets.values())
    runner.attempt(`${label}: ${target[1].join(' and ')}`, () =>
      keyMoves(runner, layerId, target, moves, before),
    )
}
