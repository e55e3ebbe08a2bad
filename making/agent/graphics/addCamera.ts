import { type GraphicLayer, makeGraphicId } from '@/common/graphics'
import { ticksToSeconds } from '@/common/time'
import { addMotionBlur, numberOf, type Request, setTiming, textOf } from './layerParts'
import { moveLayer } from './moves'
import type { GraphicEditRunner } from './runner'

/** The layers that a camera carries: those named, or all that hang on nothing yet. */
function carriedLayers({ comp: { layers }, warnings }: GraphicEditRunner, request: Request): GraphicLayer[] {
  const solid = layers.filter(({ kind }) => kind !== 'null')
  const named = (entry: unknown) => {
    const wanted = String(entry).toLowerCase()
    const found = solid.filter(({ id, name }) => id === entry || name?.toLowerCase() === wanted)
    if (found.length === 0) warnings.push(`camera: no layer named or numbered "${entry}"`)
    return found
  }
  const except = new Set(Array.isArray(request.except) ? request.except.flatMap(named) : [])
  // An earlier camera is carried with all that hangs on it.
  if (!Array.isArray(request.layers)) return layers.filter((layer) => !layer.parentId && !except.has(layer))
  return [...new Set(request.layers.flatMap(named))].filter((layer) => !except.has(layer))
}

/** A point that layers hang on: its moves pan and zoom them all. */
export function addCameraLayer(runner: GraphicEditRunner, request: Request): string {
  const { width, height, duration } = runner.comp
  const x = numberOf(request, 'x') ?? width / 2
  const y = numberOf(request, 'y') ?? height / 2
  const carried = carriedLayers(runner, request)
  const layerId = makeGraphicId('layer')
  runner.run('layer.new.null', { layerId, name: textOf(request, 'name') ?? 'Camera' })
  const t = setTiming(runner, layerId, {}, 0, ticksToSeconds(duration))
  runner.set(layerId, 'transform/position', [x, y], t)
  for (const { id } of carried)
    runner.attempt(`layer.parent.set (${id})`, () =>
      runner.run('layer.parent.set', { layerId: id, parentId: layerId }),
    )
  moveLayer(runner, layerId, request, 'camera')
  const ids = carried.map(({ id }) => id)
  addMotionBlur(runner, ids, request.motionBlur, 'camera')
  return layerId
}
