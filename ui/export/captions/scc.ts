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

/** Line 21 knows seven bits: letters lose their marks rather than become others. */
const plainText = (text: string) =>
  text
    .replaceAll('ß', 'ss')
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .replace(/\s/g, ' ')
    .replace(/[^ -~]/gu, '?')

const OPENINGS: Record<string, readonly BytePair[]> = {
  popup: [CEA608_CODES.RCL, CEA608_CODES.ENM],
  rollup: [CEA608_CODES.RU2],
  painton: [CEA608_CODES.RDC],
}

function eventsOf({ startTime, endTime, text, style = 'popup', row = 15 }: CaptionCue): Cea608Event[] {
  const at = (steps: number, bytes: BytePair): Cea608Event => ({ time: startTime + steps * STEP, bytes })
  const sent = plainText(text).slice(0, MOST_CHARACTERS)
  const pairs = sent.match(/..?/g) ?? []
  return [
    ...OPENINGS[style]!.map((code, index) => at(index, code)),
    at(2, cea608PreambleCode(row)),
    ...pairs.map((pair, index) => at(2 + index, [pair.charCodeAt(0), pair.charCodeAt(1) || 0])),
    ...(style === 'popup' ? [at(2 + sent.length / 2, CEA608_CODES.EOC)] : []),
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
