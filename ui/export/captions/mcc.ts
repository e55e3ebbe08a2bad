import { type CaptionCue, sccTimecode } from './cues'

const CEA708_CODES = {
  ETX: 0x03,
  /** Form feed: clears the window. */
  FF: 0x0c,
  CR: 0x0d,
  /** Set current window 0. */
  CW0: 0x80,
  /** Display windows. */
  DSW: 0x89,
  /** Hide windows. */
  HDW: 0x8a,
  /** Define window 0. */
  DF0: 0x98,
} as const

const COLUMNS = 42
const ROWS = 15

interface Cea708Window {
  visible?: boolean
  priority?: number
  anchorPoint?: number
  anchorVertical?: number
  anchorHorizontal?: number
  rowCount?: number
  columnCount?: number
  rowLock?: boolean
  columnLock?: boolean
  penStyle?: number
  windowStyle?: number
}

function cea708DefineWindow(windowId: number, options: Cea708Window = {}): number[] {
  const { visible = true, priority = 0, rowLock = false, columnLock = false } = options
  const { anchorPoint = 6, anchorVertical = 74, anchorHorizontal = 0 } = options
  const { rowCount = 2, columnCount = 32, penStyle = 1, windowStyle = 1 } = options
  const high = (value: number) => (value >> 4) & 15
  return [
    CEA708_CODES.DF0 + windowId,
    (visible ? 32 : 0) + (rowLock ? 16 : 0) + (columnLock ? 8 : 0) + (priority & 7),
    (anchorPoint & 15) * 16 + high(anchorVertical),
    (anchorVertical & 15) * 16 + high(anchorHorizontal),
    (anchorHorizontal & 15) * 16 + ((rowCount - 1) & 15),
    ((columnCount - 1) & 63) * 4 + (windowStyle & 3),
    penStyle & 7,
  ]
}

function textByte(character: string): number {
  if (character === '\n') return CEA708_CODES.CR
  const code = character.charCodeAt(0)
  return (code >= 32 && code <= 126) || (code >= 160 && code <= 255) ? code : 32
}

export const cea708CaptionBytes = ({ text }: CaptionCue, windowId = 0): number[] => [
  ...cea708DefineWindow(windowId, { rowCount: text.split('\n').length, columnCount: COLUMNS }),
  CEA708_CODES.CW0 + windowId,
  CEA708_CODES.FF,
  ...text
    .slice(0, COLUMNS * ROWS)
    .split('')
    .map(textByte),
  CEA708_CODES.ETX,
]

const cea708Events = (cues: readonly CaptionCue[]) =>
  cues
    .flatMap((cue) => [
      { time: cue.startTime, bytes: [...cea708CaptionBytes(cue), CEA708_CODES.DSW, 1] },
      { time: cue.endTime, bytes: [CEA708_CODES.HDW, 1] },
    ])
    .toSorted((a, b) => a.time - b.time)

const hex = (bytes: readonly number[]) => bytes.map((byte) => byte.toString(16).padStart(2, '0')).join('')

export function buildMccText(cues: readonly CaptionCue[], fps = 30): string {
  const rule = '/'.repeat(84)
  const now = new Date().toISOString()
  return [
    'File Format=MacCaption_MCC V1.0',
    '',
    rule,
    '// Computer-generated MCC file from Zerquill & Works',
    rule,
    '',
    `UUID=${crypto.randomUUID()}`,
    'Creation Program=Zerquill Works Video Editor',
    `Creation Date=${now.slice(0, 10)}`,
    `Creation Time=${now.slice(11, 19)}`,
    '',
    `Time Code Rate=${fps}`,
    '',
    ...cea708Events(cues).map(({ time, bytes }) => `${sccTimecode(time, fps)}\tFC${hex(bytes)}`),
  ].join('\n')
}
