import { layerPropertyAt } from '@/common/graphics'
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
  hold: (p) => (p < 1 ? 0 : 1),
}

export const easeAt = (easing: string, p: number) =>
  (Object.hasOwn(EASE, easing) ? EASE[easing]! : EASE['ease-in-out']!)(p)

/** Where moves that follow each other have brought a value by a time. */
function moveValueAt(moves: readonly LayerMove[], time: number, base: number): number {
  const ordered = moves.toSorted((a, b) => a.start - b.start)
  let value = ordered[0]?.from ?? base
  for (const { start, duration, from, to, easing } of ordered) {
    if (time < start) return value
    if (time <= start + duration) {
      const p = duration > 0 ? (time - start) / duration : 1
      return from + (to - from) * easeAt(easing, p)
    }
    value = to
  }
  return value
}

const MOST_FRAMES = 10_000

/** Moves to the side and up that don't go in step share one position: it gets a keyframe on every frame. */
export function bakePositionMoves(
  runner: GraphicEditRunner,
  layerId: string,
  moves: readonly ShapeAnimation[],
) {
  const { inPoint } = runner.layer(layerId)
  const along = (axis: 'x' | 'y') => moves.filter(({ property }) => property === axis)
  const [xMoves, yMoves] = [along('x'), along('y')]
  const at = (seconds: number) => runner.snap(inPoint + secondsToTicks(seconds))
  const first = at(Math.min(...moves.map(({ start }) => start)))
  const last = at(Math.max(...moves.map(({ start, duration }) => start + duration)))
  if ((last - first) / runner.frame > MOST_FRAMES)
    throw new Error(
      'x and y moves with times of their own are too long — give them the same start and duration',
    )
  const keys = () => layerPropertyAt(runner.layer(layerId), POSITION)?.keys ?? []
  if (keys().length === 0) runner.run('prop.toggleAnimated', { layerId, path: POSITION, t: first })
  for (let t = first; t <= last + 1; t = runner.snap(t + runner.frame)) {
    const layer = runner.layer(layerId)
    const box = layerBoxAt(runner.comp, layer, t)
    const time = ticksToSeconds(t - inPoint)
    const x = xMoves.length > 0 ? moveValueAt(xMoves, time, box.x) : box.x
    const y = yMoves.length > 0 ? moveValueAt(yMoves, time, box.y) : box.y
    const centre = [x + box.w / 2, y + box.h / 2] as const
    runner.set(layerId, POSITION, positionForCentre(runner.comp, layer, centre, t), t)
  }
  const keyRefs = keys()
    .filter(({ t }) => t >= first && t <= last + 1)
    .map(({ id: keyId }) => ({ layerId, path: POSITION, keyId }))
  runner.run('keys.setInterp', { keyRefs, in: 'linear', out: 'linear' })
}
