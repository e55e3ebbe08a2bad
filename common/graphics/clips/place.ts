import { withoutStraights } from '@/common/motion'
import type { Keyframe, TimelineClip } from '@/common/project'
import { frameToTicks, ticksToFrame, ticksToSeconds } from '@/common/time'
import { mat3Decompose, mat3TransformPoint, mat3TransformVector } from '../evaluate/matrix'
import { layerWorldMatrix } from '../evaluate/transform'
import { isChanging, propertyValueAt } from '../keys/value'
import { findProperty } from '../model/tree'
import type { GraphicCompBody, GraphicLayer, Vec2 } from '../model/types'
import { textMiddle } from '../timeline/textLayer'
import { anchorAt } from './anchor'
import { keyframesOf, numberPart, type Span } from './keyframes'

type Part = [key: string, path: string, index: number, map?: (value: number) => number]

interface Placed {
  props: Record<string, number | boolean>
  keyframes: Record<string, Keyframe<number>[]>
}

const scaleParts = (isShape: boolean): Part[] =>
  isShape
    ? [
        ['scaleX', 'transform/scale', 0],
        ['scaleY', 'transform/scale', 1],
      ]
    : [['scale', 'transform/scale', 0, Math.abs]]

/** The point of a layer that its clip has in the middle. */
function middleOf(layer: GraphicLayer, type: TimelineClip['type'], t: number): Vec2 {
  if (type === 'shape') return anchorAt(layer, t)
  return type === 'text' ? textMiddle(layer, t) : [0, 0]
}

/** What lies at a clip's offset 0. */
function centreFor(comp: GraphicCompBody, layer: GraphicLayer, [mx, my]: Vec2, t: number): Vec2 {
  const [ax, ay] = anchorAt(layer, t)
  const [x, y] = mat3TransformVector(layerWorldMatrix(comp, layer.id, t), [ax - mx, ay - my])
  return [comp.width / 2 + x, comp.height / 2 + y]
}

/** Pixels by which a layer may turn and grow around another point than its clip does, and keep its own keyframes. */
const NEARLY = 10

/** Whether the middle of a layer goes another way than the layer's position. */
function swings(layer: GraphicLayer, [mx, my]: Vec2, t: number): boolean {
  const [x, y] = anchorAt(layer, t)
  const names = Math.hypot(x - mx, y - my) > NEARLY ? ['anchor', 'scale', 'rotation'] : ['anchor']
  const leaves = names.map((name) => findProperty(layer, `transform/${name}`))
  return Boolean(layer.parentId) || leaves.some((leaf) => leaf && isChanging(leaf))
}

type Pose = Record<string, number>

/** A place that is known frame by frame, as values and, where it changes, as the keyframes that show it. */
function sampled(poseAt: (t: number) => Pose, { start, end, fps }: Span): Placed {
  const poses = [{ time: 0, pose: poseAt(start) }]
  for (let frame = ticksToFrame(start, fps) + 1; frameToTicks(frame, fps) < end; frame++) {
    const t = frameToTicks(frame, fps)
    const pose = poseAt(t)
    // A matrix doesn't tell how often a layer has turned.
    const turn = poses.at(-1)!.pose.rotation! - pose.rotation!
    poses.push({
      time: ticksToSeconds(t - start),
      pose: { ...pose, rotation: pose.rotation! + 360 * Math.round(turn / 360) },
    })
  }
  const placed: Placed = { props: poses[0]!.pose, keyframes: {} }
  for (const key of Object.keys(placed.props)) {
    const way = withoutStraights(
      poses.map(({ time, pose }) => ({ time, value: pose[key]! })),
      0.05,
    )
    if (way.some(({ value }) => Math.abs(value - way[0]!.value) > 0.05))
      placed.keyframes[key] = way.map((place) => ({ ...place, easing: 'linear' }))
  }
  return placed
}

/** Where a layer lies, in the properties of a clip. Clips hang on nothing, so a parent's place is worked in. */
export function placeOf(
  comp: GraphicCompBody,
  layer: GraphicLayer,
  type: TimelineClip['type'],
  span: Span,
): Placed {
  const isShape = type === 'shape'
  const middle = middleOf(layer, type, span.start)
  const isSampled = swings(layer, middle, span.start)
  const [cx, cy] = isSampled ? [comp.width / 2, comp.height / 2] : centreFor(comp, layer, middle, span.start)
  const parts: Part[] = [
    ['opacity', 'transform/opacity', 0],
    ...(isSampled
      ? []
      : ([
          ['posX', 'transform/position', 0, (x) => x - cx],
          ['posY', 'transform/position', 1, (y) => y - cy],
          ['rotation', 'transform/rotation', 0],
          ...scaleParts(isShape),
        ] as Part[])),
  ]
  const placed: Placed = { props: {}, keyframes: {} }
  if (isSampled) {
    const poseAt = (t: number): Pose => {
      const world = layerWorldMatrix(comp, layer.id, t)
      const { sx, sy, rotationDeg: rotation } = mat3Decompose(world)
      const [x, y] = mat3TransformPoint(world, middle)
      const scale: Pose = isShape ? { scaleX: sx * 100, scaleY: sy * 100 } : { scale: sx * 100 }
      return { posX: x - cx, posY: y - cy, rotation, ...scale }
    }
    Object.assign(placed, sampled(poseAt, span))
    if (!isShape) placed.props.flipV = mat3Decompose(layerWorldMatrix(comp, layer.id, span.start)).sy < 0
  }
  for (const [key, path, index, map] of parts) {
    const leaf = findProperty(layer, path)
    if (!leaf) continue
    const numberOf = numberPart(index, map)
    placed.props[key] = numberOf(propertyValueAt(leaf, span.start))
    const keyframes = keyframesOf(leaf, span, numberOf)
    if (keyframes.some(({ value }) => value !== keyframes[0]!.value)) placed.keyframes[key] = keyframes
  }
  if (!isShape && !isSampled) {
    const [x, y] = (findProperty(layer, 'transform/scale')?.value ?? [100, 100]) as number[]
    Object.assign(placed.props, { flipH: x! < 0, flipV: y! < 0 })
  }
  return placed
}
