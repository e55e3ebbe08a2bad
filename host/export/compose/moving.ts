import type { Size } from '@/common/geometry'
import { type StillLayer, translucent } from './still'

type Box = Pick<StillLayer, 'x' | 'y' | 'width' | 'height'>

/** The part of the film in which any of these layers is drawn; null when none is. */
export function boxAround(stills: readonly (StillLayer | null)[]): Box | null {
  const drawn = stills.filter((still) => still !== null && still.width > 0) as StillLayer[]
  if (drawn.length === 0) return null
  const x = Math.min(...drawn.map((still) => still.x))
  const y = Math.min(...drawn.map((still) => still.y))
  const right = Math.max(...drawn.map((still) => still.x + still.width))
  const bottom = Math.max(...drawn.map((still) => still.y + still.height))
  return { x, y, width: right - x, height: bottom - y }
}

/** A layer as FFmpeg reads it, as part of a larger picture that shows nothing beside it. */
export function translucentIn(box: Box, still: StillLayer | null): Uint8Array {
  if (still && still.width === box.width && still.height === box.height) return translucent(still)
  const { width, height } = box
  const picture = new Uint8Array((width * height * 5) / 2)
  if (!still || still.width === 0) return picture
  const own = translucent(still)
  const half = ({ width, height }: Size) => ({ width: width / 2, height: height / 2 })
  let [from, to] = [0, 0]
  for (const shift of [0, 1, 1, 0]) {
    const [small, large] = shift ? [half(still), half(box)] : [still, box]
    const start = to + ((still.y - box.y) >> shift) * large.width + ((still.x - box.x) >> shift)
    for (let row = 0; row < small.height; row++, from += small.width)
      picture.set(own.subarray(from, from + small.width), start + row * large.width)
    to += large.width * large.height
  }
  return picture
}
