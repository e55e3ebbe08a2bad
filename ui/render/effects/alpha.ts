import type { CpuEffect, Pixels } from './types'

/** Multiplies colours by how opaque they are, or takes that back. */
function premultiply({ data }: Pixels, isBack = false) {
  for (let i = 0; i < data.length; i += 4) {
    const alpha = data[i + 3]!
    if (alpha === 255 || (isBack && alpha === 0)) continue
    const times = isBack ? 255 : alpha
    const by = isBack ? alpha : 255
    data[i] = (data[i]! * times) / by
    data[i + 1] = (data[i + 1]! * times) / by
    data[i + 2] = (data[i + 2]! * times) / by
  }
}

/** For effects that mix neighbours: without this the black of clear pixels darkens the edges of cut-outs. */
export const onPremultiplied =
  <Params>(effect: CpuEffect<Params>): CpuEffect<Params> =>
  (image, params, frame) => {
    premultiply(image)
    const out = effect(image, params, frame)
    premultiply(out, true)
    return out
  }

const NONE_YET = 0xffff

/** Gives each clear pixel the colour of the nearest one that can be seen; it stays clear. */
function spreadColours({ data, width, height }: Pixels) {
  const pixels = new Uint32Array(data.buffer, data.byteOffset, width * height)
  const steps = new Uint16Array(pixels.length)
  let isWhole = true
  for (let p = 0; p < steps.length; p++)
    if (data[p * 4 + 3] === 0) {
      steps[p] = NONE_YET
      isWhole = false
    }
  if (isWhole) return
  const take = (p: number, from: number) => {
    if (steps[from]! + 1 >= steps[p]!) return
    steps[p] = steps[from]! + 1
    pixels[p] = pixels[from]! & 0xffffff
  }
  const last = width - 1
  for (let y = 0, p = 0; y < height; y++)
    for (let x = 0; x < width; x++, p++) {
      if (x > 0) take(p, p - 1)
      if (y > 0) take(p, p - width)
    }
  for (let y = height - 1, p = pixels.length - 1; y >= 0; y--)
    for (let x = last; x >= 0; x--, p--) {
      if (x < last) take(p, p + 1)
      if (y < height - 1) take(p, p + width)
    }
}

/** For effects that look at neighbours' colours, or show what was clear: that is black without meaning it. */
export const onSpreadColours =
  <Params>(effect: CpuEffect<Params>): CpuEffect<Params> =>
  (image, params, frame) => {
    spreadColours(image)
    return effect(image, params, frame)
  }
