/*
 * Lays spoken lines end to end with silence between them and wraps them in one WAV. A single
 * running count of samples, moved on by each appended buffer, gives both the reported times and
 * the length handed to the header, so the two can't drift apart.
 */
import { wavHeader } from '@/common/audio'
import { isNumber } from '@/common/basics'

export const RATE = 48_000
const BYTES = 2

export interface Piece {
  id: string
  /** 16-bit samples of one channel. */
  samples: Buffer
  pauseAfterS?: unknown
}

const samplesOf = (seconds: unknown) => Math.max(0, Math.round((isNumber(seconds) ? seconds : 0) * RATE))
const secondsOf = (samples: number) => Math.round((samples / RATE) * 1000) / 1000

/** One voice file out of spoken lines, with the exact times of each. */
export function assembleNarration(pieces: readonly Piece[], { leadInS = 0.15, defaultPauseS = 0.35 } = {}) {
  const parts: Buffer[] = []
  const lines: { id: string; start_s: number; end_s: number }[] = []
  let at = 0
  const add = (data: Buffer) => {
    parts.push(data)
    at += data.length / BYTES
  }
  const silence = (seconds: unknown) => add(Buffer.alloc(samplesOf(seconds) * BYTES))
  silence(leadInS)
  for (const { id, samples, pauseAfterS } of pieces) {
    // Half a sample would shift every byte after it: 96,001 bytes become 96,000, which is one
    // second. A line with nothing left gets neither an entry nor a pause.
    const whole = samples.subarray(0, samples.length - (samples.length % BYTES))
    if (whole.length === 0) continue
    const start = at
    add(whole)
    lines.push({ id, start_s: secondsOf(start), end_s: secondsOf(at) })
    silence(isNumber(pauseAfterS) ? pauseAfterS : defaultPauseS)
  }
  return { wav: Buffer.concat([wavHeader(1, RATE, at), ...parts]), durationS: secondsOf(at), lines }
}
