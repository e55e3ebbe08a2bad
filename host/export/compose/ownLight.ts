import { open, writeFile } from 'node:fs/promises'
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

/** Which pictures a frame shows where, whatever lies over them. */
export const picturesIn = ({ pictures }: MixedFrame) =>
  pictures.map(({ use, source, box }) => `${use} ${source} ${box}`).join()

const coversFilm = ({ box: [x, y, width, height] }: SteadyLayer, film: Size) =>
  x <= 0 && y <= 0 && x + width >= film.width && y + height >= film.height

const isSeen = ({ box: [x, y, width, height] }: SteadyLayer, film: Size) =>
  x < film.width && y < film.height && x + width > 0 && y + height > 0

const isOpaque = ({ opacities }: SteadyLayer) => opacities.every((one) => one === 1)

/** The footage in its own light that alone lies below titles; null for frames of any other kind. */
export async function ownLightOf(
  frames: readonly MixedFrame[],
  { film, fps, ground, sources, originals, ...question }: Question,
): Promise<SteadyLayer[] | null> {
  const [first] = frames
  if (!first?.pictures.length || frames.some((frame) => picturesIn(frame) !== picturesIn(first))) return null
  const layers = steadyLayers(frames, { fps, sources }) ?? []
  const [lowest, ...others] = layers
  if (!lowest || !isSeen(lowest, film) || others.some((layer) => !coversFilm(layer, film))) return null
  const hidesGround = coversFilm(lowest, film) && isOpaque(lowest)
  if (!hidesGround && ground.some((part) => part > 0)) return null
  const found = layers.map(async (layer, i) => {
    const { source, place, box } = layer
    const path = originals.get(source.path)
    const hasLook = [source.colours, source.blur, source.cover].some((look) => look !== undefined)
    // Colours are stored once for four pixels.
    if (!path || hasLook || box.some((side) => side % 2 !== 0)) return null
    const count = frames.at(-1)!.pictures[i]!.place - place + 1
    const holds = await holdsPictures(path, { place, count, fps: source.fps, ...question }).catch(() => false)
    return holds ? { ...layer, source: { ...source, path } } : null
  })
  const own = (await Promise.all(found)).filter((layer) => layer !== null)
  return own.length === layers.length ? own : null
}

interface Graph {
  /** From the back to the front; their sources are the footage itself. */
  layers: readonly SteadyLayer[]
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

const rawInput = (path: string, format: string, { width, height }: Size, fps: number) => [
  ...['-f', 'rawvideo', '-pix_fmt', format, '-s', `${width}x${height}`, '-framerate', `${fps}`, '-i', path],
]

/** A tiny picture for each frame that says how much of a layer is seen. */
const strengths = ({ opacities }: SteadyLayer) =>
  new Uint8Array(Uint16Array.from(opacities.flatMap((one) => Array(6).fill(Math.round(1023 * one)))).buffer)

/** FFmpeg's inputs and filters that lay titles over footage in its own light. */
export async function ownLightArgs({
  layers,
  film,
  hdrMode,
  fps,
  stills,
  folder,
  name,
}: Graph): Promise<string[]> {
  const inputs: string[][] = []
  const chains: string[] = []
  const read = (input: string[]) => `[${inputs.push(input) - 1}:V:0]`
  let below = ''
  for (const [i, layer] of layers.entries()) {
    const filters = [...rhythm(layer, fps), ...placing(layer, film), 'format=yuv420p10le']
    chains.push(`${read(reading(layer))}${filters.join()}[own${i}]`)
    if (isOpaque(layer)) {
      below = `[own${i}]`
      continue
    }
    const { width, height } = film
    if (!below) {
      below = '[ground]'
      chains.push(
        `color=black:s=${width}x${height}:r=${fps},${inStep(fps).join()},format=yuv420p10le${below}`,
      )
    }
    const path = join(folder, `${name}-strength${i}`)
    await writeFile(path, strengths(layer))
    const spread = [...inStep(fps), `scale=${width}:${height}:flags=neighbor`]
    chains.push(
      `${read(rawInput(path, 'yuv420p10le', { width: 2, height: 2 }, fps))}${spread.join()}[strength${i}]`,
    )
    chains.push(`${below}[own${i}][strength${i}]maskedmerge[both${i}]`)
    below = `[both${i}]`
  }
  const box = boxAround(stills)
  if (box) {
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
    const filters = [...inStep(fps), ...light, 'format=yuva420p10le']
    chains.push(`${read(rawInput(titles, 'yuva420p', box, fps))}${filters.join()}[titles]`)
    chains.push(`${below}[titles]overlay=${box.x}:${box.y}:format=yuv420p10[titled]`)
    below = '[titled]'
  }
  chains.push(`${below}setsar=0[film]`)
  return [...inputs.flat(), '-filter_complex', chains.join(';'), '-map', '[film]']
}
