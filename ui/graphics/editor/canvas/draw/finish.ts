/*
 * Turns finished drawings into commands on the composition. A shape or path first tries to join
 * the single selected layer, converted into that layer's space, and becomes a new layer if this is
 * not possible; a mask needs a selected layer. Every command is put to `can` before `run`, and a
 * shape or path that was placed switches the tool back to select.
 */
import {
  type BezierPath,
  findLayer,
  type GraphicLayer,
  layerWorldMatrix,
  type Mat3,
  mat3InvertAffine,
  mat3TransformPoint,
  nextLayerName,
  transformPath,
} from '@/common/graphics'
import { graphicViewStore } from '../../view'
import type { Stage } from '../stage'
import { type DrawnShape, drawnPathParams, drawnShapeParams, type ShapeDragKind } from './drawnShape'
import type { ShapeReport } from './ShapeDragTool'

interface Target {
  layer: GraphicLayer
  /** From the composition into the layer. */
  inverse: Mat3
}

/** The one layer that is selected, if things can be placed in it. */
function selectedTarget({ comp, time }: Stage): Target | null {
  const { selectedLayerIds } = graphicViewStore.get()
  const layer = selectedLayerIds.length === 1 ? findLayer(comp, selectedLayerIds[0]) : null
  // A layer whose matrix has no inverse, such as one scaled to zero, cannot take a drawing and
  // counts as no target.
  const inverse = layer && mat3InvertAffine(layerWorldMatrix(comp, layer.id, time))
  return layer && inverse ? { layer, inverse } : null
}

/** Whether the sides of a box in the picture are those of a box in the layer. */
function keepsBoxes({ inverse: [a, b, , d, e] }: Target) {
  // Compared relative to the other entry, so that the layer's scale does not matter. Turns by 0 or
  // 90 degrees pass; at 30 degrees the entries are about 0.87 and 0.5, and the box would lie
  // askew.
  const isNothing = (one: number, other: number) => Math.abs(one) < 1e-6 * Math.abs(other)
  return (isNothing(b, a) && isNothing(d, e)) || (isNothing(a, b) && isNothing(e, d))
}

/**
 * The out point is exclusive: a layer that ends at two seconds is no longer seen at exactly two.
 */
const isSeen = ({ switches, inPoint, outPoint }: GraphicLayer, time: number) =>
  switches.visible && inPoint <= time && time < outPoint

/** Adds a drawing to the selected shape layer; answers whether it did. */
function drawIntoSelection(stage: Stage, alt: boolean, drawing: (inverse: Mat3) => DrawnShape): boolean {
  const target = alt ? null : selectedTarget(stage)
  if (target?.layer.kind !== 'shape' || target.layer.switches.locked) return false
  if (!isSeen(target.layer, stage.time)) return false
  const { compId, can, run } = stage
  const params = { compId, layerId: target.layer.id, ...drawing(target.inverse) }
  // Any answer but true is a refusal; the caller then makes a new layer.
  if (can('shape.addDrawn', params) !== true) return false
  run('shape.addDrawn', params)
  graphicViewStore.set({ tool: 'select' })
  return true
}

function drawNewLayer({ comp, compId, can, run }: Stage, drawn: DrawnShape, baseName: string) {
  const name = nextLayerName(comp, baseName, ({ source }) => source?.shape?.type === drawn.shape.type)
  const params = { compId, name, ...drawn }
  if (can('layer.new.shape', params) !== true) return
  run('layer.new.shape', params)
  graphicViewStore.set({ tool: 'select' })
}

export function finishShape(
  stage: Stage,
  tool: ShapeDragKind,
  drawn: DrawnShape,
  baseName: string,
  { start, end, alt, ...report }: ShapeReport,
) {
  const target = selectedTarget(stage)
  // A box cannot be kept as a box in a layer that is turned askew. A line can, since its two ends
  // are converted one by one.
  const needsOwnLayer = alt || (tool !== 'line' && target !== null && !keepsBoxes(target))
  // Worked out again from the converted ends, so a mere click gets its default size in the layer's
  // pixels: in a layer at 50 percent, 200 shows as 100.
  const isInside = drawIntoSelection(stage, needsOwnLayer, (inverse) =>
    drawnShapeParams(tool, mat3TransformPoint(inverse, start), mat3TransformPoint(inverse, end), report),
  )
  if (!isInside) drawNewLayer(stage, drawn, baseName)
}

export function finishPath(stage: Stage, path: BezierPath, alt: boolean) {
  if (!drawIntoSelection(stage, alt, (inverse) => drawnPathParams(transformPath(path, inverse))))
    drawNewLayer(stage, drawnPathParams(path), 'Pfad')
}

export function finishMask(stage: Stage, path: BezierPath) {
  const target = selectedTarget(stage)
  // A mask has no layer of its own to fall back on, so without a target the path is dropped.
  if (!target) return
  const { compId, can, run } = stage
  const params = { compId, layerId: target.layer.id, path: transformPath(path, target.inverse) }
  if (can('mask.add', params) === true) run('mask.add', params)
}
