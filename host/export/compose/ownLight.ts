import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { getOrMake } from '@/common/basics'
import type { HdrMode } from '@/common/export'
import type { Size } from '@/common/geometry'
import { ffmpegOutput, readTraits } from '@/host/media'
import { toFilmLight } from '../encoding/filmLight'
import { holdsPictures, type Probe } from '../plain/source'
import { brightTable } from './brightColours'
import { BRIGHT } from './colours'
import { type Graph, inStep, overlaid } from './graph'
import type { MixedFrame, Source } from './mixer'
import { type Titles, titlesOver } from './ownLightTitles'
import { bytesOf, fillPicture, planesOf } from './planes'
import { type SteadyLayer, steadyLayers } from './steady'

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
  const tableFor = (colours: string | undefined, from: HdrMode) =>
    getOrMake(tables, `${from} ${colours}`, () => brightTable(colours, { from, to: hdrMode, folder }))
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

const MOST = 1023

/** How much a picture covers, as FFmpeg reads it beside pictures of 10 bits; nobody looks at its colours. */
function coverWords(cover: ArrayLike<number>) {
  const words = new Uint16Array((cover.length * 3) / 2)
  for (let i = 0; i < cover.length; i++) words[i] = Math.round((cover[i]! / 255) * MOST)
  return new Uint8Array(words.buffer)
}

const TINY = { width: 2, height: 2 }

/** Lays what pages draw and footage over each other in the light of an HDR film: FFmpeg's inputs and filters. */
export async function ownLightArgs({ hdrMode, stills, ...graph }: Graph & Titles): Promise<string[]> {
  const { inputs, chains, below } = await overlaid(graph, {
    lit: [toFilmLight(hdrMode, '709'), `format=${BRIGHT.film}`],
    covers: { format: BRIGHT.film, bytesOf: coverWords },
    covering: 'mergeplanes=map1p=1:map2p=2:map3s=1:format=yuva420p10le',
    over: ':format=yuv420p10',
  })
  const { fps, folder, name } = graph
  const file = { path: join(folder, name), input: inputs.length }
  const titles = await titlesOver(below, { hdrMode, fps, stills }, file)
  if (titles) {
    inputs.push(titles.input)
    chains.push(...titles.chains)
  }
  chains.push(`${titles ? '[titled]' : below}setsar=0[film]`)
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
  const output = await ffmpegOutput([...input, '-vf', toFilmLight(hdrMode, '709'), ...raw(BRIGHT.film), '-'])
  const words = new Uint16Array(new Uint8Array(output).buffer)
  return planesOf(words, TINY).map(({ bytes }) => bytes[0]!)
}
