/*
 * Changes one existing graphic layer by a patch of fields at the playhead. The patch is laid over
 * the layer's present box and checked as one whole shape spec, so a lone field passes the same
 * check as a full description. After that a given number takes one of two ways: if it has
 * keyframes, its course is changed through changeMoves; otherwise a plain value is set at the
 * playhead. Paint and name come last, and a patch that leads to no action at all ends in an error
 * made of the gathered warnings.
 */
import { clamp, filterValues, isNumber, isRecord, pick } from '@/common/basics'
import {
  type GraphicLayer,
  layerValueAt,
  shapeBoxSizeAt,
  shapeBoxValueFor,
  shapeHandleTargets,
} from '@/common/graphics'
import { ticksToSeconds } from '@/common/time'
import { FIELDS, restingAt, valuesOf } from '../shapes/keyframes'
import { type ShapeSpec, validateShapeSpec, withLineColor } from '../shapes/spec'
import type { MoveProperty } from '../shapes/tables'
import type { Request } from './layerParts'
import { changeMoves, isMoving } from './moves'
import {
  COLOR_PATHS,
  gradientIn,
  graphicShapeKind,
  layerBoxAt,
  layerSizeAt,
  positionForCentre,
  sizesOf,
} from './place'
import type { GraphicEditRunner } from './runner'

/**
 * Carries a new layer size over to the parts that hold it: each part grows by the ratio of wanted
 * to present layer size, measured at the same time t.
 */
function resize(
  runner: GraphicEditRunner,
  layer: GraphicLayer,
  [w, h]: readonly [number, number],
  t: number,
) {
  if (layer.kind === 'text')
    throw new Error(
      'a text has no w and h — gfx_run_command prop.set with text/size makes it larger or smaller',
    )
  const [oldW, oldH] = layerSizeAt(runner.comp, layer, t) ?? []
  if (oldW === undefined || oldH === undefined) throw new Error('Diese Ebene hat keine Größe (w/h).')
  // A layer may have several such parts, and each gets its own value at the first of its paths.
  for (const part of sizesOf(layer)) {
    const isRound = part.mode === 'radius'
    // A part kept as a radius has one number for both sides. The caller fills a side that isn't
    // given from the present box, so w alone fails here too unless it equals the present h; the
    // tolerance only forgives float noise.
    if (isRound && Math.abs(w - h) > 1e-9)
      throw new Error(
        'Ein Stern oder Polygon ohne eigene Skalierungsgruppe lässt sich nur gleichmäßig skalieren (w = h).',
      )
    // All parts of a path grow alike.
    const [partW, partH] = shapeBoxSizeAt(layer, part, t)!
    // A layer 200 wide with a part 50 wide, asked for w = 300, gives that part 50 * 300 / 200 =
    // 75. Where the old side is 0 there is no ratio, so the part takes the wanted side itself.
    const size = [oldW ? (partW * w) / oldW : w, oldH ? (partH * h) / oldH : h] as const
    // A round part gets its new width for both sides, since its own box needn't be square even
    // when w = h.
    const value = shapeBoxValueFor(layer, part, size[0], size[isRound ? 0 : 1], t)
    runner.set(layer.id, part.paths[0]!, value, t)
  }
}

/**
 * Sets the fill at t and returns a warning for the caller to report, or null when it worked.
 */
function refill(
  runner: GraphicEditRunner,
  layer: GraphicLayer,
  { fill, fillOpacity }: ShapeSpec,
  t: number,
): string | null {
  const item = shapeHandleTargets(layer).fill
  const gradient = gradientIn(layer)
  // It would lie over the colour.
  if (gradient) runner.set(layer.id, `${gradient}/opacity`, 0, t)
  // Where there is a picture, nobody sees the colour below.
  const path = item ? `${item}/color` : layer.source?.image ? undefined : COLOR_PATHS[layer.kind]
  // Hiding works through the opacity of a fill item, so 'none' can't be met where a colour is kept
  // without such an item.
  if (!path || (!item && fill === 'none')) return 'fill: diese Ebene hat keine Füllung.'
  if (fill === 'none') runner.set(layer.id, `${item}/opacity`, 0, t)
  else {
    runner.set(layer.id, path, fill, t)
    // A fill hidden at opacity 0 would swallow the new colour, so it goes to 100 unless the patch
    // names an opacity. A fill at 40 with no opacity given stays at 40.
    if (item && (fillOpacity !== undefined || layerValueAt(layer, `${item}/opacity`, t) === 0))
      runner.set(layer.id, `${item}/opacity`, fillOpacity ?? 100, t)
  }
  return null
}

const TEXT_STROKE = { color: 'text/strokeColor', width: 'text/strokeWidth' }

/**
 * Changes the outline at t. Colour comes from the checked spec, while width and the wish for no
 * outline are read from the raw patch, because the spec can't tell a given width from a filled
 * one.
 */
function restroke(
  runner: GraphicEditRunner,
  layer: GraphicLayer,
  patch: unknown,
  spec: ShapeSpec,
  t: number,
) {
  const { stroke } = shapeHandleTargets(layer)
  const paths = stroke
    ? { color: `${stroke}/color`, width: `${stroke}/width` }
    : layer.kind === 'text' && TEXT_STROKE
  if (!paths) {
    if (spec.stroke) runner.warnings.push('stroke: this layer has no outline')
    return
  }
  // A stroke of null, or any other value that isn't a record, takes the outline away like the
  // colour 'none'. Only the width goes to 0, so the colour stays stored.
  if (!isRecord(patch) || patch.color === 'none') return runner.set(layer.id, paths.width, 0, t)
  if (patch.color !== undefined && spec.stroke) runner.set(layer.id, paths.color, spec.stroke.color, t)
  if (isNumber(patch.width)) runner.set(layer.id, paths.width, Math.max(0, patch.width), t)
  // A colour alone would not be seen on what has no outline yet.
  else if (spec.stroke && layerValueAt(layer, paths.width, t) === 0)
    runner.set(layer.id, paths.width, spec.stroke.width, t)
}

/** Changes what is given; a new size alone keeps the middle. */
export function updateGraphicLayer(
  runner: GraphicEditRunner,
  layerId: string,
  wanted: Request,
  playhead: number,
) {
  const { warnings } = runner
  const layer = runner.layer(layerId)
  // A keyframe outside of its time would never be seen.
  const t = clamp(playhead, layer.inPoint, layer.outPoint - runner.frame)
  // Everything below measures from the box at this clamped time, before any change is made.
  const box = layerBoxAt(runner.comp, layer, t)
  const isLine = layer.source?.shape && graphicShapeKind(layer) === 'line'
  const patch = isLine ? withLineColor(wanted) : wanted
  // Fields that aren't numbers drop out here and count as not given.
  const given: Partial<Record<(typeof FIELDS)[number], number>> = filterValues(pick(patch, FIELDS), isNumber)
  // The check needs a full shape, so present values fill the gaps and the patch overrides them. A
  // side of 0 is passed as 1, except for the height of a line, which is 0 when the line is level.
  const spec = validateShapeSpec(
    {
      shapeType: isLine ? 'line' : 'rectangle',
      x: box.x,
      y: box.y,
      w: box.w || 1,
      h: isLine ? box.h : box.h || 1,
      ...given,
      ...(patch.fill !== undefined && { fill: patch.fill }),
      ...(isRecord(patch.stroke) && { stroke: patch.stroke }),
    },
    { canvas: runner.comp },
    'patch',
    warnings,
  )
  // The warnings are moved into the error, not copied, so they aren't told twice.
  if (!spec) throw new Error(warnings.splice(0).join(' '))
  // A side that isn't given is read from the box and not from the spec, which may hold the 1 put
  // in for an empty side.
  const w = given.w === undefined ? box.w : spec.w
  const h = given.h === undefined ? box.h : spec.h
  const isGiven = (...names: (keyof typeof given)[]) => names.some((name) => given[name] !== undefined)
  // Width and height share one property in targetOf, so asking for w answers for both.
  const grows = isMoving(layer, 'w')
  if (isGiven('w', 'h') && !grows) resize(runner, layer, [w, h], t)
  // What moves keeps its way, around its new place or size.
  const isKept = (name: string) => isMoving(layer, name) || (grows && (name === 'x' || name === 'y'))
  // Only given fields that are kept as moves get here. With none, the list of properties is empty
  // and changeMoves runs nothing.
  const values = valuesOf(spec, (name) => isGiven(name) && isKept(name))
  const length = ticksToSeconds(layer.outPoint - layer.inPoint)
  const resting = restingAt(values, [length, runner.comp, { width: box.w, height: box.h }])
  changeMoves(runner, layerId, Object.keys(values) as MoveProperty[], resting, 'patch')
  if (isGiven('x', 'y') && !isKept('x')) {
    // The layer is placed by its centre: x = 10 with a width of 40 puts it at 30, using the new
    // width if one is given. An axis without a given place keeps its old centre, even if its side
    // changes.
    const centre = [
      given.x === undefined ? box.cx : spec.x + w / 2,
      given.y === undefined ? box.cy : spec.y + h / 2,
    ] as const
    runner.set(layerId, 'transform/position', positionForCentre(runner.comp, layer, centre, t), t)
  }
  const unfilled = patch.fill === undefined ? null : refill(runner, layer, spec, t)
  if (unfilled) warnings.push(unfilled)
  // Tested against undefined only, so that a null stroke gets through and removes the outline.
  if (patch.stroke !== undefined) restroke(runner, layer, patch.stroke, spec, t)
  for (const name of ['opacity', 'rotation'] as const)
    if (isGiven(name) && !isKept(name)) runner.set(layerId, `transform/${name}`, spec[name], t)
  if (typeof patch.name === 'string' && patch.name.trim())
    runner.run('layer.rename', { layerId, name: patch.name.trim().slice(0, 80) })
  for (const name of ['points', 'innerRatio', 'roundness', 'gradient'])
    if (patch[name] !== undefined)
      warnings.push(
        `${name} can't be changed here — gfx_run_command prop.set changes it, with the paths of list_graphic`,
      )
  // Warnings alone don't count as success: without an action they become the text of the error.
  if (runner.actions.length > 0) return
  warnings.push('nothing to change — give x, y, w, h, fill, stroke, opacity, rotation or name')
  throw new Error(warnings.splice(0).join('; '))
}
