import {
  easingBetween,
  findShapeItem,
  type GraphicCompBody,
  type GraphicLayer,
  layerPropertyAt,
  layerValueAt,
  newShapeItemId,
  resolvedKeys,
  shapeContentsOutline,
  shapeHandleTargets,
} from '@/common/graphics'
import { secondsToTicks, snapTicksToFrame, ticksToSeconds } from '@/common/time'
import { inOwnTime } from '../moves/course'
import { moved, type Stored } from '../moves/courses'
import { normalizeShapeAnimations, SHAPE_PROPERTY_ALIASES, type ShapeAnimation } from '../shapes'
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
export function keyMoves(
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

/** A stroke is drawn on by a trim of its own group. */
function addTrim(runner: GraphicEditRunner, layer: GraphicLayer) {
  const { items } = shapeContentsOutline(layer)
  const parent = findShapeItem(items, (kind) => kind === 'stroke')?.parent
  runner.run('shape.trim.add', {
    layerId: layer.id,
    itemId: newShapeItemId(),
    copyGroupId: newShapeItemId(),
    ...(parent && { parentPath: parent.path }),
  })
}

type Request = Record<string, unknown>

const movesIn = ({ animations, keyframes }: Request): unknown[] => {
  const list = Array.isArray(animations) ? animations : keyframes
  return Array.isArray(list) ? list : []
}

const isBlur = (move: unknown): move is Request => (move as Request | null)?.property === 'blur'

/** Blurs are moves of an effect, not of the layer. */
export const blurMovesIn = (request: Request) => movesIn(request).filter(isBlur)

export const layerMovesIn = (request: Request) => movesIn(request).filter((move) => !isBlur(move))

const isSize = ({ property }: ShapeAnimation) => property === 'width' || property === 'height'

/** Gives a layer its moves; one that it can't make is told and stops no other. */
export function applyMoves(
  runner: GraphicEditRunner,
  layerId: string,
  moves: readonly ShapeAnimation[],
  label: string,
  warnings: string[],
) {
  const targets = new Map<string, Target>()
  const attempt = (name: string, work: () => void) => {
    const reason = runner.attempt(work)
    if (reason !== null) warnings.push(`${name}: ${reason}`)
  }
  // A box that grows keeps its corner, and so moves its middle: sizes come first.
  for (const move of moves.toSorted((a, b) => Number(isSize(b)) - Number(isSize(a))))
    attempt(`${label}.animations[${moves.indexOf(move)}]`, () => {
      const { trim, stroke } = shapeHandleTargets(runner.layer(layerId))
      if (move.property === 'trimEnd' && stroke && !trim) addTrim(runner, runner.layer(layerId))
      const target = targetOf(runner.layer(layerId), move.property)
      if (!target) throw new Error(`die Ebene hat keine Eigenschaft für "${move.property}"`)
      for (const one of isSize(move) ? [target, POSITION] : [target]) targets.set(one[0], one)
    })
  const before = runner.layer(layerId)
  for (const target of targets.values())
    attempt(`${label}: ${target[1].join(' and ')}`, () => keyMoves(runner, layerId, target, moves, before))
}

/** Reads the moves that a request has for a layer as it is now, and gives them to it. */
export function moveLayer(
  runner: GraphicEditRunner,
  layerId: string,
  request: Request,
  label: string,
  warnings: string[],
) {
  const layer = runner.layer(layerId)
  const [start, end] = [layer.inPoint, layer.outPoint].map(ticksToSeconds) as [number, number]
  const moves = normalizeShapeAnimations(
    inOwnTime(start, layerMovesIn(request)),
    graphicShapeKind(layer),
    `${label}.animations`,
    warnings,
    (property, time) => numberAt(runner.comp, layer, property, time),
    end - start,
  )
  applyMoves(runner, layerId, moves, label, warnings)
}
