import type { CaptionCue } from './cues'
import { type BytePair, bytesOf, sccRows } from './line21Text'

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
  /** End of caption: what was loaded is seen. */
  EOC: [0x14, 0x2f],
} as const satisfies Record<string, BytePair>

/** Whether a command shows or hides something at once. */
export const changesScreen = (pair: BytePair) => pair === CEA608_CODES.EOC || pair === CEA608_CODES.EDM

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
const LOWEST_ROW = 15

/** Opens a row with white text at its left edge. */
const cea608PreambleCode = (row: number): BytePair => PREAMBLES[row - 1] ?? PREAMBLES[LOWEST_ROW - 1]!

/** Commands are sent twice, so that one broken picture loses none; televisions heed the first. */
const twice = (code: BytePair): BytePair[] => [code, code]

const OPENINGS = {
  popup: [CEA608_CODES.ENM, CEA608_CODES.RCL],
  rollup: [CEA608_CODES.RU2],
  painton: [CEA608_CODES.RDC],
} as const

function lettersOf({ text, style = 'popup', row = LOWEST_ROW }: CaptionCue): BytePair[] {
  const { rows } = sccRows(text)
  return [
    ...OPENINGS[style].flatMap(twice),
    ...rows.flatMap((written, i) => [
      ...twice(cea608PreambleCode(Math.max(1, row - rows.length + 1 + i))),
      ...bytesOf(written),
    ]),
  ]
}

/**
 * What line 21 carries, by the number of the picture. The letters of a caption travel before its time, and all appear
 * at once with the command that ends them.
 */
export function line21(cues: readonly CaptionCue[], pictureAt: (seconds: number) => number) {
  const sent = new Map<number, BytePair>()
  let at = 0
  /** When the caption before has to go. */
  let erase: number | null = null
  const send = (codes: readonly BytePair[]) => {
    for (const code of codes) sent.set(at++, code)
  }
  const clear = () => {
    at = Math.max(at, erase ?? 0)
    erase = null
    send(twice(CEA608_CODES.EDM))
  }
  for (const cue of cues.toSorted((a, b) => a.startTime - b.startTime)) {
    const shown = pictureAt(cue.startTime)
    const letters = lettersOf(cue)
    const isLoaded = (cue.style ?? 'popup') === 'popup'
    const begin = isLoaded ? shown - letters.length : shown
    // The next caption takes the place of the one before it.
    if (erase !== null && erase + 2 > shown) erase = null
    if (erase !== null && erase + 2 <= begin) clear()
    at = Math.max(at, erase === null ? begin : begin - 2)
    for (const [i, code] of letters.entries()) {
      if (erase !== null && at >= erase && code !== letters[i - 1]) clear()
      send([code])
    }
    if (erase !== null) clear()
    if (isLoaded) send(twice(CEA608_CODES.EOC))
    erase = Math.max(at, pictureAt(cue.endTime))
  }
  if (erase !== null) clear()
  return sent
}

/** The high bit makes the number of ones odd. */
export function withParity(byte: number): number {
  const ones = byte.toString(2).replaceAll('0', '').length
  return ones % 2 ? byte : byte | 0x80
}
