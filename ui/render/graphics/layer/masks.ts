import { clamp01 } from '@/common/basics'
import type { EvaluatedMask, MaskMode } from '@/common/graphics'
import { MASK_OPERATIONS } from '../../masks'
import { canvasPath, cleared, context2d, type DrawContext, resetContext, type ScratchPool } from '../canvas'

/** The shape of a mask, grown or shrunk by its expansion, or all around it. */
function maskShape(mask: EvaluatedMask, base: DOMMatrix, pool: ScratchPool, width: number, height: number) {
  const canvas = pool.get('maskShape', width, height)
  const context = context2d(canvas)
  const path = canvasPath([mask.path])
  // An open outline is filled as if it were closed, so its missing edge moves too.
  path.closePath()
  context.fillStyle = context.strokeStyle = '#ffffff'
  context.setTransform(base)
  context.fill(path)
  if (mask.expansion !== 0) {
    context.globalCompositeOperation = mask.expansion > 0 ? 'source-over' : 'destination-out'
    context.lineWidth = 2 * Math.abs(mask.expansion)
    context.lineJoin = 'round'
    context.lineCap = 'round'
    context.stroke(path)
  }
  if (mask.inverted) {
    context.setTransform(1, 0, 0, 1, 0, 0)
    context.globalCompositeOperation = 'source-out'
    context.fillRect(0, 0, width, height)
  }
  resetContext(context)
  return canvas
}

/** Leaves of a drawn layer what its masks let through; `base` leads from the layer to its canvas. */
export function applyMasks(
  target: DrawContext,
  masks: readonly EvaluatedMask[],
  base: DOMMatrix,
  scale: number,
  pool: ScratchPool,
): void {
  const active = masks.filter(({ mode }) => mode !== 'none')
  if (active.length === 0) return
  const { width, height } = target.canvas
  const whole = pool.get('mask', width, height)
  const context = cleared(whole)
  // What takes away needs something to take from.
  if (active[0]!.mode !== 'add') {
    context.fillStyle = '#ffffff'
    context.fillRect(0, 0, width, height)
  }
  for (const mask of active) {
    const shape = maskShape(mask, base, pool, width, height)
    context.globalCompositeOperation = MASK_OPERATIONS[mask.mode as Exclude<MaskMode, 'none'>]
    context.globalAlpha = clamp01(mask.opacity / 100)
    context.filter = mask.feather > 0 ? `blur(${(mask.feather / 2) * scale}px)` : 'none'
    context.drawImage(shape, 0, 0)
    resetContext(context)
  }
  resetContext(target)
  target.globalCompositeOperation = 'destination-in'
  target.drawImage(whole, 0, 0)
  resetContext(target)
}
