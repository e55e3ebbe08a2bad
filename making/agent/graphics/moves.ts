import {
  findShapeItem,
  type GraphicLayer,
  layerPropertyAt,
  layerValueAt,
  newShapeItemId,
  shapeContentsOutline,
  shapeHandleTargets,
  valuesEqual,
} from '@/common/graphics'
import { secondsToTicks } from '@/common/time'
import type { ShapeAnimation } from '../shapes'
import { layerBoxAt, positionForCentre } from './place'
import type { GraphicEditRunner } from './runner'

export const POSITION = 'transform/position'

/** Which part of a value moves: one number of a pair, both alike, or all of it. */
type Part = 0 | 1 | 'both' | 'whole'

export type LayerMove = Omit<ShapeAnimation, 'property'>

function valueAt(
  runner: GraphicEditRunner,
  layerId: string,
  path: string,
  part: Part,
  value: number,
  t: number,
) {
  const layer = runner.layer(layerId)
  if (part === 'both') return [value, value]
  const now = layerValueAt(layer, path, t)
  if (part === 'whole' || !Array.isArray(now)) return value
  if (path !== POSITION) return now.with(part, value)
  // Moves name the edges of the box.
  const { w, h, cx, cy } = layerBoxAt(runner.comp, layer, t)
  return positionForCentre(runner.comp, layer, part === 0 ? [value + w / 2, cy] : [cx, value + h / 2], t)
}

/** Takes away the keyframes under a move, and the end of the same move as it was before. */
function makeRoom(
  runner: GraphicEditRunner,
  layerId: string,
  path: string,
  [first, last]: readonly [number, number],
) {
  const keys = layerPropertyAt(runner.layer(layerId), path)?.keys ?? []
  const begun = keys.findIndex(({ t }) => t === first)
  const next = begun < 0 ? undefined : keys[begun + 1]
  const isReplaced = next && !valuesEqual(next.v, keys[begun]!.v)
  const gone = keys.filter((key) => (key.t > first && key.t <= last) || (isReplaced && key === next))
  if (gone.length > 0)
    runner.run('keys.delete', { keyRefs: gone.map(({ id: keyId }) => ({ layerId, path, keyId })) })
}

/** Two keyframes with the way between them. */
export function keyMove(
  runner: GraphicEditRunner,
  layerId: string,
  { from, to, start, duration, easing }: LayerMove,
  path: string,
  part: Part,
) {
  const { inPoint } = runner.layer(layerId)
  const first = runner.snap(inPoint + secondsToTicks(start))
  const last = Math.max(
    runner.snap(first + runner.frame),
    runner.snap(inPoint + secondsToTicks(start + duration)),
  )
  const keys = () => layerPropertyAt(runner.layer(layerId), path)?.keys ?? []
  const shape = (keyId: string, command: string, more: object) =>
    runner.run(command, { keyRefs: [{ layerId, path, keyId }], ...more })
  if (keys().length === 0) runner.run('prop.toggleAnimated', { layerId, path, t: first })
  else makeRoom(runner, layerId, path, [first, last])
  const jump = runner.snap(first - runner.frame)
  const [before, arrived] = [jump, first].map((t) => layerValueAt(runner.layer(layerId), path, t))
  const isJump =
    keys().some(({ t }) => t < first) &&
    !valuesEqual(arrived, valueAt(runner, layerId, path, part, from, first))
  if (isJump) {
    // What stands elsewhere by then jumps, in the last picture before.
    runner.set(layerId, path, before, jump)
    const held = keys().find(({ t }) => t === jump)
    if (held) shape(held.id, 'keys.setInterp', { out: 'hold' })
  }
  runner.set(layerId, path, valueAt(runner, layerId, path, part, from, first), first)
  runner.set(layerId, path, valueAt(runner, layerId, path, part, to, last), last)
  const [a, b] = [first, last].map((t) => keys().find((key) => key.t === t))
  if (!a || !b) throw new Error('Keyframes nicht gesetzt')
  if (easing === 'hold') return shape(a.id, 'keys.setInterp', { out: 'hold' })
  if (easing === 'linear') {
    shape(a.id, 'keys.setInterp', { out: 'linear' })
    return shape(b.id, 'keys.setInterp', { in: 'linear' })
  }
  if (easing !== 'ease-out') shape(a.id, 'keys.easyEase', { side: 'out' })
  if (easing !== 'ease-in') shape(b.id, 'keys.easyEase', { side: 'in' })
}

/** A stroke is drawn on by a trim of its own group; one that has none gets it. */
function trimPathOf(runner: GraphicEditRunner, layer: GraphicLayer): string | null {
  const { trim, stroke } = shapeHandleTargets(layer)
  if (trim || !stroke) return trim
  const { items } = shapeContentsOutline(layer)
  const parent = findShapeItem(items, (kind) => kind === 'stroke')?.parent
  const itemId = newShapeItemId()
  runner.run('shape.trim.add', {
    layerId: layer.id,
    itemId,
    copyGroupId: newShapeItemId(),
    ...(parent && { parentPath: parent.path }),
  })
  return parent ? `${parent.path}/items/${itemId}` : `contents/${itemId}`
}

type Target = readonly [path: string, part: Part]

function targetsOf(
  runner: GraphicEditRunner,
  layer: GraphicLayer,
  property: ShapeAnimation['property'],
): Target[] {
  const box = shapeHandleTargets(layer).box
  const size = (part: 0 | 1) =>
    box?.mode === 'size' || box?.mode === 'scale' ? box.paths.map((path) => [path, part] as const) : []
  const ending = (path: string | null, name: string) => (path ? [[`${path}/${name}`, 'whole'] as const] : [])
  switch (property) {
    case 'x':
      return [[POSITION, 0]]
    case 'y':
      return [[POSITION, 1]]
    case 'scale':
      return [['transform/scale', 'both']]
    case 'rotation':
    case 'opacity':
      return [[`transform/${property}`, 'whole']]
    case 'width':
      return size(0)
    case 'height':
      return size(1)
    case 'strokeWidth':
      return ending(shapeHandleTargets(layer).stroke, 'width')
    case 'trimEnd':
      return ending(trimPathOf(runner, layer), 'end')
  }
}

export function applyMove(runner: GraphicEditRunner, layerId: string, move: ShapeAnimation) {
  const targets = targetsOf(runner, runner.layer(layerId), move.property)
  const layer = runner.layer(layerId)
  if (targets.length === 0 || !targets.every(([path]) => layerPropertyAt(layer, path)))
    throw new Error(`die Ebene hat keine Eigenschaft für "${move.property}"`)
  for (const [path, part] of targets) keyMove(runner, layerId, move, path, part)
}
