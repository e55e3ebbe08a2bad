import { open } from 'node:fs/promises'
import { join } from 'node:path'
import type { HdrMode } from '@/common/export'
import { toFilmLight } from '../encoding/filmLight'
import type { Probe } from '../plain'
import { holdsPictures } from '../plain/source'
import { inStep, reading, rhythm } from './graph'
import type { MixedFrame, Source } from './mixer'
import { boxAround, translucentIn } from './moving'
import type { Size } from './planes'
import { type SteadyLayer, steadyLayers } from './steady'
import type { StillLayer } from './still'

export interface FilmLight {
  hdrMode: HdrMode
  /** Files with more light than pages show, by the copies that pages draw. */
  originals: ReadonlyMap<string, string>
}

interface Question extends FilmLight {
  film: Size
  fps: number
  /** Of the colour behind all clips. */
  ground: readonly number[]
  sources: readonly Source[]
  probe: Probe
}

/** Cuts off what lies outside of the film, and leaves the rest of it black. */
function placing({ source, box }: SteadyLayer, film: Size): string[] {
  const [x, y, width, height] = box
  const [left, top] = [Math.max(0, x), Math.max(0, y)]
  const seen = {
    width: Math.min(film.width, x + width) - left,
    height: Math.min(film.height, y + height) - top,
  }
  const isSame = width === source.width && height === source.height
  return [
    ...(isSame ? [] : [`scale=${width}:${height}:flags=bicubic`]),
    `crop=${seen.width}:${seen.height}:${left - x}:${top - y}`,
    `pad=${film.width}:${film.height}:${left}:${top}`,
  ]
}

/** The footage in its own light that alone lies below titles; null for frames of any other kind. */
export async function ownLightOf(
  frames: readonly MixedFrame[],
  { film, fps, ground, sources, originals, ...question }: Question,
): Promise<SteadyLayer | null> {
  const placeOf = ({ pictures }: MixedFrame) =>
    pictures.map(({ use, source, box }) => `${use} ${source} ${box}`)
  const [first] = frames
  const isOne =
    first?.pictures.length === 1 && frames.every((frame) => `${placeOf(frame)}` === `${placeOf(first)}`)
  const [layer] = (isOne && steadyLayers(frames, { fps, sources })) || []
  const path = layer && originals.get(layer.source.path)
  if (!path) return null
  const { source, place, box, opacities } = layer
  const [x, y, width, height] = box
  const hasLook = [source.colours, source.blur, source.cover].some((look) => look !== undefined)
  const isWhole = x <= 0 && y <= 0 && x + width >= film.width && y + height >= film.height
  const isSeen = x < film.width && y < film.height && x + width > 0 && y + height > 0
  const isBlack = ground.every((part) => part === 0)
  // Colours are stored once for four pixels.
  const isEven = box.every((side) => side % 2 === 0)
  if (hasLook || !isSeen || !isEven || !(isWhole || isBlack) || opacities.some((one) => one < 1)) return null
  const count = frames.at(-1)!.pictures[0]!.place - place + 1
  const holds = await holdsPictures(path, { place, count, fps: source.fps, ...question }).catch(() => false)
  return holds ? { ...layer, source: { ...source, path } } : null
}

interface Graph {
  /** Its source is the footage itself. */
  layer: SteadyLayer
  film: Size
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
  layer,
  film,
  hdrMode,
  fps,
  stills,
  folder,
  name,
}: Graph): Promise<string[]> {
  const pictures = [...rhythm(layer, fps), ...placing(layer, film), 'format=yuv420p10le'].join()
  const box = boxAround(stills)
  if (!box)
    return [...reading(layer), '-filter_complex', `[0:V:0]${pictures},setsar=0[film]`, '-map', '[film]']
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
    `[0:V:0]${pictures}[pictures]`,
    `[1:V:0]${[...inStep(fps), ...light].join()},format=yuva420p10le[titles]`,
    `[pictures][titles]overlay=${box.x}:${box.y}:format=yuv420p10,setsar=0[film]`,
  ]
  return [
    ...[...reading(layer), '-f', 'rawvideo', '-pix_fmt', 'yuva420p', '-s', `${box.width}x${box.height}`],
    ...['-framerate', `${fps}`, '-i', titles, '-filter_complex', graph.join(';'), '-map', '[film]'],
  ]
}
