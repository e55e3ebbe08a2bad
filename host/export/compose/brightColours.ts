import { writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { COLOUR_SIDE, COLOUR_STEP, COLOURS, type HdrMode } from '@/common/export'
import { failureOf, runFfmpeg } from '@/host/media'
import { TRANSFERS } from '../encoding/filmLight'
import { cubeText, pathInGraph, WHITE } from './colours'

/** As copies of HDR footage are made for ordinary screens: paper is white there, and all that is brighter gets room. */
const [PAPER_NITS, BRIGHTEST_NITS, KNEE] = [203, 1000, 0.5]
/** The curve by which zscale reads and writes ordinary films. */
const SCREEN_GAMMA = 2.4

/** How bright a screen shows what is this much brighter than paper. */
function onScreen(light: number): number {
  if (light <= KNEE) return light
  const peak = BRIGHTEST_NITS / PAPER_NITS
  const a = (-KNEE * KNEE * (peak - 1)) / (KNEE * KNEE - 2 * KNEE + peak)
  const b = (KNEE * KNEE - 2 * KNEE * peak + peak) / (peak - 1)
  return (((b * b + 2 * b * KNEE + KNEE * KNEE) / (b - a)) * (light + a)) / (light + b)
}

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
  const result = await runFfmpeg([...raw, '-s', SIZE, '-i', from, '-vf', filters, ...raw, '-'])
  const failure = failureOf('ffmpeg', result)
  if (failure) throw new Error(failure)
  const bytes = new Uint8Array(result.stdout).buffer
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

interface Light {
  /** That of the footage. */
  from: HdrMode
  /** That of the film. */
  to: HdrMode
  folder: string
}

/**
 * Makes of a table for ordinary pictures one for HDR footage: each colour changes as it would on a screen, and keeps as
 * much more light as it had there. Without a table only the light is that of the film. Answers the new table's path.
 */
export async function brightTable(path: string | undefined, { from, to, folder }: Light): Promise<string> {
  const name = join(folder, `bright-${from}-${to}-${path ? basename(path, '.cube') : 'same'}`)
  const raw = (curve: string) => `min=gbr:m=gbr:rin=full:r=full:npl=${PAPER_NITS}:${curve}`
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
  const back = raw(`tin=linear:pin=709:t=${TRANSFERS[to]}:p=2020`)
  const table = await changed(lit, `zscale=${back}`, 'gbrpf32le', name)
  await writeFile(`${name}.cube`, cubeText(table))
  return `${name}.cube`
}
