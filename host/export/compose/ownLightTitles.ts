import { open } from 'node:fs/promises'
import type { HdrMode } from '@/common/export'
import { toFilmLight } from '../encoding/filmLight'
import { inStep } from './graph'
import { boxAround, translucentIn } from './moving'
import type { StillLayer } from './still'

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
