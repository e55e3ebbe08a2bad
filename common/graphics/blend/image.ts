import { clamp01 } from '@/common/basics'
import type { BlendMode } from '../model/blendModes'
import { blendPixel, type Pixel, pixelSeed } from './pixel'

const premultiplied = (data: Uint8ClampedArray, i: number, opacity: number): Pixel => {
  const alpha = (data[i + 3]! / 255) * opacity
  return [(data[i]! / 255) * alpha, (data[i + 1]! / 255) * alpha, (data[i + 2]! / 255) * alpha, alpha]
}

/** Whether a mode changes pixels that the layer doesn't cover. */
export const cutsAround = (mode: BlendMode) => mode.startsWith('stencil')

/** Lays one picture over another of the same size; `indexOf` tells which pixel of the frame each is. */
export function compositeImage(
  target: Uint8ClampedArray,
  source: Uint8ClampedArray,
  mode: BlendMode,
  opacity: number,
  indexOf = (pixel: number) => pixel,
): void {
  const skipsEmpty = !cutsAround(mode)
  for (let i = 0; i < target.length; i += 4) {
    if (skipsEmpty && source[i + 3] === 0) continue
    const [r, g, b, a] = blendPixel(
      mode,
      premultiplied(source, i, opacity),
      premultiplied(target, i, 1),
      pixelSeed(indexOf(i / 4)),
    )
    const alpha = clamp01(a)
    target[i] = alpha > 0 ? Math.round((r / alpha) * 255) : 0
    target[i + 1] = alpha > 0 ? Math.round((g / alpha) * 255) : 0
    target[i + 2] = alpha > 0 ? Math.round((b / alpha) * 255) : 0
    target[i + 3] = Math.round(alpha * 255)
  }
}
