import { isNumber } from '@/common/basics'
import { inOwnTime } from '../moves/course'
import { normalizeShapeAnimations } from '../shapes'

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
  return normalizeShapeAnimations(
    inOwnTime(isNumber(base.start) ? base.start : 0, layerMovesIn(request)),
    'rectangle',
    `${label}.animations`,
    warnings,
    (property) => (isNumber(base[property]) ? base[property] : null),
    length,
  )
}
