import { useLayoutEffect, useRef } from 'react'
import { seededRandom } from '@/common/random'

/** Brightness and opacity of a grain, from 0 to 255, for two numbers from 0 to 1. */
type Grain = (a: number, b: number) => [level: number, alpha: number]

const SOFT: Grain = (a, b) => [Math.round(255 * a), Math.round(110 + 90 * b)]
/** Only the densest remain. */
export const SPECKS: Grain = (a, b) => [255, a > 0.9985 ? Math.round(120 + 135 * b) : 0]

const drawn = new Map<string, ImageData>()
const MOST_DRAWN = 12

function noise(width: number, height: number, seed: number, grain: Grain): ImageData {
  const key = `${width}x${height}:${seed}:${grain === SPECKS}`
  const known = drawn.get(key)
  if (known) return known
  const picture = new ImageData(width, height)
  const random = seededRandom(seed)
  for (let i = 0; i < picture.data.length; i += 4) {
    const [level, alpha] = grain(random(), random())
    picture.data.fill(level, i, i + 3)
    picture.data[i + 3] = alpha
  }
  if (drawn.size >= MOST_DRAWN) drawn.delete(drawn.keys().next().value!)
  drawn.set(key, picture)
  return picture
}

interface NoiseProps {
  /** Of the film. */
  frame: { width: number; height: number }
  /** Pixels of the film that a grain is wide. */
  size: number
  seed?: number
  grain?: Grain
}

/** Grain that fills its layer. It is drawn once and then only moved. */
export function Noise({ frame, size, seed = 1, grain = SOFT }: NoiseProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const width = Math.max(1, Math.round(frame.width / size))
  const height = Math.max(1, Math.round(frame.height / size))
  useLayoutEffect(() => {
    canvas.current!.getContext('2d')!.putImageData(noise(width, height, seed, grain), 0, 0)
  }, [width, height, seed, grain])
  return <canvas ref={canvas} width={width} height={height} className="absolute inset-0 size-full" />
}
