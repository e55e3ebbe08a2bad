/** Brightness of a picture, row by row. */
interface GrayImage {
  data: ArrayLike<number>
  width: number
  height: number
}

/**
 * Three sizes, each half the one before. A movement of 8 pixels is only 2 on the smallest, near
 * enough for the gradients there to find it.
 */
const LEVELS = 3
/**
 * Pixels to each side of the one being solved, which makes a window of 7 by 7. It is also the
 * width of the border that refine leaves as it was.
 */
const REACH = 3
const SINGULAR = 1e-6
/**
 * Largest change of one refinement along an axis, in pixels of its level. Doubled on the way up,
 * the three levels reach at most 5 * 4 + 5 * 2 + 5 = 35 pixels.
 */
const LONGEST_STEP = 5

/**
 * Averages blocks of 2 by 2 pixels. An odd last column or row is dropped, as 5 >> 1 is 2. A side
 * of 1 stays 1; its block is then cut short, which is why the sum is divided by a count and not by
 * 4.
 */
function halved({ data, width, height }: GrayImage): GrayImage {
  const w = Math.max(1, width >> 1)
  const h = Math.max(1, height >> 1)
  const small = new Float32Array(w * h)
  for (let y = 0; y < h; y++)
    for (let x = 0; x < w; x++) {
      let sum = 0
      let count = 0
      for (let by = 2 * y; by < Math.min(2 * y + 2, height); by++)
        for (let bx = 2 * x; bx < Math.min(2 * x + 2, width); bx++) {
          sum += data[by * width + bx]!
          count++
        }
      small[y * w + x] = sum / count
    }
  return { data: small, width: w, height: h }
}

function pyramid(image: GrayImage): GrayImage[] {
  const levels = [{ ...image, data: Float32Array.from(image.data) } as GrayImage]
  while (levels.length < LEVELS) levels.push(halved(levels.at(-1)!))
  return levels
}

/** Between pixels; behind an edge its own pixels go on. `stride` and `at` pick one of several values a pixel. */
function sample(
  data: ArrayLike<number>,
  width: number,
  height: number,
  x: number,
  y: number,
  stride = 1,
  at = 0,
) {
  const cx = x < 0 ? 0 : x > width - 1 ? width - 1 : x
  const cy = y < 0 ? 0 : y > height - 1 ? height - 1 : y
  const left = Math.floor(cx)
  const top = Math.floor(cy)
  // In the last column there is no right neighbour, so the same pixel is taken twice; the same
  // holds for the last row.
  const right = left + 1 < width ? left + 1 : left
  const below = top + 1 < height ? top + 1 : top
  const fx = cx - left
  const fy = cy - top
  const value = (px: number, py: number) => data[(py * width + px) * stride + at]!
  return (
    (value(left, top) * (1 - fx) + value(right, top) * fx) * (1 - fy) +
    (value(left, below) * (1 - fx) + value(right, below) * fx) * fy
  )
}

/** The movement found on a picture of half the size. */
function enlarged(flow: Float32Array, from: GrayImage, to: GrayImage): Float32Array {
  // Holds x and y for each pixel. Places are halved to look up the coarser flow and its values
  // doubled, since one pixel there spans two here: a movement of 1.5 becomes 3.
  const large = new Float32Array(to.width * to.height * 2)
  for (let y = 0, i = 0; y < to.height; y++)
    for (let x = 0; x < to.width; x++)
      for (const axis of [0, 1]) large[i++] = 2 * sample(flow, from.width, from.height, x / 2, y / 2, 2, axis)
  return large
}

/**
 * Half the difference of the two neighbours along each axis. The outermost pixels keep a gradient
 * of 0, and refine passes over such pixels.
 */
function gradients({ data, width, height }: GrayImage) {
  const gx = new Float32Array(width * height)
  const gy = new Float32Array(width * height)
  for (let y = 1; y < height - 1; y++)
    for (let x = 1; x < width - 1; x++) {
      const i = y * width + x
      gx[i] = (data[i + 1]! - data[i - 1]!) / 2
      gy[i] = (data[i + width]! - data[i - width]!) / 2
    }
  return { gx, gy }
}

const step = (value: number) => Math.min(LONGEST_STEP, Math.max(-LONGEST_STEP, value))

/** Moves every pixel's flow to where its surroundings fit better; those at the edges stay. */
function refine(flow: Float32Array, from: GrayImage, to: GrayImage): void {
  const { width, height, data } = from
  const { gx, gy } = gradients(from)
  for (let y = REACH; y < height - REACH; y++)
    for (let x = REACH; x < width - REACH; x++) {
      const at = 2 * (y * width + x)
      // Each pixel starts from its own flow only, so writing the results into the same array
      // doesn't disturb its neighbours.
      const u = flow[at]!
      const v = flow[at + 1]!
      // Sums over the window for a least-squares solution, as in the Lucas-Kanade method: the step
      // whose product with the gradients best cancels the change in brightness.
      let [xx, yy, xy, xt, yt] = [0, 0, 0, 0, 0]
      for (let qy = y - REACH; qy <= y + REACH; qy++)
        for (let qx = x - REACH; qx <= x + REACH; qx++) {
          const q = qy * width + qx
          const dx = gx[q]!
          const dy = gy[q]!
          if (dx === 0 && dy === 0) continue
          // What the flow so far leaves unexplained: the second picture where the flow points,
          // less the first picture here.
          const change = sample(to.data, width, height, qx + u, qy + v) - data[q]!
          xx += dx * dx
          yy += dy * dy
          xy += dx * dy
          xt += dx * change
          yt += dy * change
        }
      const determinant = xx * yy - xy * xy
      // Near 0 where the window is flat or its gradients all point one way. The two equations then
      // have no single answer, and the flow from the coarser level stays.
      if (Math.abs(determinant) <= SINGULAR) continue
      // With xx = 4, yy = 1, xy = 0 and xt = -8 the determinant is 4 and u grows by 2.
      flow[at] = u + step(-(yy * xt - xy * yt) / determinant)
      flow[at + 1] = v + step(-(xx * yt - xy * xt) / determinant)
    }
}

/** How far each pixel moves from the first picture to the second: x and y, in pixels. */
export function opticalFlow(from: GrayImage, to: GrayImage): Float32Array {
  // Both pictures need the same size, because refine reads the second one with the width and
  // height of the first.
  const before = pyramid(from)
  const after = pyramid(to)
  let flow: Float32Array = new Float32Array(0)
  // Goes from the smallest level to full size. The smallest starts without movement, and each
  // later one corrects the enlarged result before it.
  for (let level = LEVELS - 1; level >= 0; level--) {
    const image = before[level]!
    flow =
      level === LEVELS - 1
        ? new Float32Array(image.width * image.height * 2)
        : enlarged(flow, before[level + 1]!, image)
    refine(flow, image, after[level]!)
  }
  return flow
}
