import { join } from 'node:path'
import { counted } from '@/common/basics'

interface Order {
  width: number
  height: number
  seed?: number
  prompt?: string
  /** Names of the pictures that go along. */
  references?: readonly string[]
  /** Where uploaded files lie. */
  inputs: string
}

/** A part of the picture, as fractions of its sides. */
type Place = readonly [x: number, y: number, width: number, height: number]

const inRow = (
  count: number,
  from: number,
  to: number,
  [top, height]: readonly [number, number],
): Place[] => {
  const step = (to - from) / count
  return Array.from({ length: count }, (_, index) => [from + step * (index + 0.2), top, step * 0.6, height])
}

/** What is asked for by its first words, and where its figures stand on the plain ground. */
const SHEETS: readonly { words: string; figures: readonly Place[] }[] = [
  {
    words: 'CHARACTER REFERENCE SHEET',
    figures: [[0.06, 0.06, 0.2, 0.38], [0.06, 0.54, 0.2, 0.38], ...inRow(4, 0.36, 1, [0.08, 0.84])],
  },
  {
    words: 'PRODUCT REFERENCE SHEET',
    figures: [[0.05, 0.15, 0.38, 0.7], ...inRow(3, 0.5, 1, [0.3, 0.4])],
  },
  { words: 'TURNAROUND of ONE', figures: inRow(4, 0, 1, [0.1, 0.8]) },
]

const GROUND = '0xe4e4e4'
/** Sources without an end draw several pictures ahead. */
const ONCE = 'duration=0.04'
const PICTURE = ['-frames:v', '1', '-threads', '1', '-compression_level', '3']
/** Bright enough for dark letters; each seed has its own. */
const colourOf = (seed: number) =>
  `0x${[5, 11, 17].map((shift) => (96 + ((seed >>> shift) % 128)).toString(16).padStart(2, '0')).join('')}`

const px = (part: number, side: number) => Math.round(part * side)

/** Options of FFmpeg for one picture: figures where a sheet is asked for, else the pictures that went along. */
export function picture({ width, height, seed = 0, prompt = '', references = [], inputs }: Order): string[] {
  const sheet = SHEETS.find(({ words }) => prompt.includes(words))
  const size = px(1 / 40, Math.min(width, height) * 1.4)
  const write = (text: string, [x, y]: readonly number[], line: number) =>
    `drawtext=font=Sans:text='${text}':fontsize=${size}:fontcolor=black:x=${x}:y=${y! + line * size * 1.3}`
  const label = (x: number, y: number) => [
    write(`${seed}`, [x, y], 0),
    write(counted(references.length, 'Bild', 'Bilder'), [x, y], 1),
  ]
  if (sheet) {
    const boxes = sheet.figures.map(
      ([x, y, w, h]) =>
        `drawbox=${px(x, width)}:${px(y, height)}:${px(w, width)}:${px(h, height)}:${colourOf(seed)}:fill`,
    )
    const [x, y] = sheet.figures[0]!
    const filters = [...boxes, ...label(px(x, width) + 8, px(y, height) + 8)].join(',')
    const ground = `color=${GROUND}:size=${width}x${height}:${ONCE}`
    return ['-f', 'lavfi', '-i', ground, '-vf', filters, ...PICTURE]
  }
  const ground = `gradients=size=${width}x${height}:seed=${seed % 10_000}:nb_colors=4:${ONCE}`
  const cell = Math.floor(width / Math.max(1, references.length))
  const shown = references.map(
    (_, index) =>
      `[${index + 1}:v]scale=${cell}:${px(0.7, height)}:force_original_aspect_ratio=decrease[r${index}]`,
  )
  const laid = references.map(
    (_, index) => `[l${index}][r${index}]overlay=${cell * index}:${px(0.05, height)}[l${index + 1}]`,
  )
  const box = `drawbox=0:${px(0.85, height)}:${width}:${px(0.15, height)}:${colourOf(seed)}:fill`
  const last = `[l${references.length}]${[box, ...label(16, px(0.87, height))].join(',')}`
  return [
    ...['-f', 'lavfi', '-i', ground],
    ...references.flatMap((name) => ['-i', join(inputs, name)]),
    ...['-filter_complex', [...shown, '[0:v]null[l0]', ...laid, last].join(';'), ...PICTURE],
  ]
}
