import type { Size } from '@/common/geometry'
import type { Point } from '@/common/project'

export type Rect = Point & Size

/** Straight colours, four bytes a pixel. */
export interface Picture extends Rect {
  data: Uint8ClampedArray<ArrayBuffer>
}

/** How much shows at each place of the picture, 0 to 255; beside its own rectangle always the same. */
export interface Cover extends Rect {
  /** One byte for each pixel, `stride` apart. */
  data: Uint8ClampedArray
  stride: 1 | 4
  /** Where the byte lies in a pixel. */
  channel: number
  outside: number
}

export function coverPicture({ data, x, y, width, height }: Picture, cover: Cover): void {
  for (let row = 0; row < height; row++) {
    const coverRow = y + row - cover.y
    const isInRows = coverRow >= 0 && coverRow < cover.height
    for (let column = 0; column < width; column++) {
      const coverColumn = x + column - cover.x
      const isInside = isInRows && coverColumn >= 0 && coverColumn < cover.width
      const shown = isInside
        ? cover.data[(coverRow * cover.width + coverColumn) * cover.stride + cover.channel]!
        : cover.outside
      const at = (row * width + column) * 4 + 3
      if (shown < 255) data[at] = Math.round((data[at]! * shown) / 255)
    }
  }
}

/** What a picture lets through of those that are clipped to it. */
export function coverOf({ data, x, y, width, height }: Picture): Cover {
  const alpha = new Uint8ClampedArray(width * height)
  for (let i = 0; i < alpha.length; i++) alpha[i] = data[i * 4 + 3]!
  return { data: alpha, stride: 1, channel: 0, outside: 0, x, y, width, height }
}
