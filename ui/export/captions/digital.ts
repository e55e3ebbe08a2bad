import { getOrMake } from '@/common/basics'
import type { CaptionCue } from './cues'
import { likely, UNKNOWN, withoutMarks, wrapped } from './line21Text'

const CEA708_CODES = {
  /** Form feed: clears the window. */
  FF: 0x0c,
  CR: 0x0d,
  /** Set current window 0; the others follow. */
  CW0: 0x80,
  /** Display windows. */
  DSW: 0x89,
  /** Delete windows. */
  DLW: 0x8c,
  /** Define window 0; the others follow. */
  DF0: 0x98,
} as const

const COLUMNS = 42
const ROWS = 15

/** How a window lies on the screen: from the lower left corner of the safe area, as many rows high as its text. */
const LOWER_LEFT = 6
const LOWEST = 74
const PEN_AND_WINDOW_STYLE = (1 << 3) | 1

const defineWindow = (window: number, rows: number): number[] => [
  CEA708_CODES.DF0 + window,
  0, // Unseen until its time.
  LOWEST,
  0,
  (LOWER_LEFT << 4) | (rows - 1),
  COLUMNS - 1,
  PEN_AND_WINDOW_STYLE,
]

const NOTE = 0x7f

function byteOf(sign: string): number | undefined {
  const code = sign.codePointAt(0)!
  if (sign === '♪') return NOTE
  return (code >= 0x20 && code <= 0x7e) || (code >= 0xa0 && code <= 0xff) ? code : undefined
}

const textByte = (sign: string) => byteOf(sign) ?? byteOf(withoutMarks(sign))

/** The signs of a text that the caption service has no likeness of. */
export const unknownDigitalSigns = (text: string): string[] =>
  [...likely(text)].filter((sign) => sign !== '\n' && textByte(sign) === undefined)

/** Everything that a caption needs before its time, in blocks of bounded size. */
function blocksOf(text: string, window: number, most: number): number[][] {
  const rows = wrapped(likely(text), COLUMNS).slice(0, ROWS)
  const written = rows.flatMap((row, i) => [
    ...(i > 0 ? [CEA708_CODES.CR] : []),
    ...[...row].map((sign) => textByte(sign) ?? UNKNOWN.charCodeAt(0)),
  ])
  const blocks = [
    [...defineWindow(window, Math.max(1, rows.length)), CEA708_CODES.CW0 + window, CEA708_CODES.FF],
  ]
  for (let at = 0; at < written.length; at += most) blocks.push(written.slice(at, at + most))
  return blocks
}

/** Room for showing one caption and hiding another. */
const COMMANDS = 4

/** The bytes of the caption service by the number of the picture; while one caption is seen, the next is written. */
export function digitalCaptions(
  cues: readonly CaptionCue[],
  pictureAt: (seconds: number) => number,
  most: number,
): Map<number, number[]> {
  const sent = new Map<number, number[]>()
  const send = (picture: number, bytes: readonly number[]) =>
    getOrMake(sent, picture, () => []).push(...bytes)
  let free = 0
  for (const [i, { startTime, endTime, text }] of cues.entries()) {
    const window = i % 2
    const blocks = blocksOf(text, window, most - COMMANDS)
    const shown = Math.max(pictureAt(startTime), free + blocks.length)
    for (const [k, block] of blocks.entries()) send(shown - blocks.length + k, block)
    send(shown, [CEA708_CODES.DSW, 1 << window])
    send(Math.max(shown + 1, pictureAt(endTime)), [CEA708_CODES.DLW, 1 << window])
    free = shown
  }
  return sent
}
