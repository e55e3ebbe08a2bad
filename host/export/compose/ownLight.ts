import { open } from 'node:fs/promises'
import { join } from 'node:path'
import type { HdrMode } from '@/common/export'
import { toFilmLight } from '../encoding/filmLight'
import type { Probe } from '../plain'
import { holdsPictures } from '../plain/source'
import type { MixedFrame, Source } from './mixer'
import { boxAround, translucentIn } from './moving'
import type { Size } from './planes'
import { steadyLayers } from './steady'
import type { StillLayer } from './still'

export interface FilmLight {
  hdrMode: HdrMode
  /** Files with more light than pages show, by the copies that pages draw. */
  originals: ReadonlyMap<string, string>
}

interface Question extends FilmLight {
  film: Size
  fps: number
  sources: readonly Source[]
  probe: Probe
}

/** A file whose pictures fill a film, and the first of them. */
export interface WholePictures {
  path: string
  place: number
}

/** The footage in its own light that alone lies below titles; null for frames of any other kind. */
export async function wholePicturesOf(
  frames: readonly MixedFrame[],
  { film, fps, sources, originals, ...question }: Question,
): Promise<WholePictures | null> {
  const placeOf = ({ pictures }: MixedFrame) =>
    pictures.map(({ use, source, box }) => `${use} ${source} ${box}`)
  const [first] = frames
  const isOne =
    first?.pictures.length === 1 && frames.every((frame) => `${placeOf(frame)}` === `${placeOf(first)}`)
  const [layer] = (isOne && steadyLayers(frames, { fps, sources })) || []
  if (!layer) return null
  const { source, place, step, box, opacities } = layer
  const path = originals.get(source.path)
  const hasLook = [source.colours, source.blur, source.cover].some((look) => look !== undefined)
  const isWhole = `${box}` === `${[0, 0, film.width, film.height]}` && opacities.every((one) => one === 1)
  const isSame = source.width === film.width && source.height === film.height
  if (!path || hasLook || !isWhole || !isSame || step !== 1) return null
  const holds = await holdsPictures(path, { place, count: frames.length, fps, ...question }).catch(
    () => false,
  )
  return holds ? { path, place } : null
}

interface Graph extends WholePictures {
  hdrMode: HdrMode
  fps: number
  /** Of each frame, or one for all of them. */
  stills: readonly (StillLayer | null)[]
  folder: string
  name: string
}

/** Nothing may mix with colours that are stored once for four pixels and belong to others. */
const IN_FULL = 'scale=flags=neighbor'

/** FFmpeg's inputs and filters that lay titles over footage in its own light. */
export async function ownLightArgs({
  path,
  place,
  hdrMode,
  fps,
  stills,
  folder,
  name,
}: Graph): Promise<string[]> {
  // To the middle of the picture before, so that rounding can't skip one.
  const seek = place > 0 ? ['-ss', `${(place - 0.5) / fps}`] : []
  const reading = ['-threads', '2', ...seek, '-i', path]
  const inStep = `settb=AVTB,setpts=N/(${fps}*TB)`
  const box = boxAround(stills)
  if (!box) return [...reading, '-filter_complex', `[0:V:0]${inStep},setsar=0[film]`, '-map', '[film]']
  const titles = join(folder, name)
  const file = await open(titles, 'w')
  try {
    for (const still of stills) await file.writeFile(translucentIn(box, still))
  } finally {
    await file.close()
  }
  const light = [
    IN_FULL,
    'format=yuva444p',
    toFilmLight(hdrMode, '709'),
    'format=yuva444p10le',
    'scale=flags=area',
  ]
  const graph = [
    `[0:V:0]${inStep},format=yuv420p10le[pictures]`,
    `[1:V:0]${inStep},${light.join()},format=yuva420p10le[titles]`,
    `[pictures][titles]overlay=${box.x}:${box.y}:format=yuv420p10,setsar=0[film]`,
  ]
  return [
    ...[...reading, '-f', 'rawvideo', '-pix_fmt', 'yuva420p', '-s', `${box.width}x${box.height}`],
    ...['-framerate', `${fps}`, '-i', titles, '-filter_complex', graph.join(';'), '-map', '[film]'],
  ]
}
