import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { HdrMode } from '@/common/export'
import { toFilmLight } from '../encoding/filmLight'
import type { Probe } from '../plain'
import { holdsPictures } from '../plain/source'
import type { Size } from './planes'
import type { SteadyLayer } from './steady'
import { type StillLayer, translucent } from './still'

export interface FilmLight {
  hdrMode: HdrMode
  /** Files with more light than pages show, by the copies that pages draw. */
  originals: ReadonlyMap<string, string>
}

interface Question extends FilmLight {
  film: Size
  fps: number
  count: number
  probe: Probe
}

/** A file whose pictures fill a film, and the first of them. */
export interface WholePictures {
  path: string
  place: number
}

/** The footage in its own light that alone lies below whatever stands still; null for frames of any other kind. */
export async function wholePicturesOf(
  layers: readonly SteadyLayer[] | null,
  { film, fps, count, originals, ...question }: Question,
): Promise<WholePictures | null> {
  const [layer, ...others] = layers ?? []
  if (!layer || others.length > 0) return null
  const { source, place, step, box, opacities } = layer
  const path = originals.get(source.path)
  const hasLook = [source.colours, source.blur, source.cover].some((look) => look !== undefined)
  const isWhole = `${box}` === `${[0, 0, film.width, film.height]}` && opacities.every((one) => one === 1)
  const isSame = source.width === film.width && source.height === film.height
  if (!path || hasLook || !isWhole || !isSame || step !== 1) return null
  const holds = await holdsPictures(path, { place, count, fps, ...question }).catch(() => false)
  return holds ? { path, place } : null
}

interface Graph extends WholePictures {
  hdrMode: HdrMode
  fps: number
  still: StillLayer | null
  folder: string
  name: string
}

/** FFmpeg's inputs and filters that lay what stands still over footage in its own light. */
export async function ownLightArgs({
  path,
  place,
  hdrMode,
  fps,
  still,
  folder,
  name,
}: Graph): Promise<string[]> {
  // To the middle of the picture before, so that rounding can't skip one.
  const seek = place > 0 ? ['-ss', `${(place - 0.5) / fps}`] : []
  const reading = ['-threads', '2', ...seek, '-i', path]
  const pictures = `[0:V:0]settb=AVTB,setpts=N/(${fps}*TB),format=yuv420p10le`
  if (!still || still.width === 0)
    return [...reading, '-filter_complex', `${pictures},setsar=0[film]`, '-map', '[film]']
  const title = join(folder, name)
  await writeFile(title, translucent(still))
  const { x, y, width, height } = still
  const graph = [
    `${pictures}[pictures]`,
    `[1:V:0]${toFilmLight(hdrMode, '709')},format=yuva420p10le[title]`,
    `[pictures][title]overlay=${x}:${y}:format=yuv420p10,setsar=0[film]`,
  ]
  return [
    ...[...reading, '-f', 'rawvideo', '-pix_fmt', 'yuva420p', '-s', `${width}x${height}`, '-i', title],
    ...['-filter_complex', graph.join(';'), '-map', '[film]'],
  ]
}
