import { newPixels } from '../pixels'
import type { Pixels } from '../types'

/** Adds how much each pixel of a row stands out from its four neighbours at a distance; clear ones count nothing. */
function addEdges(
  { data, width, height }: Pixels,
  y: number,
  distance: number,
  share: number,
  edges: Float32Array,
) {
  const start = y * width * 4
  const up = -Math.min(distance, y) * width * 4
  const down = Math.min(distance, height - 1 - y) * width * 4
  for (let x = 0; x < width; x++) {
    const i = start + x * 4
    const left = i - Math.min(distance, x) * 4
    const right = i + Math.min(distance, width - 1 - x) * 4
    const above = i + up
    const below = i + down
    const a = data[left + 3]! * share
    const b = data[right + 3]! * share
    const c = data[above + 3]! * share
    const d = data[below + 3]! * share
    const all = a + b + c + d
    const to = x * 4
    edges[to]! += data[i]! * all - data[left]! * a - data[right]! * b - data[above]! * c - data[below]! * d
    edges[to + 1]! +=
      data[i + 1]! * all -
      data[left + 1]! * a -
      data[right + 1]! * b -
      data[above + 1]! * c -
      data[below + 1]! * d
    edges[to + 2]! +=
      data[i + 2]! * all -
      data[left + 2]! * a -
      data[right + 2]! * b -
      data[above + 2]! * c -
      data[below + 2]! * d
  }
}

/** A distance between two pixels counts a part of both. */
export function sharpened(image: Pixels, amount: number, radius: number): Pixels {
  const out = newPixels(image.width, image.height)
  const near = Math.floor(radius)
  const beyond = radius - near
  const edges = new Float32Array(image.width * 4)
  for (let y = 0, i = 0; y < image.height; y++) {
    edges.fill(0)
    if (near > 0) addEdges(image, y, near, (amount * (1 - beyond)) / 100 / 255, edges)
    if (beyond > 0) addEdges(image, y, near + 1, (amount * beyond) / 100 / 255, edges)
    for (let k = 0; k < edges.length; k++, i++) out.data[i] = image.data[i]! + edges[k]!
  }
  return out
}
