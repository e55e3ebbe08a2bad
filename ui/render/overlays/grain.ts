import { Lru } from '@/common/basics'
import { seededRandom } from '@/common/random'

/** Brightness and opacity of a grain, from 0 to 255, for two numbers from 0 to 1. */
type Grain = (a: number, b: number) => [level: number, alpha: number]

const SOFT: Grain = (a, b) => [Math.round(255 * a), Math.round(110 + 90 * b)]
/** Only the densest remain. */
export const SPECKS: Grain = (a, b) => [255, a > 0.9985 ? Math.round(120 + 135 * b) : 0]

const made = new Lru<HTMLCanvasElement>(12)

function grainPicture(width: number, height: number, seed: number, grain: Grain): HTMLCanvasElement {
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  const picture = new ImageData(width, height)
  const random = seededRandom(seed)
  for (let i = 0; i < picture.data.length; i += 4) {
    const [level, alpha] = grain(random(), random())
    picture.data.fill(level, i, i + 3)
    picture.data[i + 3] = alpha
  }
  canvas.getContext('2d')!.putImageData(picture, 0, 0)
  return canvas
}

const wrapped = (percent: number, length: number) => {
  const moved = Math.round((percent / 100) * length) % length
  return moved < 0 ? moved + length : moved
}

interface GrainOptions {
  seed: number
  grain?: Grain
  /** How far it has moved, in percent; what leaves on one side comes back on the other. */
  at?: readonly [x: number, y: number]
}

/** Fills a drawing with grain as fine as its pixels. It is made once and then only moved. */
export function paintGrain(
  context: CanvasRenderingContext2D,
  { seed, grain = SOFT, at: [x, y] = [0, 0] }: GrainOptions,
) {
  const { width, height } = context.canvas
  const picture = made.get(`${width}x${height}:${seed}:${grain === SPECKS}`, () =>
    grainPicture(width, height, seed, grain),
  )
  const [left, top] = [wrapped(x, width), wrapped(y, height)]
  for (const dx of left ? [left, left - width] : [0])
    for (const dy of top ? [top, top - height] : [0]) context.drawImage(picture, dx, dy)
}
