import { newPixels } from '../pixels'
import type { Pixels } from '../types'

/** Adds how much each pixel of a row stands out from its four neighbours at a distance; clear ones count nothing. */
function addEdges(
  pixels: Uint32Array,
  width: number,
  start: number,
  distance: number,
  share: number,
  edges: Float32Array,
) {
  const end = start + width - 1
  const above = Math.max(start - distance * width, 0)
  const below = Math.min(start + distance * width, pixels.length - width)
  for (let x = 0, to = 0; x < width; x++, to += 3) {
    const pixel = pixels[start + x]!
    const left = pixels[Math.max(start + x - distance, start)]!
    const right = pixels[Math.min(start + x + distance, end)]!
    const up = pixels[above + x]!
    const down = pixels[below + x]!
    const a = (left >>> 24) * share
    const b = (right >>> 24) * share
    const c = (up >>> 24) * share
    const d = (down >>> 24) * share
    const all = a + b + c + d
    edges[to]! +=
      (pixel & 255) * all - (left & 255) * a - (right & 255) * b - (up & 255) * c - (down & 255) * d
    edges[to + 1]! +=
      ((pixel >> 8) & 255) * all -
      ((left >> 8) & 255) * a -
      ((right >> 8) & 255) * b -
      ((up >> 8) & 255) * c -
      ((down >> 8) & 255) * d
    edges[to + 2]! +=
      ((pixel >> 16) & 255) * all -
      ((left >> 16) & 255) * a -
      ((right >> 16) & 255) * b -
      ((up >> 16) & 255) * c -
      ((down >> 16) & 255) * d
  }
}

/** A distance between two pixels counts a part of both. */
export function sharpened(image: Pixels, amount: number, radius: number): Pixels {
  const { width, height, data } = image
  const out = newPixels(width, height)
  const pixels = new Uint32Array(image.data.buffer, image.data.byteOffset, image.data.length / 4)
  const near = Math.floor(radius)
  const beyond = radius - near
  const edges = new Float32Array(width * 3)
  for (let start = 0, i = 0; start < pixels.length; start += width) {
    edges.fill(0)
    if (near > 0) addEdges(pixels, width, start, near, (amount * (1 - beyond)) / 25500, edges)
    if (beyond > 0) addEdges(pixels, width, start, near + 1, (amount * beyond) / 25500, edges)
    for (let k = 0; k < edges.length; k += 3, i += 4) {
      out.data[i] = data[i]! + edges[k]!
      out.data[i + 1] = data[i + 1]! + edges[k + 1]!
      out.data[i + 2] = data[i + 2]! + edges[k + 2]!
      out.data[i + 3] = data[i + 3]!
    }
  }
  return out
}
