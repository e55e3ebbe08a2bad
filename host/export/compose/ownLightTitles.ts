import { open } from 'node:fs/promises'
import type { HdrMode } from '@/common/export'
import type { Size } from '@/common/geometry'
import { toFilmLight } from '../encoding/filmLight'
import { inStep } from './graph'
import { type StillLayer, translucent } from './still'

type Box = Pick<StillLayer, 'x' | 'y' | 'width' | 'height'>

/** The part of the film in which any of these layers is drawn; null when none is. */
function boxAround(stills: readonly (StillLayer | null)[]): Box | null {
  const drawn = stills.filter((still) => still !== null && still.width > 0) as StillLayer[]
  if (drawn.length === 0) return null
  const x = Math.min(...drawn.map((still) => still.x))
  const y = Math.min(...drawn.map((still) => still.y))
  const right = Math.max(...drawn.map((still) => still.x + still.width))
  const bottom = Math.max(...drawn.map((still) => still.y + still.height))
  return { x, y, width: right - x, height: bottom - y }
}

/** A layer as FFmpeg reads it, as part of a larger picture that shows nothing beside it. */
function translucentIn(box: Box, still: StillLayer | null): Uint8Array {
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

export interface Titles {
  hdrMode: HdrMode
  fps: number
  /** Of each frame, or one for all of them. */
  stills: readonly (StillLayer | null)[]
}

/** Nothing may mix with colours that are stored once for four pixels and belong to others. */
const IN_FULL = 'scale=flags=neighbor'

/**
 * Lays what pages draw over a stream in the light of an HDR film: an input of FFmpeg's that lies in a new file, and the
 * filters that make the stream `titled`; null where nothing is drawn.
 */
export async function titlesOver(
  below: string,
  { hdrMode, fps, stills }: Titles,
  file: { path: string; input: number },
) {
  const box = boxAround(stills)
  if (!box) return null
  const handle = await open(file.path, 'w')
  try {
    for (const still of stills) await handle.writeFile(translucentIn(box, still))
  } finally {
    await handle.close()
  }
  const size = ['-s', `${box.width}x${box.height}`, '-framerate', `${fps}`]
  const light = [IN_FULL, 'format=yuva444p', toFilmLight(hdrMode, '709'), 'format=yuva444p10le']
  const titles = [...inStep(fps), ...light, 'scale=flags=area', 'format=yuva420p10le']
  return {
    input: ['-f', 'rawvideo', '-pix_fmt', 'yuva420p', ...size, '-i', file.path],
    chains: [
      `[${file.input}:V:0]${titles.join()}[titles]`,
      `${below}[titles]overlay=${box.x}:${box.y}:format=yuv420p10[titled]`,
    ],
  }
}
