/*
 * Makes a picture between two others of the same size, either by mixing them in place or by
 * following a flow field, whose grid may be coarser than the pictures. It also chooses the size of
 * the copies on which such a field is looked for. Results go into new pixel buffers.
 */
import { mixPixel } from '@/common/colour'
import type { Pixels } from '@/ui/render/effects'

/** Movement between two pictures on a grid of its own, x and y for each cell. */
export interface FlowField {
  flow: Float32Array
  width: number
  height: number
}

const empty = ({ width, height, data }: Pixels): Pixels => ({
  data: new Uint8ClampedArray(data.length),
  width,
  height,
})

export function blendFrames(a: Pixels, b: Pixels, t: number): Pixels {
  const mixed = empty(a)
  for (let i = 0; i < mixed.data.length; i += 4) mixPixel(mixed.data, i, a.data, i, b.data, i, t)
  return mixed
}

/** The picture between two others: every point comes from where it was, and from where it will be. */
export function synthesizeFrame(a: Pixels, b: Pixels, field: FlowField, t: number): Pixels {
  const { width, height } = a
  const out = empty(a)
  // Pixels of the picture for one cell. They serve to find the cell and also to stretch its
  // movement: with 1920 pixels on 360 cells, a flow of 3 is 16 pixels.
  const sx = width / field.width
  const sy = height / field.height
  const isInside = (x: number, y: number) => x >= 0 && y >= 0 && x < width && y < height
  for (let y = 0, i = 0; y < height; y++) {
    const row = Math.min(Math.floor(y / sy), field.height - 1) * field.width
    for (let x = 0; x < width; x++, i += 4) {
      const cell = 2 * (row + Math.min(Math.floor(x / sx), field.width - 1))
      const u = (field.flow[cell] ?? 0) * sx
      const v = (field.flow[cell + 1] ?? 0) * sy
      // Goes back along the movement into the first picture and onward into the second. With u = 8
      // and t = 0.25, the point x = 20 comes from 18 in the first and 26 in the second.
      const ax = Math.floor(x - t * u + 0.5)
      const ay = Math.floor(y - t * v + 0.5)
      const bx = Math.floor(x + (1 - t) * u + 0.5)
      const by = Math.floor(y + (1 - t) * v + 0.5)
      const hasA = isInside(ax, ay)
      const hasB = isInside(bx, by)
      // A point that lies outside one picture comes wholly from the other. If it is outside both,
      // the two pixels at its own place are mixed half and half.
      const share = hasA && hasB ? t : hasB ? 1 : hasA ? 0 : 0.5
      const from = hasA ? 4 * (ay * width + ax) : i
      const to = hasB ? 4 * (by * width + bx) : i
      mixPixel(out.data, i, a.data, from, b.data, to, share)
    }
  }
  return out
}

/** Movement is looked for on small copies. */
const FLOW_MAX_SIDE = 360

/**
 * The longer side is cut to the limit but never enlarged; the other follows the aspect ratio and
 * stays at least 1, even for a very thin picture.
 */
export function flowSize({ width, height }: { width: number; height: number }): [number, number] {
  const aspect = width / height
  if (width > height) {
    const w = Math.min(width, FLOW_MAX_SIDE)
    return [w, Math.max(1, Math.round(w / aspect))]
  }
  const h = Math.min(height, FLOW_MAX_SIDE)
  return [Math.max(1, Math.round(h * aspect)), h]
}
