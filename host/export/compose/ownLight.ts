import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { HdrMode } from '@/common/export'
import type { Size } from '@/common/geometry'
import { failureOf, readTraits, runFfmpeg } from '@/host/media'
import { toFilmLight } from '../encoding/filmLight'
import type { Probe } from '../plain'
import { holdsPictures } from '../plain/source'
import { brightTable } from './brightColours'
import { BRIGHT } from './colours'
import { coverOf, frozen, inStep, placing, reading, rhythm, type SeenPart, seenPart } from './graph'
import type { MixedFrame, Source } from './mixer'
import { type Titles, titlesOver } from './ownLightTitles'
import { bytesOf, fillPicture, planesOf } from './planes'
import { type SteadyLayer, steadyLayers } from './steady'
import { turning } from './turned'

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

/** Which clips a frame shows. */
export const usesIn = ({ pictures }: MixedFrame) => pictures.map(({ use }) => use).join()

/** Which pictures a frame shows where, whatever lies over them. */
const picturesIn = ({ pictures }: MixedFrame) =>
  pictures.map(({ use, source, box }) => `${use} ${source} ${box}`).join()

const isOpaque = ({ opacities }: SteadyLayer) => opacities.every((one) => one === 1)

/** What frames with footage in the film's light are made of. */
export interface OwnLight {
  /** Like those of ordinary pictures, but footage itself in place of its copies. */
  sources: Source[]
  /** Null where something moves or lies beside whole pixels: such frames are mixed one by one. */
  layers: SteadyLayer[] | null
}

/** Null for frames without such footage, which a page has to draw. */
export async function ownLightOf(
  frames: readonly MixedFrame[],
  { fps, sources, originals, folder, tables, ...question }: Question,
): Promise<OwnLight | null> {
  const { hdrMode } = question
  const tableFor = (colours: string | undefined, from: HdrMode) => {
    const name = `${from} ${colours}`
    const table = tables.get(name) ?? brightTable(colours, { from, to: hdrMode, folder })
    tables.set(name, table)
    return table
  }
  /** Null for HDR footage that can't be read picture by picture: only a page's copy of it is brought to its light. */
  const litSource = async (source: Source, first: number, last: number): Promise<Source | null> => {
    const path = originals.get(source.path)
    if (!path) return source
    const span = { place: first, count: last - first + 1, fps: source.fps }
    const holds = (hdrMode: HdrMode) =>
      holdsPictures(path, { ...question, ...span, hdrMode }).catch(() => false)
    const own = { ...source, path, isBright: true }
    if (await holds(hdrMode))
      return source.colours ? { ...own, colours: await tableFor(source.colours, hdrMode) } : own
    const other = hdrMode === 'hlg' ? 'hdr10' : 'hlg'
    if (await holds(other)) return { ...own, colours: await tableFor(source.colours, other) }
    return (await readTraits(path)).hdr ? null : source
  }
  const places = new Map<number, number[]>()
  for (const { source, place } of frames.flatMap(({ pictures }) => pictures)) {
    const [first, last] = places.get(source) ?? [place, place]
    places.set(source, [Math.min(first!, place), Math.max(last!, place)])
  }
  const found = await Promise.all(
    [...places].map(([index, [first, last]]) => litSource(sources[index]!, first!, last!)),
  )
  if (found.includes(null) || !found.some((source) => source?.isBright)) return null
  const lit = [...sources]
  for (const [i, index] of [...places.keys()].entries()) lit[index] = found[i]!
  const isSteady = frames.every((frame) => picturesIn(frame) === picturesIn(frames[0]!))
  return { sources: lit, layers: isSteady ? steadyLayers(frames, { fps, sources: lit }) : null }
}

interface Graph extends Titles {
  /** From the back to the front. */
  layers: readonly SteadyLayer[]
  film: Size
  /** Of the colour behind all clips. */
  ground: readonly number[]
  folder: string
  name: string
}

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
  async function coverOfLayer(layer: SteadyLayer, seen: SeenPart, name: string) {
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
    const placed = layer.source.isBright
      ? placing(layer, seen, BRIGHT)
      : [...placing(layer, seen), ...lit(BRIGHT.film)]
    const { input, filters: first } = reading(layer)
    const upright = [...first, ...rhythm(layer, fps), ...turning(layer.source)]
    const filters = [...upright, ...placed, `format=${BRIGHT.film}`, 'setsar=1']
    chains.push(`${read(input)}${filters.join()}[own${i}]`)
    let own = `[own${i}]`
    const cover = await coverOfLayer(layer, seen, `${i}`)
    if (cover) {
      chains.push(`${own}${cover}mergeplanes=map1p=1:map2p=2:map3s=1:format=yuva420p10le[covering${i}]`)
      own = `[covering${i}]`
    }
    if (below) chains.push(`${below}${own}overlay=${seen.outer.x}:${seen.outer.y}:format=yuv420p10[both${i}]`)
    below = below ? `[both${i}]` : own
  }
  const titles = await titlesOver(
    below,
    { hdrMode, fps, stills },
    { path: join(folder, name), input: inputs.length },
  )
  if (titles) {
    inputs.push(titles.input)
    chains.push(...titles.chains)
    below = '[titled]'
  }
  chains.push(`${below}setsar=0[film]`)
  return [...inputs.flat(), '-filter_complex', chains.join(';'), '-map', '[film]']
}

interface Mixed extends Titles {
  film: Size
  folder: string
  name: string
}

/** FFmpeg's inputs and filters for a film whose pictures come mixed, without what pages draw over them. */
export async function mixedLightArgs({ film, folder, name, ...titles }: Mixed): Promise<string[]> {
  const { fps } = titles
  const size = ['-s', `${film.width}x${film.height}`, '-framerate', `${fps}`]
  const mixed = ['-f', 'rawvideo', '-pix_fmt', BRIGHT.film, ...size, '-i', 'pipe:0']
  const above = await titlesOver('[mixed]', titles, { path: join(folder, name), input: 1 })
  const chains = [`[0:V:0]${inStep(fps).join()}[mixed]`, ...(above?.chains ?? [])]
  const graph = [...chains, `${above ? '[titled]' : '[mixed]'}setsar=0[film]`].join(';')
  return [...mixed, ...(above?.input ?? []), '-filter_complex', graph, '-map', '[film]']
}

export async function litCodes(colour: readonly number[], hdrMode: HdrMode, folder: string) {
  const path = join(folder, `ground-${hdrMode}`)
  const picture = new Uint8Array(bytesOf(TINY))
  fillPicture(picture, TINY, colour)
  await writeFile(path, picture)
  const raw = (format: string) => ['-f', 'rawvideo', '-pix_fmt', format]
  const input = [...raw('yuv420p'), '-s', `${TINY.width}x${TINY.height}`, '-i', path]
  const result = await runFfmpeg([...input, '-vf', toFilmLight(hdrMode, '709'), ...raw(BRIGHT.film), '-'])
  const failure = failureOf('ffmpeg', result)
  if (failure) throw new Error(failure)
  const words = new Uint16Array(new Uint8Array(result.stdout).buffer)
  return planesOf(words, TINY).map(({ bytes }) => bytes[0]!)
}
