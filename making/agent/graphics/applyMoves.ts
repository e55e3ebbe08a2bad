import { isNumber } from '@/common/basics'
import { layerPropertyAt } from '@/common/graphics'
import { inOwnTime } from '../moves/course'
import { type CurrentValue, normalizeShapeAnimations, type ShapeAnimation } from '../shapes'
import { bakePositionMoves } from './bake'
import { applyMove, POSITION } from './moves'
import { layerBoxAt } from './place'
import type { GraphicEditRunner } from './runner'

const isSize = ({ property }: ShapeAnimation) => property === 'width' || property === 'height'
const isPlace = ({ property }: ShapeAnimation) => property === 'x' || property === 'y'

/** Whether both ways have the same times, so that they can share their keyframes. */
function areInStep(moves: readonly ShapeAnimation[]): boolean {
  const timesOf = (axis: 'x' | 'y') =>
    moves
      .filter(({ property }) => property === axis)
      .map(({ start, duration, easing }) => `${start} ${duration} ${easing}`)
      .sort()
      .join('|')
  const [x, y] = [timesOf('x'), timesOf('y')]
  return x === '' || y === '' || x === y
}

const SIDES = { width: 'x', height: 'y' } as const

/** A box that grows keeps its corner: its middle moves along. */
function cornersKept(
  runner: GraphicEditRunner,
  layerId: string,
  moves: readonly ShapeAnimation[],
): ShapeAnimation[] {
  const layer = runner.layer(layerId)
  const box = layerBoxAt(runner.comp, layer, layer.inPoint)
  return moves.flatMap((move) => {
    const side = move.property === 'width' || move.property === 'height' ? SIDES[move.property] : null
    if (!side || moves.some(({ property }) => property === side)) return []
    return [{ ...move, property: side, from: box[side], to: box[side] }]
  })
}

/** Gives a layer its moves, each by itself: one that fails leaves nothing behind and stops no other. */
export function applyMoves(
  runner: GraphicEditRunner,
  layerId: string,
  given: readonly ShapeAnimation[],
  label: string,
  warnings: string[],
): number {
  const moves = [...given, ...cornersKept(runner, layerId, given)]
  // A box that grows moves its edges: sizes come first.
  const ordered = [...moves.filter(isSize), ...moves.filter((move) => !isSize(move))]
  const places = ordered.filter(isPlace)
  const isPlaced = (layerPropertyAt(runner.layer(layerId), POSITION)?.keys.length ?? 0) > 0
  const isTogether = places.length > 0 && (isPlaced || !areInStep(places))
  let applied = 0
  const attempt = (work: () => void, name: string, count: number) => {
    const reason = runner.attempt(work)
    if (reason === null) applied += count
    else warnings.push(`${name}: ${reason}`)
  }
  const single = isTogether ? ordered.filter((move) => !isPlace(move)) : ordered
  for (const move of single)
    attempt(() => applyMove(runner, layerId, move), `${label}.animations[${moves.indexOf(move)}]`, 1)
  if (isTogether)
    attempt(() => bakePositionMoves(runner, layerId, places), `${label}: position moves`, places.length)
  return applied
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

/** The moves of a layer that is no shape and lasts so many seconds. */
export function validateMoves(
  request: Request,
  base: Request,
  warnings: string[],
  label: string,
  length: number,
) {
  const usual: Readonly<Record<string, number>> = { scale: 100, opacity: 100, trimEnd: 100, strokeWidth: 4 }
  const own: CurrentValue = (property) => {
    const value = base[property]
    return isNumber(value) ? value : (usual[property] ?? 0)
  }
  return normalizeShapeAnimations(
    inOwnTime(isNumber(base.start) ? base.start : 0, layerMovesIn(request)),
    'rectangle',
    `${label}.animations`,
    warnings,
    own,
    length,
  )
}
