import { writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { hexOfRgb, rgbOfHex } from '@/common/colour'
import { COLOUR_SIDE, COLOUR_STEP, COLOURS, type HdrMode } from '@/common/export'
import { ffmpegOutput } from '@/host/media'
import { TRANSFERS } from '../encoding/filmLight'
import { cubeText, pathInGraph, WHITE } from './colours'

/** As copies of HDR footage are made for ordinary screens: paper is white there, and all that is brighter gets room. */
const [PAPER_NITS, BRIGHTEST_NITS, KNEE] = [203, 1000, 0.5]
/** The curve by which zscale reads and writes ordinary films. */
const SCREEN_GAMMA = 2.4

const PEAK = BRIGHTEST_NITS / PAPER_NITS
/** Above the knee a screen shows `STEEP * (light + RISE) / (light + BEND)`. */
const RISE = (-KNEE * KNEE * (PEAK - 1)) / (KNEE * KNEE - 2 * KNEE + PEAK)
const BEND = (KNEE * KNEE - 2 * KNEE * PEAK + PEAK) / (PEAK - 1)
const STEEP = (BEND + KNEE) ** 2 / (BEND - RISE)

/** How bright a screen shows what is this much brighter than paper. */
const onScreen = (light: number) => (light <= KNEE ? light : (STEEP * (light + RISE)) / (light + BEND))

/** The light of what a screen shows so bright. */
const offScreen = (shown: number) =>
  shown <= KNEE ? shown : Math.min(PEAK, (shown * BEND - STEEP * RISE) / (STEEP - shown))

const SIZE = `${COLOUR_SIDE}x${COLOUR_SIDE ** 2}`
/** FFmpeg stores green first, then blue, then red. */
const PLANES = [2, 0, 1]

/** Has FFmpeg change a picture that shows every colour once. */
async function changed(colours: Float32Array, filters: string, format: string, name: string) {
  const from = `${name}.raw`
  const is16Bit = format === 'gbrp16le'
  const stored = is16Bit ? new Uint16Array(colours.length) : new Float32Array(colours.length)
  const place = (i: number, c: number) => PLANES[c]! * COLOURS + i
  for (let i = 0; i < COLOURS; i++)
    for (let c = 0; c < 3; c++) {
      const value = colours[i * 3 + c]!
      stored[place(i, c)] = is16Bit ? Math.round(Math.min(1, Math.max(0, value)) * WHITE * 65_535) : value
    }
  await writeFile(from, new Uint8Array(stored.buffer))
  const raw = ['-f', 'rawvideo', '-pix_fmt', format]
  const output = await ffmpegOutput([...raw, '-s', SIZE, '-i', from, '-vf', filters, ...raw, '-'])
  const bytes = new Uint8Array(output).buffer
  const read = is16Bit ? new Uint16Array(bytes) : new Float32Array(bytes)
  const scale = is16Bit ? WHITE * 65_535 : 1
  const after = new Float32Array(colours.length)
  for (let i = 0; i < COLOURS; i++) for (let c = 0; c < 3; c++) after[i * 3 + c] = read[place(i, c)]! / scale
  return after
}

/** All colours that a table knows. */
function everyColour() {
  const codeOf = (place: number) => Math.min(255, place * COLOUR_STEP) / 255
  const colours = new Float32Array(COLOURS * 3)
  for (let i = 0; i < COLOURS; i++)
    for (let c = 0; c < 3; c++) colours[i * 3 + c] = codeOf(Math.floor(i / COLOUR_SIDE ** c) % COLOUR_SIDE)
  return colours
}

/** By how much a page has to darken its own colours to show them like HDR footage, for brightness in equal steps. */
export const paperShades = Array.from({ length: COLOUR_SIDE }, (_, i) => {
  const code = i / (COLOUR_SIDE - 1)
  return code ? onScreen(code ** SCREEN_GAMMA) ** (1 / SCREEN_GAMMA) / code : 1
})

/** The same for one colour, as pages name it; others than hexadecimal ones stay. */
export function shadeOf(colour: string): string {
  const codes = rgbOfHex(colour)
  if (!codes) return colour
  const shade = paperShades[Math.round((Math.max(...codes) / 255) * (COLOUR_SIDE - 1))]!
  return hexOfRgb(codes.map((code) => code * shade))
}

interface Light {
  /** That of the footage. */
  from: HdrMode
  /** That of the film. */
  to: HdrMode
  folder: string
}

const raw = (curve: string) => `min=gbr:m=gbr:rin=full:r=full:npl=${PAPER_NITS}:${curve}`

/** Writes which colours of an HDR film have this light. */
async function filmTable(light: Float32Array, to: HdrMode, name: string) {
  const back = raw(`tin=linear:pin=709:t=${TRANSFERS[to]}:p=2020`)
  const table = await changed(light, `zscale=${back}`, 'gbrpf32le', name)
  await writeFile(`${name}.cube`, cubeText(table))
  return `${name}.cube`
}

/** A table that gives pages' pictures of HDR footage the light that it had, of which a screen shows a part. */
export function pageTable({ to, folder }: Pick<Light, 'to' | 'folder'>): Promise<string> {
  const shown = everyColour().map((code) => code ** SCREEN_GAMMA)
  const light = shown.map((value, i) => {
    const first = i - (i % 3)
    const brightest = Math.max(shown[first]!, shown[first + 1]!, shown[first + 2]!, 1e-6)
    return (value * offScreen(brightest)) / brightest
  })
  return filmTable(light, to, join(folder, `page-${to}`))
}

/**
 * Makes of a table for ordinary pictures one for HDR footage: each colour changes as it would on a screen, and keeps as
 * much more light as it had there. Without a table only the light is that of the film. Answers the new table's path.
 */
export async function brightTable(path: string | undefined, { from, to, folder }: Light): Promise<string> {
  const name = join(folder, `bright-${from}-${to}-${path ? basename(path, '.cube') : 'same'}`)
  const light = await changed(
    everyColour(),
    `zscale=${raw(`tin=${TRANSFERS[from]}:pin=2020:t=linear:p=2020`)},format=gbrpf32le,zscale=p=709`,
    'gbrpf32le',
    name,
  )
  /** How much brighter a colour is than a screen shows it. */
  const more = new Float32Array(COLOURS)
  for (let i = 0; i < COLOURS; i++) {
    const brightest = Math.max(light[i * 3]!, light[i * 3 + 1]!, light[i * 3 + 2]!, 1e-6)
    more[i] = brightest / onScreen(brightest)
  }
  const shown = light.map((value, i) => Math.max(0, value / more[Math.floor(i / 3)]!) ** (1 / SCREEN_GAMMA))
  const lookUp = path && `lut3d=${pathInGraph(path)}:interp=tetrahedral`
  const graded = lookUp ? await changed(shown, lookUp, 'gbrp16le', name) : shown
  const lit = graded.map((value, i) => value ** SCREEN_GAMMA * more[Math.floor(i / 3)]!)
  return filmTable(lit, to, name)
}
