/*
 * Turns a selection of layers and an align or distribute choice into new layer positions, or into
 * a reason why it can't be done. Boxes are measured in composition pixels, each gets a shift
 * there, and the shift is then carried into the space of the layer's parent, where positions are
 * stored. Nothing is changed here: callers get the refusal text or the list of values.
 */
import { mean } from '@/common/basics'
import { type Bounds, toEqualGaps } from '@/common/geometry'
import {
  boundsThrough,
  type CompFrame,
  findLayer,
  findProperty,
  type GraphicCompBody,
  type GraphicLayer,
  layerTransformAt,
  layerWorldMatrix,
  lineageOf,
  mat3InvertAffine,
  mat3TransformVector,
  REFUSALS,
  type TextMeasurer,
  unionBox,
  type Vec2,
} from '@/common/graphics'
import { layerHitBounds } from '../hit'

export type AlignOperation =
  'left' | 'hcenter' | 'right' | 'top' | 'vcenter' | 'bottom' | 'hdistribute' | 'vdistribute'

export type AlignTarget = 'comp' | 'selection'

interface LayerBox extends Bounds {
  id: string
}

const FEWEST_TO_DISTRIBUTE = 3
const FEWEST_TO_ALIGN = 2

/** Nobody would see what a key before a layer's beginning or after its end does to its way. */
const isUnseenWay = (layer: GraphicLayer, time: number) =>
  (time < layer.inPoint || layer.outPoint <= time) &&
  Boolean(findProperty(layer, 'transform/position')?.keys.length)

/**
 * Fixed layers get no new position, but their boxes still count when the common edge or the gaps
 * are worked out.
 */
const isFixed = (layer: GraphicLayer, time: number) => layer.switches.locked || isUnseenWay(layer, time)

export function refusalToAlign(
  layers: readonly GraphicLayer[],
  operation: AlignOperation,
  target: AlignTarget,
  time: number,
): string | null {
  // Has to come first, because every() is true for an empty list and would report locked layers.
  if (layers.length === 0) return 'Keine Ebene ausgewählt'
  if (layers.every(({ switches }) => switches.locked)) return REFUSALS.locked
  if (layers.every((layer) => isFixed(layer, time))) return 'An der Abspielposition nicht zu sehen'
  // Distributing needs three even against the composition; aligning one layer works only there,
  // since alone in a selection it would meet itself.
  const fewest = operation.endsWith('distribute')
    ? FEWEST_TO_DISTRIBUTE
    : target === 'selection'
      ? FEWEST_TO_ALIGN
      : 1
  return layers.length < fewest ? `Mindestens ${fewest} Ebenen auswählen` : null
}

/** Which sides come together; of two, what lies in the middle between them. */
const MEETING: Readonly<Record<Exclude<AlignOperation, 'hdistribute' | 'vdistribute'>, (keyof Bounds)[]>> = {
  left: ['x0'],
  hcenter: ['x0', 'x1'],
  right: ['x1'],
  top: ['y0'],
  vcenter: ['y0', 'y1'],
  bottom: ['y1'],
}

/** How far each box has to move. */
export function alignDeltas(
  boxes: readonly LayerBox[],
  operation: AlignOperation,
  frame?: Bounds | null,
): Map<string, Vec2> {
  if (operation === 'hdistribute' || operation === 'vdistribute') {
    const isAcross = operation === 'hdistribute'
    const spans = boxes.map(
      ({ id, x0, x1, y0, y1 }) => [id, isAcross ? { low: x0, high: x1 } : { low: y0, high: y1 }] as const,
    )
    return new Map([...toEqualGaps(spans)].map(([id, way]) => [id, isAcross ? [way, 0] : [0, way]]))
  }
  // Null only without a frame and without boxes, and then way is never called.
  const to = frame ?? boxes.reduce<Bounds | null>((all, box) => unionBox(all, box), null)!
  const sides = MEETING[operation]
  const way = (box: Bounds): Vec2 => {
    // For hcenter in a frame from 0 to 1920, a box from 100 to 300 has to go 960 - 200 = 760 to
    // the right.
    const by = mean(sides.map((side) => to[side])) - mean(sides.map((side) => box[side]))
    return sides[0]!.startsWith('x') ? [by, 0] : [0, by]
  }
  return new Map(boxes.map((box) => [box.id, way(box)]))
}

const boxesOf = ({ layers }: CompFrame, ids: readonly string[], measure?: TextMeasurer): LayerBox[] =>
  ids.flatMap((id) => {
    const shown = layers.find((layer) => layer.id === id)
    const box = shown && layerHitBounds(shown.source, measure)
    return box ? { id, ...boundsThrough(shown.world, box) } : []
  })

/** Composition pixels that nobody sees. */
const LEAST_WAY = 1e-6

/** The new positions of all layers that have to move by themselves; those on a moved parent come along. */
export function alignPositionChanges(
  comp: GraphicCompBody,
  frame: CompFrame,
  selectedIds: readonly string[],
  operation: AlignOperation,
  target: AlignTarget,
  time: number,
  measure?: TextMeasurer,
): { layerId: string; value: Vec2 }[] {
  const whole = { x0: 0, y0: 0, x1: comp.width, y1: comp.height }
  const deltas = alignDeltas(
    boxesOf(frame, selectedIds, measure),
    operation,
    target === 'comp' ? whole : null,
  )
  // Undefined for a fixed layer, so that it neither moves by itself nor counts as a parent that
  // carries others.
  const ownDelta = (id: string) => {
    const layer = findLayer(comp, id)
    return layer && !isFixed(layer, time) ? deltas.get(id) : undefined
  }
  // Takes one ancestor's shift and no sum, because each delta is already the full way in the
  // composition. A delta of [0, 0] is truthy and ends the search too.
  const carriedBy = (layerId: string): Vec2 => {
    const [, ...parents] = lineageOf(comp, layerId)
    return parents.map(({ id }) => ownDelta(id)).find(Boolean) ?? [0, 0]
  }
  return comp.layers.flatMap((layer) => {
    const delta = ownDelta(layer.id)
    if (!delta) return []
    const carried = carriedBy(layer.id)
    const rest: Vec2 = [delta[0] - carried[0], delta[1] - carried[1]]
    if (Math.hypot(...rest) < LEAST_WAY) return []
    // The rest is in composition pixels, the position in the parent's. Under a parent at 200 %, a
    // rest of 20 adds 10 to the position; without an inverse the layer stays where it is.
    const inverse = mat3InvertAffine(layerWorldMatrix(comp, layer.parentId, time))
    if (!inverse) return []
    const [dx, dy] = mat3TransformVector(inverse, rest)
    const [x, y] = layerTransformAt(layer, time).position
    return { layerId: layer.id, value: [x + dx, y + dy] as Vec2 }
  })
}
