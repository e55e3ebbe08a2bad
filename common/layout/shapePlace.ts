import { type MotionPathPoint, shapePropsOf } from '@/common/graphics'
import { clipProperty, type Point } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { clipTimeOf } from './property'
import type { PlaceStep } from './steps'

/** What a property is set to, whether it is a plain one or lies inside of a record. */
export function storedNumber({ props = {} }: Pick<ActiveClip, 'props'>, property: string): number {
  const own = props[property]
  const nested = property
    .split('.')
    .reduce<unknown>((record, key) => (record as Record<string, unknown> | undefined)?.[key], props)
  const value = Number(own ?? nested ?? clipProperty(property)?.initial ?? 0)
  return Number.isFinite(value) ? value : 0
}

const bezier = (points: readonly number[], t: number) => {
  const s = 1 - t
  const [a, b, c, d] = points as [number, number, number, number]
  return s ** 3 * a + 3 * s * s * t * b + 3 * s * t * t * c + t ** 3 * d
}

/** Where a line of points leads after a share of the clip's length. */
function motionPathPlace(path: readonly MotionPathPoint[], share: number): Point {
  const found = path.findIndex((point, i) => i > 0 && share >= path[i - 1]!.time && share <= point.time)
  const next = found < 0 ? path.length - 1 : found
  const [from, to] = [path[next - 1]!, path[next]!]
  const span = to.time - from.time
  const part = span > 0 ? Math.min(1, Math.max(0, (share - from.time) / span)) : 0
  const isCurved = from.outX !== undefined && to.inX !== undefined
  const at = (axis: 'x' | 'y', out: number | undefined, into: number | undefined) =>
    isCurved
      ? bezier([from[axis], out ?? from[axis], into ?? to[axis], to[axis]], part)
      : from[axis] + (to[axis] - from[axis]) * part
  return { x: at('x', from.outX, to.inX), y: at('y', from.outY, to.inY) }
}

/** Where a shape stands that follows a line of its own. */
export function followedPlace(clip: ActiveClip): { posX: number; posY: number } | null {
  const { motionPath } = shapePropsOf(clip)
  if (clip.type !== 'shape' || !Array.isArray(motionPath) || motionPath.length < 2) return null
  const { headStart, length } = clip.props?.titleRun ?? { headStart: 0, length: clip.duration }
  const { x, y } = motionPathPlace(motionPath, length > 0 ? (headStart + clipTimeOf(clip)) / length : 0)
  return { posX: x, posY: y }
}

export interface Pose {
  x: number
  y: number
  /** Factors, negative for mirrored clips. */
  scaleX: number
  scaleY: number
  /** Degrees. */
  turn: number
}

/** Shapes can also be stretched and lean, around a point of their own. */
export function shapeSteps(
  clip: ActiveClip,
  pose: Pose,
  offsets: Readonly<Record<string, number>> = {},
  /** How many times as many pixels the frame has as one in HD. */
  finer = 1,
): PlaceStep[] {
  const { enable3D } = clip.props ?? {}
  const at = (name: string) =>
    Number(clip.props?.[name] ?? clipProperty(name)?.initial ?? 0) + (offsets[name] ?? 0)
  const [x, y, skew] = [at('anchorX'), at('anchorY'), at('skew')]
  const scale: PlaceStep = { scale: [(pose.scaleX * at('scaleX')) / 100, (pose.scaleY * at('scaleY')) / 100] }
  const turn: PlaceStep = { turn: pose.turn }
  const [there, back]: PlaceStep[][] = x || y ? [[{ move: [x, y] }], [{ move: [-x, -y] }]] : [[], []]
  const lean: PlaceStep[] = skew ? [{ other: `skew(${skew}deg)` }] : []
  const steps: PlaceStep[] =
    clip.enable3D || enable3D
      ? [
          {
            other: `perspective(${800 * finer}px) translate3d(${pose.x}px, ${pose.y}px, ${at('translateZ')}px)`,
          },
          ...there!,
          { other: `rotateX(${at('rotationX')}deg) rotateY(${at('rotationY')}deg)` },
          turn,
          scale,
        ]
      : [{ move: [pose.x, pose.y] }, ...there!, turn, scale]
  return [...steps, ...lean, ...back!]
}
