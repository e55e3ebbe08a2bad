import { clamp01 } from '@/common/basics'
import { layerPropertyAt, type Vec2 } from '@/common/graphics'
import { secondsToTicks, ticksToSeconds } from '@/common/time'
import type { ShapeAnimation } from '../shapes'
import { type LayerMove, POSITION } from './moves'
import { layerBoxAt, positionForCentre } from './place'
import type { GraphicEditRunner } from './runner'

const EASE: Readonly<Record<string, (p: number) => number>> = {
  linear: (p) => p,
  'ease-in': (p) => p ** 3,
  'ease-out': (p) => 1 - (1 - p) ** 3,
  'ease-in-out': (p) => (p < 0.5 ? 4 * p ** 3 : 1 - (2 - 2 * p) ** 3 / 2),
  // Times on frames come close to the end, not always to it.
  hold: (p) => (p < 1 - 1e-6 ? 0 : 1),
}

export const easeAt = (easing: string, p: number) =>
  (Object.hasOwn(EASE, easing) ? EASE[easing]! : EASE['ease-in-out']!)(p)

const ROUNDING_S = 1e-6

/** Where moves that follow each other have brought a value by a time. */
function moveValueAt(moves: readonly LayerMove[], time: number): number {
  const { start, duration, from, to, easing } =
    moves.findLast((move) => move.start <= time + ROUNDING_S) ?? moves[0]!
  const p = duration > 0 ? (time - start) / duration : 1
  return from + (to - from) * easeAt(easing, clamp01(p))
}

const MOST_FRAMES = 10_000

type Axis = 'x' | 'y'

/**
 * Moves to the side and up share one position. Where they don't go in step, or come one after the other, it gets a
 * keyframe on every frame: each way keeps its own course, and goes on where the other one moves.
 */
export function bakePositionMoves(
  runner: GraphicEditRunner,
  layerId: string,
  moves: readonly ShapeAnimation[],
) {
  const before = runner.layer(layerId)
  const { inPoint } = before
  const keys = () => layerPropertyAt(runner.layer(layerId), POSITION)?.keys ?? []
  const old = keys().map(({ t }) => t)
  const at = (seconds: number) => runner.snap(inPoint + secondsToTicks(seconds))
  const first = Math.min(...old, ...moves.map(({ start }) => at(start)))
  const last = Math.max(...old, ...moves.map(({ start, duration }) => at(start + duration)))
  if ((last - first) / runner.frame > MOST_FRAMES)
    throw new Error(
      'x and y moves with times of their own are too long — give them the same start and duration',
    )
  const oldAt = (t: number) => layerBoxAt(runner.comp, before, t)

  const courseOf = (axis: Axis) => {
    const own = moves.filter(({ property }) => property === axis).sort((a, b) => a.start - b.start)
    const end = at(Math.max(0, ...own.map(({ start, duration }) => start + duration)))
    // What moved this way before comes first and goes on later.
    const goesOn = old.some((t) => t > end && Math.abs(oldAt(t)[axis] - oldAt(end)[axis]) > 0.01)
    return (t: number) => {
      const isOwn = own.length > 0 && (t >= at(own[0]!.start) || old.length === 0) && (t <= end || !goesOn)
      return isOwn ? moveValueAt(own, ticksToSeconds(t - inPoint)) : oldAt(t)[axis]
    }
  }
  const [x, y] = [courseOf('x'), courseOf('y')]
  const places: [t: number, place: Vec2][] = []
  for (let t = first; t <= last + 1; t = runner.snap(t + runner.frame)) {
    const { w, h } = oldAt(t)
    places.push([t, positionForCentre(runner.comp, before, [x(t) + w / 2, y(t) + h / 2], t)])
  }
  if (old.length === 0) runner.run('prop.toggleAnimated', { layerId, path: POSITION, t: first })
  for (const [t, place] of places) runner.set(layerId, POSITION, place, t)
  const keyRefs = keys().map(({ id: keyId }) => ({ layerId, path: POSITION, keyId }))
  runner.run('keys.setInterp', { keyRefs, in: 'linear', out: 'linear' })
}
