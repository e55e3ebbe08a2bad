import { clamp } from '@/common/basics'
import { failureOf } from '@/host/ground/process'
import type { Noise } from '../measure/noiseIn'
import { measure } from '../measure/thread'
import { onceForEachState } from '../run/eachState'
import { runFfmpeg } from '../run/programs'
import { listenTo, SAMPLE_RATE, soundInTime, streamsOf, toStereo } from './channels'
import { heardFrom } from './microphones'

/** Seconds that are listened to, in so many places of a long recording. */
const PART = 4
const PARTS = 12

async function listen(path: string, wantedFrom: number, wantedTo: number): Promise<Noise | null> {
  const streams = await streamsOf(path)
  const { sound, microphones, duration, pictureDelay } = streams
  if (!sound) return null
  const whole = wantedTo - wantedFrom
  const from = clamp(wantedFrom, 0, Math.max(0, duration - whole))
  const isShort = whole <= PART * PARTS
  const starts = isShort
    ? [from]
    : Array.from({ length: PARTS }, (_, i) => from + ((whole - PART) * i) / (PARTS - 1))
  const inputs = starts.flatMap((start) => ['-t', `${isShort ? whole : PART}`, ...listenTo(path, start)])
  const parts = starts.map(
    (_, i) =>
      `${heardFrom(microphones, i)}${soundInTime(pictureDelay)},${toStereo(sound.channels)},aresample=${SAMPLE_RATE}[a${i}]`,
  )
  const labels = starts.map((_, i) => `[a${i}]`).join('')
  const chunks: Buffer[] = []
  const result = await runFfmpeg(
    [
      ...['-nostdin', '-v', 'error', ...inputs],
      ...['-filter_complex', `${parts.join(';')};${labels}concat=n=${starts.length}:v=0:a=1[out]`],
      ...['-map', '[out]', '-f', 'f32le', '-'],
    ],
    { onOutput: (chunk) => chunks.push(chunk) },
  )
  const failure = failureOf('FFmpeg', result)
  if (failure) throw new Error(failure)
  const { buffer } = new Uint8Array(Buffer.concat(chunks))
  return measure('noiseIn', new Float32Array(buffer, 0, 2 * Math.floor(buffer.byteLength / 8)))
}

/** The noise of a file's sound between two seconds; null where there is no sound. */
export const noiseOf = onceForEachState(listen)
