import type { CpuEffect, Pixels } from './types'

function premultiply({ data }: Pixels) {
  for (let i = 0; i < data.length; i += 4) {
    const alpha = data[i + 3]!
    if (alpha === 255) continue
    data[i] = (data[i]! * alpha) / 255
    data[i + 1] = (data[i + 1]! * alpha) / 255
    data[i + 2] = (data[i + 2]! * alpha) / 255
  }
}

function unpremultiply({ data }: Pixels) {
  for (let i = 0; i < data.length; i += 4) {
    const alpha = data[i + 3]!
    if (alpha === 255 || alpha === 0) continue
    data[i] = (data[i]! * 255) / alpha
    data[i + 1] = (data[i + 1]! * 255) / alpha
    data[i + 2] = (data[i + 2]! * 255) / alpha
  }
}

/** For effects that mix neighbours: without this the black of clear pixels darkens the edges of cut-outs. */
export function onPremultiplied<Params>(effect: CpuEffect<Params>): CpuEffect<Params> {
  return (image, params, frame) => {
    premultiply(image)
    const out = effect(image, params, frame)
    unpremultiply(out)
    return out
  }
}
