import { inLanes } from '@/common/async'
import { clamp } from '@/common/basics'
import type { Noise } from '../measure/noiseIn'
import { measure } from '../measure/thread'
import { onceForEachState } from '../run/eachState'
import { ffmpegOutput } from '../run/programs'
import { listenTo, SAMPLE_RATE, soundInTime, streamsOf, toStereo } from './channels'
import { heardFrom } from './microphones'

/** Seconds that are listened to, in so many places of a long recording. */
const PART = 4
const PARTS = 12

/** Stretches of a file's sound, one behind the other; with two channels, samples belong to the left and right by turns. */
async function hear(path: string, starts: readonly number[], seconds: number, channels: 1 | 2) {
  const { sound, microphones, pictureDelay } = await streamsOf(path)
  if (!sound) return null
  const inputs = starts.flatMap((start) => ['-t', `${seconds}`, ...listenTo(path, start)])
  const parts = starts.map(
    (_, i) =>
      `${heardFrom(microphones, i)}${soundInTime(pictureDelay)},${toStereo(sound.channels)},aresample=${SAMPLE_RATE}[a${i}]`,
  )
  const labels = starts.map((_, i) => `[a${i}]`).join('')
  const chunks: Buffer[] = []
  await ffmpegOutput(
    [
      ...['-nostdin', '-v', 'error', ...inputs],
      ...['-filter_complex', `${parts.join(';')};${labels}concat=n=${starts.length}:v=0:a=1[out]`],
      ...['-map', '[out]', '-ac', `${channels}`, '-f', 'f32le', '-'],
    ],
    { onOutput: (chunk) => chunks.push(chunk) },
  )
  const { buffer } = new Uint8Array(Buffer.concat(chunks))
  return new Float32Array(buffer, 0, buffer.byteLength >> 2)
}

/** The noise of a file's sound between two seconds; null where there is no sound. */
const noiseOf = onceForEachState(async (path, wantedFrom: number, wantedTo: number) => {
  const whole = wantedTo - wantedFrom
  const { duration } = await streamsOf(path)
  const from = clamp(wantedFrom, 0, Math.max(0, duration - whole))
  const isShort = whole <= PART * PARTS
  const starts = isShort
    ? [from]
    : Array.from({ length: PARTS }, (_, i) => from + ((whole - PART) * i) / (PARTS - 1))
  const samples = await hear(path, starts, isShort ? whole : PART, 2)
  return samples && measure('noiseIn', samples)
})

/** Seconds of a file that are searched at once for other noise, and those around them that have to be known for it. */
const SEARCHED = 120
const AROUND = 16
const LANES = 3

const changesOf = onceForEachState(async (path, from: number) => {
  const first = Math.max(0, from - AROUND)
  const samples = await hear(path, [first], from + SEARCHED + AROUND - first, 1)
  const changes = samples ? await measure('noiseChanges', samples) : []
  return changes.map((at) => first + at).filter((at) => at >= from && at < from + SEARCHED)
})

/** Seconds in which noise is told apart from what is heard over it. */
const TOLD = 8

/** Whether it lies under all that is heard, which music doesn't do. */
export const isSteady = ({ steady, quiet }: Noise) => steady > quiet - 6

interface Place {
  /** Second of the file with which it begins. */
  from: number
  noise: Noise
}

/** The places through which a recording goes between two seconds. */
export async function placesOf(path: string, from: number, to: number): Promise<Place[]> {
  const whole = await noiseOf(path, from, to)
  if (!whole) return []
  const parts: number[] = []
  if (to - from > 2 * TOLD)
    for (let part = Math.max(0, Math.floor(from / SEARCHED)); part * SEARCHED < to; part++)
      parts.push(part * SEARCHED)
  const found = await inLanes(parts, { lanes: LANES }, (part) => changesOf(path, part))
  const changes = found.flat().filter((at) => at > from && at < to)
  if (changes.length === 0) return [{ from, noise: whole }]
  const places = await inLanes([from, ...changes], { lanes: LANES }, async (start, i) => {
    const end = changes[i]
    const own = await (end === undefined
      ? noiseOf(path, start, Math.max(to, start + TOLD))
      : noiseOf(path, Math.min(start, end - TOLD), end))
    // Music that gets louder brings no other noise.
    if (!own || !isSteady(own)) return { from: start, noise: whole }
    // Who is silent in one place speaks there as loud as elsewhere.
    const loud = own.loud > own.quiet + 12 ? own.loud : Math.max(own.loud, whole.loud)
    return { from: start, noise: { ...own, loud, apart: whole.apart, levelled: whole.levelled } }
  })
  return places.filter(({ noise }, i) => noise !== places[i - 1]?.noise)
}
