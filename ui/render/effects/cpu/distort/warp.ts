import type { Point } from '@/common/project'
import { newPixels } from '../../pixels'
import type { Pixels } from '../../types'

/**
 * Draws every pixel from elsewhere: `move` gets the spot of the pixel and puts it where its colour comes from. Beyond
 * its edges the picture is mirrored, or with `isClear` there is nothing.
 */
export function warp({ width, height, data }: Pixels, move: (spot: Point) => void, isClear = false): Pixels {
  const out = newPixels(width, height)
  const to = out.data
  const spot: Point = { x: 0, y: 0 }
  const right = width - 1
  const bottom = height - 1
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i += 4) {
      spot.x = x
      spot.y = y
      move(spot)
      let px = spot.x
      let py = spot.y
      // How much of the pixel lies on the picture, for a smooth edge.
      let share = 1
      if (isClear) {
        const across = Math.min(px + 1, width - px, 1)
        const down = Math.min(py + 1, height - py, 1)
        if (!(across > 0 && down > 0)) continue
        share = across * down
      } else {
        px = px < -0.5 ? -1 - px : px > right + 0.5 ? 2 * right + 1 - px : px
        py = py < -0.5 ? -1 - py : py > bottom + 0.5 ? 2 * bottom + 1 - py : py
      }
      // As `sampleInto` does; to call it for each pixel would take up to half as long again.
      px = px > 0 ? (px < right ? px : right) : 0
      py = py > 0 ? (py < bottom ? py : bottom) : 0
      const left = px | 0
      const top = py | 0
      const fx = px - left
      const fy = py - top
      const a = (top * width + left) * 4
      const b = fx > 0 ? a + 4 : a
      const c = fy > 0 ? a + width * 4 : a
      const d = c + b - a
      const wd = fx * fy * share
      const wb = fx * share - wd
      const wc = fy * share - wd
      const wa = share - wb - wc - wd
      to[i] = data[a]! * wa + data[b]! * wb + data[c]! * wc + data[d]! * wd
      to[i + 1] = data[a + 1]! * wa + data[b + 1]! * wb + data[c + 1]! * wc + data[d + 1]! * wd
      to[i + 2] = data[a + 2]! * wa + data[b + 2]! * wb + data[c + 2]! * wc + data[d + 2]! * wd
      to[i + 3] = data[a + 3]! * wa + data[b + 3]! * wb + data[c + 3]! * wc + data[d + 3]! * wd
    }
  return out
}

export const radians = (degrees: number) => (degrees * Math.PI) / 180
