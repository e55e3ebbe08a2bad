import { isRecord, recordIn } from '@/common/basics'
import {
  type BezierPath,
  BLEND_MODES,
  type GraphicCompBody,
  type GraphicLayer,
  layerPropertyAt,
  makeGraphicId,
  newShapeItemId,
  shapeHandleTargets,
} from '@/common/graphics'
import { SHAPE_TYPES } from '@/common/project'
import { ticksToSeconds } from '@/common/time'
import type { ShapeGradient } from '../shapes/gradient'
import { coversCanvas, hidesAll } from '../shapes/ground'
import { type ShapeSpec, validateShapeSpec } from '../shapes/spec'
import { choiceFrom } from '../tools/fields'
import { shapeGeometryFromSpec } from './geometry'
import { addExtras, type Request, setTiming, textOf } from './layerParts'
import { layerBoxAt } from './place'
import type { GraphicEditRunner } from './runner'

/** The group of a shape that holds its outline and its paints. */
function groupOf(runner: GraphicEditRunner, layerId: string): string {
  const { fill, stroke } = shapeHandleTargets(runner.layer(layerId))
  const group = /^(contents\/[^/]+)\/items\//.exec(fill ?? stroke ?? '')?.[1]
  if (!group) throw new Error('the shape has no group')
  return group
}

function addItem(runner: GraphicEditRunner, layerId: string, kind: string, index?: number): string {
  const parentPath = groupOf(runner, layerId)
  const itemId = newShapeItemId()
  runner.run('shape.item.add', {
    layerIds: [layerId],
    kind,
    parentPath,
    itemId,
    ...(index !== undefined && { index }),
  })
  return `${parentPath}/items/${itemId}`
}

function addSubpaths(runner: GraphicEditRunner, layerId: string, paths: readonly BezierPath[], t: number) {
  for (const path of paths) runner.set(layerId, `${addItem(runner, layerId, 'path', 0)}/path`, path, t)
}

/** From where to where a gradient runs, around the middle of the shape. */
function gradientEnds({ type, gradient }: ShapeGradient, w: number, h: number) {
  const { angle, cx = 50, cy = 50, r = 50 } = gradient
  if (type === 'radial') {
    const start = [(cx / 100 - 0.5) * w, (cy / 100 - 0.5) * h] as const
    return { start, end: [start[0] + (r / 100) * Math.max(w, h), start[1]] }
  }
  const turn = (angle * Math.PI) / 180
  const [x, y] = [(w / 2) * Math.cos(turn), (h / 2) * Math.sin(turn)]
  return { start: [-x, -y], end: [x, y] }
}

function applyGradient(runner: GraphicEditRunner, layerId: string, given: ShapeGradient, spec: ShapeSpec) {
  const { inPoint: t } = runner.layer(layerId)
  const { fill } = shapeHandleTargets(runner.layer(layerId))
  if (!fill) throw new Error('the shape has no fill to replace')
  const item = addItem(runner, layerId, 'gfill')
  const { start, end } = gradientEnds(given, spec.w, spec.h)
  const values = { type: given.type, start, end, stops: JSON.stringify(given.gradient.stops) }
  for (const [name, value] of Object.entries(values)) runner.set(layerId, `${item}/${name}`, value, t)
  runner.set(layerId, `${fill}/opacity`, 0, t)
}

function blendModeOf(request: Request, label: string, warnings: string[]) {
  const wanted = textOf(request, 'blendMode', 'blend', 'mode')
  if (!wanted) return 'normal'
  const ids = BLEND_MODES.map(({ id }) => id)
  const found = choiceFrom(wanted, ids, Object.fromEntries(BLEND_MODES.map(({ id, label }) => [label, id])))
  if (!found)
    warnings.push(`${label}: blendMode "${wanted}" is not one of: ${ids.join(', ')} — drawn as normal.`)
  return found ?? 'normal'
}

function drawShape(
  runner: GraphicEditRunner,
  layerId: string,
  spec: ShapeSpec,
  request: Request,
  label: string,
) {
  const { shape, size, isOpen, more } = shapeGeometryFromSpec(spec)
  const { stroke, fill, fillOpacity = 100 } = spec
  runner.run('layer.new.shape', {
    layerId,
    shape,
    size,
    position: [spec.x + spec.w / 2, spec.y + spec.h / 2],
    name: spec.name || SHAPE_TYPES[spec.shapeType].name,
    fill: fill === 'none' || isOpen ? { opacity: 0 } : { color: fill, opacity: fillOpacity },
    ...(stroke && { stroke: { color: stroke.color, width: stroke.width, opacity: 100 } }),
  })
  const t = setTiming(runner, layerId, request, spec.start, spec.duration)
  const line = shapeHandleTargets(runner.layer(layerId)).stroke
  if (line && stroke?.lineCap) runner.set(layerId, `${line}/cap`, stroke.lineCap, t)
  runner.set(layerId, 'transform/rotation', spec.rotation, t)
  runner.set(layerId, 'transform/opacity', spec.opacity, t)
  const mode = blendModeOf(request, label, runner.warnings)
  if (mode !== 'normal') runner.run('layer.blendMode', { layerId, mode })
  addSubpaths(runner, layerId, more, t)
}

/** Whether a layer is as large as the picture, as a ground is. */
export function isGround(layer: GraphicLayer, comp: GraphicCompBody) {
  const box = layerBoxAt(comp, layer, layer.inPoint)
  return layer.source?.shape?.type === 'rect' && coversCanvas({ shapeType: 'rectangle', ...box }, comp)
}

/** A ground that comes later lies below all that was there, but for earlier grounds. */
function putBelow(runner: GraphicEditRunner, layerId: string) {
  const { layers } = runner.comp
  const lowest = layers.findLastIndex((layer) => layer.id !== layerId && !isGround(layer, runner.comp))
  if (lowest > 0) runner.run('layer.reorder', { layerId, toIndex: lowest })
}

/** Whether something fades, at least for a while. */
const fades = (layer: GraphicLayer) =>
  layerPropertyAt(layer, 'transform/opacity')!.keys.some(({ v }, index) => index > 0 && Number(v) < 100)

/** Draws shapes, each on a layer above the ones before; one that is refused leaves nothing behind. */
export function addShapeLayers(runner: GraphicEditRunner, shapes: unknown): string[] {
  const list: unknown[] = Array.isArray(shapes) ? shapes : [shapes]
  return list.flatMap((entry, index) => {
    const label = `shapes[${index}]`
    const request = recordIn(entry)
    const { width, height, duration } = runner.comp
    const spec = validateShapeSpec(
      isRecord(entry) ? { ...entry, animations: [] } : entry,
      { canvas: { width, height }, docDuration: ticksToSeconds(duration) },
      label,
      runner.warnings,
    )
    const layerId = makeGraphicId('layer')
    const isFirst = runner.actions.length === 0
    if (!spec || !runner.attempt(label, () => drawShape(runner, layerId, spec, request, label))) return []
    const { gradient } = spec
    if (gradient) runner.attempt(`${label}.gradient`, () => applyGradient(runner, layerId, gradient, spec))
    const { x, y } = layerBoxAt(runner.comp, runner.layer(layerId), runner.layer(layerId).inPoint)
    // Moves name the box that was asked for; what is drawn in it can be smaller, or begin elsewhere.
    addExtras(runner, layerId, request, label, { x: x - spec.x, y: y - spec.y })
    if (isFirst && hidesAll(spec, runner.comp) && !fades(runner.layer(layerId))) putBelow(runner, layerId)
    return [layerId]
  })
}
