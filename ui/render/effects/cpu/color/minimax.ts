import { clamp, copyPixels } from '../../pixels'
import type { Pixels } from '../../types'

const CHANNELS: Record<string, number[]> = { rgb: [0, 1, 2], red: [0], green: [1], blue: [2], alpha: [3] }

const PASSES: Record<string, ('min' | 'max')[]> = {
  min: ['min'],
  max: ['max'],
  'min-then-max': ['min', 'max'],
  'max-then-min': ['max', 'min'],
}

/** Lets light or dark spots grow: each pixel takes the outermost value in a square around it. */
export function applyMinimax(
  image: Pixels,
  { operation, radius, channel }: { operation: string; radius: number; channel: string },
): Pixels {
  const reach = Math.round(radius)
  if (reach < 1) return image
  const { width, height } = image
  let current = image
  for (const pass of PASSES[operation] ?? ['max']) {
    const pick = pass === 'min' ? Math.min : Math.max
    for (const [along, across, step, stride] of [
      [width, height, 1, width],
      [height, width, width, 1],
    ] as const) {
      const out = copyPixels(current)
      for (const c of CHANNELS[channel] ?? CHANNELS.rgb!)
        for (let line = 0; line < across; line++)
          for (let i = 0; i < along; i++) {
            const at = (place: number) => (line * stride + clamp(place, 0, along - 1) * step) * 4 + c
            let value = current.data[at(i)]!
            for (let near = i - reach; near <= i + reach; near++) value = pick(value, current.data[at(near)]!)
            out.data[at(i)] = value
          }
      current = out
    }
  }
  return current
}
