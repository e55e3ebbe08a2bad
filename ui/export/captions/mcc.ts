import { sum } from '@/common/basics'
import { dropsFrameNumbers, exactFrameRate, frameNumber, frameTimecode } from '@/common/time'
import type { CaptionCue } from './cues'
import { digitalCaptions } from './digital'
import { line21, withParity } from './line21'
import type { BytePair } from './line21Text'

interface Rate {
  fps: number
  /** As the file says it. */
  name: string
  /** As each packet says it. */
  code: number
  /** Groups of three bytes in a picture. */
  groups: number
}

const RATES: readonly Rate[] = [
  { fps: 24, name: '24', code: 2, groups: 25 },
  { fps: 25, name: '25', code: 3, groups: 24 },
  { fps: 29.97, name: '30DF', code: 4, groups: 20 },
  { fps: 30, name: '30', code: 5, groups: 20 },
  { fps: 50, name: '50', code: 6, groups: 12 },
  { fps: 59.94, name: '60DF', code: 7, groups: 10 },
  { fps: 60, name: '60', code: 8, groups: 10 },
]

/** Films of other rates get the television's that keeps time with them. */
const rateFor = (fps: number): Rate =>
  RATES.find((rate) => Math.abs(rate.fps - fps) < 0.01) ??
  RATES.find((rate) => rate.fps === (exactFrameRate(fps) % 1 ? 29.97 : 30))!

/** One block of the first caption service, filled up with zeros. */
function servicePacket(bytes: readonly number[], count: number): number[] {
  const packet = [0, (1 << 5) | bytes.length, ...bytes]
  if (packet.length % 2) packet.push(0)
  packet[0] = ((count % 4) << 6) | (packet.length / 2)
  return packet
}

/** What one picture carries: a pair of bytes for line 21, those of the caption service, and rests. */
function groupsOf(pair: BytePair | undefined, packet: readonly number[], { groups }: Rate): number[][] {
  const carried = [
    [0xfc, ...(pair ?? [0, 0]).map(withParity)],
    [0xfd, 0x80, 0x80],
  ]
  for (let at = 0; at < packet.length; at += 2) carried.push([at ? 0xfe : 0xff, packet[at]!, packet[at + 1]!])
  while (carried.length < groups) carried.push([0xfa, 0, 0])
  return carried
}

/** The packet around the captions of a picture, as it travels beside that. */
function ancillaryPacket(groups: readonly number[][], { code }: Rate, count: number): number[] {
  const number = [(count >> 8) & 255, count & 255]
  const inner = [
    (code << 4) | 15,
    0x43,
    ...number,
    0x72,
    0xe0 | groups.length,
    ...groups.flat(),
    0x74,
    ...number,
  ]
  const packet = [0x96, 0x69, inner.length + 4, ...inner]
  packet.push(-sum(packet) & 255)
  const whole = [0x61, 0x01, packet.length, ...packet]
  return [...whole, sum(whole) & 255]
}

const hex = (bytes: readonly number[]) =>
  bytes
    .map((byte) => byte.toString(16).padStart(2, '0'))
    .join('')
    .toUpperCase()

const MOST_SERVICE_BYTES = 31

function pictureLines(cues: readonly CaptionCue[], rate: Rate): string[] {
  const { fps, groups } = rate
  // Line 21 goes on with 30 pictures a second where the film has twice as many.
  const step = fps >= 50 ? 2 : 1
  const pictureAt = (seconds: number) => frameNumber(seconds, fps)
  const pairs = line21(cues, (seconds) => Math.round(pictureAt(seconds) / step))
  const service = digitalCaptions(cues, pictureAt, Math.min(MOST_SERVICE_BYTES, (groups - 2) * 2 - 2))
  const pictures = new Set([...[...pairs.keys()].map((at) => at * step), ...service.keys()])
  let packets = 0
  return [...pictures]
    .toSorted((a, b) => a - b)
    .map((picture, count) => {
      const bytes = service.get(picture)
      const pair = picture % step ? undefined : pairs.get(picture / step)
      const carried = groupsOf(pair, bytes ? servicePacket(bytes, packets++) : [], rate)
      // Readers know no other sign between seconds and pictures here.
      const label = frameTimecode(picture, fps, dropsFrameNumbers(fps)).replace(';', ':')
      return `${label}\t${hex(ancillaryPacket(carried, rate, count))}`
    })
}

export function buildMccText(cues: readonly CaptionCue[], fps = 30): string {
  const rule = '/'.repeat(84)
  const now = new Date().toISOString()
  const rate = rateFor(fps)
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
    `Time Code Rate=${rate.name}`,
    '',
    ...pictureLines(cues, rate),
  ].join('\n')
}
