import { open, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { HdrMode } from '@/common/export'
import { toFilmLight } from '../encoding/filmLight'
import type { Probe } from '../plain'
import { holdsPictures } from '../plain/source'
import { brightTable } from './brightColours'
import { BRIGHT } from './colours'
import { coverOf, frozen, inStep, placing, reading, rhythm, type SeenPart, seenPart } from './graph'
import type { MixedFrame, Source } from './mixer'
import { boxAround, translucentIn } from './moving'
import { bytesOf, fillPicture, type Size } from './planes'
import { type SteadyLayer, steadyLayers } from './steady'
import type { StillLayer } from './still'

export interface FilmLight {
  hdrMode: HdrMode
  /** Files with more light than pages show, by the copies that pages draw. */
  originals: ReadonlyMap<string, string>
}

interface Question extends FilmLight {
  fps: number
  sources: readonly Source[]
  /** For what FFmpeg reads beside the sources. */
  folder: string
  probe: Probe
  /** Those that were made already, by the tables for ordinary pictures. */
  tables: Map<string, Promise<string>>
}

/** Which pictures a frame shows where, whatever lies over them. */
export const picturesIn = ({ pictures }: MixedFrame) =>
  pictures.map(({ use, source, box }) => `${use} ${source} ${box}`).join()

/** A layer as it goes into an HDR film. */
export interface LitLayer extends SteadyLayer {
  /** Its source is the footage itself, in the film's light; others are made for ordinary screens. */
  isOwn: boolean
}

const isOpaque = ({ opacities }: SteadyLayer) => opacities.every((one) => one === 1)

/** Layers of which at least one is footage in the film's light; null for frames that a page has to draw. */
export async function ownLightOf(
  frames: readonly MixedFrame[],
  { fps, sources, originals, folder, tables, ...question }: Question,
): Promise<LitLayer[] | null> {
  const [first] = frames
  if (!first?.pictures.length || frames.some((frame) => picturesIn(frame) !== picturesIn(first))) return null
  const layers = steadyLayers(frames, { fps, sources }) ?? []
  const { hdrMode } = question
  const tableFor = (colours: string | undefined, from: HdrMode) => {
    const name = `${from} ${colours}`
    const table = tables.get(name) ?? brightTable(colours, { from, to: hdrMode, folder })
    tables.set(name, table)
    return table
  }
  const found = layers.map(async (layer, i): Promise<LitLayer> => {
    const { source, place } = layer
    const path = originals.get(source.path)
    if (!path) return { ...layer, isOwn: false }
    const count = frames.at(-1)!.pictures[i]!.place - place + 1
    const holds = (hdrMode: HdrMode) =>
      holdsPictures(path, { ...question, hdrMode, place, count, fps: source.fps }).catch(() => false)
    const own = { ...layer, isOwn: true, source: { ...source, path } }
    if (await holds(hdrMode)) {
      if (source.colours) own.source.colours = await tableFor(source.colours, hdrMode)
      return own
    }
    const other = hdrMode === 'hlg' ? 'hdr10' : 'hlg'
    if (!(await holds(other))) return { ...layer, isOwn: false }
    own.source.colours = await tableFor(source.colours, other)
    return own
  })
  const lit = await Promise.all(found)
  return lit.some(({ isOwn }) => isOwn) ? lit : null
}

interface Graph {
  /** From the back to the front. */
  layers: readonly LitLayer[]
  film: Size
  /** Of the colour behind all clips. */
  ground: readonly number[]
  hdrMode: HdrMode
  fps: number
  /** Of each frame, or one for all of them. */
  stills: readonly (StillLayer | null)[]
  folder: string
  name: string
}

/** Nothing may mix with colours that are stored once for four pixels and belong to others. */
const IN_FULL = 'scale=flags=neighbor'

const MOST = 1023
const wordsOf = (words: Uint16Array<ArrayBuffer>) => new Uint8Array(words.buffer)

/** How much a picture covers, as FFmpeg reads it beside pictures of 10 bits; nobody looks at its colours. */
function coverWords(cover: Uint8Array) {
  const words = new Uint16Array((cover.length * 3) / 2)
  for (let i = 0; i < cover.length; i++) words[i] = Math.round((cover[i]! / 255) * MOST)
  return wordsOf(words)
}

/** A tiny picture for each frame that says how much of a layer is seen. */
const strengths = ({ opacities }: SteadyLayer) =>
  wordsOf(Uint16Array.from(opacities.flatMap((one) => Array(6).fill(Math.round(MOST * one)))))

const TINY = { width: 2, height: 2 }

/** Lays what pages draw and footage over each other in the light of an HDR film: FFmpeg's inputs and filters. */
export async function ownLightArgs({
  layers,
  film,
  ground,
  hdrMode,
  fps,
  stills,
  folder,
  name,
}: Graph): Promise<string[]> {
  const inputs: string[][] = []
  const chains: string[] = []
  const read = (input: string[]) => `[${inputs.push(input) - 1}:V:0]`
  const readRaw = async (bytes: Uint8Array, format: string, { width, height }: Size) => {
    const path = join(folder, `${name}-${inputs.length}`)
    await writeFile(path, bytes)
    const size = ['-s', `${width}x${height}`, '-framerate', `${fps}`]
    return read(['-f', 'rawvideo', '-pix_fmt', format, ...size, '-i', path])
  }
  const lit = (format: string) => [toFilmLight(hdrMode, '709'), `format=${format}`]

  /** How much of each pixel a layer covers; null when nothing lies under it. */
  async function coverOfLayer(layer: LitLayer, seen: SeenPart, name: string) {
    const { opacities, source } = layer
    const [opacity] = opacities
    const isSteady = opacities.every((one) => one === opacity)
    if (isSteady && opacity === 1 && !seen.beside.some(Boolean) && !source.cover) return null
    const cover = isSteady
      ? await readRaw(coverWords(coverOf(seen, opacity!, film, source.cover)), BRIGHT.film, seen.outer)
      : await readRaw(strengths(layer), BRIGHT.film, TINY)
    const { width, height } = seen.outer
    const spread = isSteady ? frozen(fps) : [...inStep(fps), `scale=${width}:${height}:flags=neighbor`]
    chains.push(`${cover}${[...spread, 'setsar=1'].join()}[cover${name}]`)
    return `[cover${name}]`
  }

  let below = ''
  const seenParts = layers.map(({ box }) => seenPart(box, film))
  const [lowest, part] = [layers[0]!, seenParts[0]!]
  const hidesGround =
    part.width === film.width && part.height === film.height && !lowest.source.cover && isOpaque(lowest)
  if (!hidesGround) {
    const picture = new Uint8Array(bytesOf(film))
    fillPicture(picture, film, ground)
    const filters = [...lit(BRIGHT.film), ...frozen(fps)]
    chains.push(`${await readRaw(picture, 'yuv420p', film)}${filters.join()}[ground]`)
    below = '[ground]'
  }
  for (const [i, layer] of layers.entries()) {
    const seen = seenParts[i]!
    if (seen.width <= 0 || seen.height <= 0) continue
    const placed = layer.isOwn ? placing(layer, seen, BRIGHT) : [...placing(layer, seen), ...lit(BRIGHT.film)]
    const filters = [...rhythm(layer, fps), ...placed, `format=${BRIGHT.film}`, 'setsar=1']
    chains.push(`${read(reading(layer))}${filters.join()}[own${i}]`)
    let own = `[own${i}]`
    const cover = await coverOfLayer(layer, seen, `${i}`)
    if (cover) {
      chains.push(`${own}${cover}mergeplanes=map1p=1:map2p=2:map3s=1:format=yuva420p10le[covering${i}]`)
      own = `[covering${i}]`
    }
    if (below) chains.push(`${below}${own}overlay=${seen.outer.x}:${seen.outer.y}:format=yuv420p10[both${i}]`)
    below = below ? `[both${i}]` : own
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
    const size = ['-s', `${box.width}x${box.height}`, '-framerate', `${fps}`]
    const input = ['-f', 'rawvideo', '-pix_fmt', 'yuva420p', ...size, '-i', titles]
    const light = [IN_FULL, 'format=yuva444p', ...lit('yuva444p10le'), 'scale=flags=area']
    chains.push(`${read(input)}${[...inStep(fps), ...light, 'format=yuva420p10le'].join()}[titles]`)
    chains.push(`${below}[titles]overlay=${box.x}:${box.y}:format=yuv420p10[titled]`)
    below = '[titled]'
  }
  chains.push(`${below}setsar=0[film]`)
  return [...inputs.flat(), '-filter_complex', chains.join(';'), '-map', '[film]']
}
