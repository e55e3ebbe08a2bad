import type { Size } from '@/common/geometry'
import { IDENTITY, type Mat4, multiplyMat4 } from '@/common/space'
import { matrixOfText } from './transformMatrix'

/**
 * One of the steps that bring a layer from the middle of the frame to its place, the outermost first. Whoever draws
 * without a page and doesn't know a step leaves the clip to the page, and nothing is lost.
 */
export type PlaceStep =
  /** Pixels of the frame. */
  | { move: readonly [x: number, y: number] }
  /** Factors, negative for mirrored clips. */
  | { scale: readonly [x: number, y: number] }
  /** Degrees. */
  | { turn: number }
  /** Whatever else a style sheet knows. */
  | { other: string }

function textOf(step: PlaceStep): string {
  if ('move' in step) return `translate(${step.move[0]}px, ${step.move[1]}px)`
  if ('scale' in step) return `scale(${step.scale[0]}, ${step.scale[1]})`
  return 'turn' in step ? `rotate(${step.turn}deg)` : step.other
}

/** For the style of an element that turns around its middle. */
export const transformText = (steps: readonly PlaceStep[]): string =>
  steps.map(textOf).filter(Boolean).join(' ')

export interface FlatPlace {
  x: number
  y: number
  scaleX: number
  scaleY: number
  /** Degrees, before it is scaled. */
  rotation: number
}

/** The same as one move, one scale and one turn; null where there is more to it. */
export function flatPlaceOf(steps: readonly PlaceStep[]): FlatPlace | null {
  const place: FlatPlace = { x: 0, y: 0, scaleX: 1, scaleY: 1, rotation: 0 }
  for (const step of steps) {
    if ('other' in step) {
      if (step.other) return null
    } else if ('turn' in step) place.rotation += step.turn
    else if ('scale' in step) {
      const [x, y] = step.scale
      // What is turned and then stretched slants; what is mirrored turns the other way.
      if (place.rotation && Math.abs(x) !== Math.abs(y)) return null
      if (place.rotation && x !== y) place.rotation *= -1
      place.scaleX *= x
      place.scaleY *= y
    } else {
      const angle = (place.rotation * Math.PI) / 180
      const [x, y] = step.move
      const [cos, sin] = angle ? [Math.cos(angle), Math.sin(angle)] : [1, 0]
      place.x += place.scaleX * (x * cos - y * sin)
      place.y += place.scaleY * (x * sin + y * cos)
    }
  }
  return place
}

/** The same as a matrix around the frame's middle, also for clips in space; null where numbers can't say it. */
export const matrixOf = (steps: readonly PlaceStep[], frame: Size): Mat4 | null =>
  steps.reduce<Mat4 | null>((matrix, step) => {
    const next = matrix && matrixOfText(textOf(step), frame)
    return next && multiplyMat4(matrix, next)
  }, IDENTITY)
