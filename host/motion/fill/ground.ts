import { type Homography, projected } from '@/common/geometry'
import type { Point } from '@/common/project'
import { awayFrom, type Box, boxAround } from './area'

/** Three bytes a pixel. */
export interface ColourPicture {
  data: Uint8Array
  width: number
  height: number
}

/** What lies behind the hole, as one still picture in the place of the picture where the hole was drawn. */
export class Ground {
  readonly width: number
  readonly height: number
  readonly colours: Float32Array
  /** How many pictures away from the chosen one each pixel was seen; infinite for what nobody has seen. */
  private readonly from: Float32Array
  /** What was in the picture, but behind the hole. */
  private readonly wasHidden: Uint8Array

  constructor(private readonly box: Box) {
    this.width = Math.ceil(box.right - box.left)
    this.height = Math.ceil(box.bottom - box.top)
    this.colours = new Float32Array(3 * this.width * this.height)
    this.from = new Float32Array(this.width * this.height).fill(Number.POSITIVE_INFINITY)
    this.wasHidden = new Uint8Array(this.width * this.height)
  }

  /** Takes what a picture shows beside its hole, unless a nearer one has shown it. */
  take(
    { data, width, height }: ColourPicture,
    { move, hole, away, margin }: { move: Homography; hole: readonly Point[]; away: number; margin: number },
  ) {
    const near = boxAround(hole)
    for (let row = 0, pixel = 0; row < this.height; row++)
      for (let column = 0; column < this.width; column++, pixel++) {
        if (this.from[pixel]! <= away) continue
        const { x, y } = projected(move, { x: this.box.left + column, y: this.box.top + row })
        if (!(x >= 0 && y >= 0 && x < width - 1 && y < height - 1)) continue
        const isNear =
          x > near.left - margin &&
          x < near.right + margin &&
          y > near.top - margin &&
          y < near.bottom + margin
        if (isNear && awayFrom(hole, x, y) <= margin) {
          this.wasHidden[pixel] = 1
          continue
        }
        const [left, top] = [Math.floor(x), Math.floor(y)]
        const [u, v] = [x - left, y - top]
        const at = 3 * (top * width + left)
        for (let c = 0; c < 3; c++) {
          const upper = data[at + c]! * (1 - u) + data[at + 3 + c]! * u
          const lower = data[at + 3 * width + c]! * (1 - u) + data[at + 3 * width + 3 + c]! * u
          this.colours[3 * pixel + c] = upper * (1 - v) + lower * v
        }
        this.from[pixel] = away
      }
  }

  isKnown = (pixel: number) => Number.isFinite(this.from[pixel]!)
  isGap = (pixel: number) => this.wasHidden[pixel] === 1 && !this.isKnown(pixel)

  /** The colour at a place of the picture where the hole was drawn; null outside. */
  colourAt(place: Point, out: Float32Array): boolean {
    const [x, y] = [place.x - this.box.left, place.y - this.box.top]
    if (!(x >= 0 && y >= 0 && x < this.width - 1 && y < this.height - 1)) return false
    const [left, top] = [Math.floor(x), Math.floor(y)]
    const [u, v] = [x - left, y - top]
    const at = 3 * (top * this.width + left)
    const row = 3 * this.width
    for (let c = 0; c < 3; c++) {
      const upper = this.colours[at + c]! * (1 - u) + this.colours[at + 3 + c]! * u
      const lower = this.colours[at + row + c]! * (1 - u) + this.colours[at + row + 3 + c]! * u
      out[c] = upper * (1 - v) + lower * v
    }
    return true
  }
}
