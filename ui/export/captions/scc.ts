import { type CaptionCue, sccTimecode } from './cues'

type BytePair = readonly [number, number]

/** Line-21 commands, without parity. */
const CEA608_CODES = {
  /** Resume caption loading. */
  RCL: [0x14, 0x20],
  /** Roll-up with two rows. */
  RU2: [0x14, 0x25],
  /** Resume direct captioning. */
  RDC: [0x14, 0x29],
  /** Erase displayed memory. */
  EDM: [0x14, 0x2c],
  /** Erase non-displayed memory. */
  ENM: [0x14, 0x2e],
  /** End of caption. */
  EOC: [0x14, 0x2f],
} as const satisfies Record<string, BytePair>

const PREAMBLES: readonly BytePair[] = [
  [0x11, 0x40],
  [0x11, 0x60],
  [0x12, 0x40],
  [0x12, 0x60],
  [0x15, 0x40],
  [0x15, 0x60],
  [0x16, 0x40],
  [0x16, 0x60],
  [0x17, 0x40],
  [0x17, 0x60],
  [0x10, 0x40],
  [0x13, 0x40],
  [0x13, 0x60],
  [0x14, 0x40],
  [0x14, 0x60],
]

/** Opens a row with white text at its left edge. */
const cea608PreambleCode = (row: number): BytePair => PREAMBLES[row - 1] ?? PREAMBLES[14]!

interface Cea608Event {
  time: number
  bytes: BytePair
}

/** Two fields carry one pair of bytes each about every 33 ms. */
const STEP = 0.033
const MOST_CHARACTERS = 32
const MOST_ROWS = 4
const LOWEST_ROW = 15

/** Line 21 knows seven bits: letters lose their marks rather than become others. */
const plainText = (text: string) =>
  text
    .replaceAll('ß', 'ss')
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .replace(/\s/g, ' ')
    .replace(/[^ -~]/gu, '?')

/** The text in rows that a television can show; `left` is what no row has room for. */
export function sccRows(text: string): { rows: string[]; left: string } {
  const rows: string[] = []
  for (const line of text.split(/\r?\n/)) {
    let row = ''
    for (const word of plainText(line).split(' ').filter(Boolean)) {
      if (row && row.length + 1 + word.length > MOST_CHARACTERS) {
        rows.push(row)
        row = ''
      }
      row = row ? `${row} ${word}` : word
      // A word longer than a row goes on in the next one.
      for (; row.length > MOST_CHARACTERS; row = row.slice(MOST_CHARACTERS))
        rows.push(row.slice(0, MOST_CHARACTERS))
    }
    if (row) rows.push(row)
  }
  return { rows: rows.slice(0, MOST_ROWS), left: rows.slice(MOST_ROWS).join(' ') }
}

const OPENINGS: Record<string, readonly BytePair[]> = {
  popup: [CEA608_CODES.RCL, CEA608_CODES.ENM],
  rollup: [CEA608_CODES.RU2],
  painton: [CEA608_CODES.RDC],
}

function eventsOf({
  startTime,
  endTime,
  text,
  style = 'popup',
  row = LOWEST_ROW,
}: CaptionCue): Cea608Event[] {
  const at = (steps: number, bytes: BytePair): Cea608Event => ({ time: startTime + steps * STEP, bytes })
  const { rows } = sccRows(text)
  let step = 2
  let end = step
  const written = rows.flatMap((sent, i) => {
    const pairs = sent.match(/..?/g) ?? []
    const first = step
    end = first + sent.length / 2
    step += pairs.length
    return [
      at(first, cea608PreambleCode(Math.max(1, row - rows.length + 1 + i))),
      ...pairs.map((pair, index) => at(first + index, [pair.charCodeAt(0), pair.charCodeAt(1) || 0])),
    ]
  })
  return [
    ...OPENINGS[style]!.map((code, index) => at(index, code)),
    ...written,
    ...(style === 'popup' ? [at(end, CEA608_CODES.EOC)] : []),
    { time: endTime, bytes: CEA608_CODES.EDM },
  ]
}

const cea608Events = (cues: readonly CaptionCue[]): Cea608Event[] =>
  cues.flatMap(eventsOf).toSorted((a, b) => a.time - b.time)

/** The high bit makes the number of ones odd. */
function withParity(byte: number): string {
  const ones = byte.toString(2).replaceAll('0', '').length
  return (ones % 2 ? byte : byte | 0x80).toString(16).padStart(2, '0')
}

export function buildSccText(cues: readonly CaptionCue[], fps = 30): string {
  const groups = new Map<string, string[]>()
  for (const { time, bytes } of cea608Events(cues)) {
    const timecode = sccTimecode(time, fps)
    groups.set(timecode, [...(groups.get(timecode) ?? []), bytes.map(withParity).join('')])
  }
  const lines = [...groups].map(([timecode, pairs]) => `${timecode}\t${pairs.join(' ')}`)
  return `${['Scenarist_SCC V1.0', ...lines].join('\n\n')}\n`
}
