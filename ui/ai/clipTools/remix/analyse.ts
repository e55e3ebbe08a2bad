import { clamp } from '@/common/basics'

const HOP = 512
const FRAME = 1024
/** Beats a minute. */
const SLOWEST = 60
const FASTEST = 200
const BEATS_PER_BAR = 4
const PHASES = 20
const LEAST_BEATS = 8
/** By how much something new is louder than what sounds around it. */
const SENSITIVITY = 0.4
/** Beats over which the tempo is measured in the end. */
const FAR = 256

/** Part of a piece of music that sounds alike; in seconds. */
export interface Section {
  start: number
  end: number
  barCount?: number
}

/** How much louder the music gets, over time. */
function onsetEnvelope(samples: Float32Array): Float32Array {
  const frames = Math.max(0, Math.floor((samples.length - FRAME) / HOP))
  const envelope = new Float32Array(frames)
  let previous = new Float32Array(HOP)
  let current = new Float32Array(HOP)
  for (let index = 0; index < frames; index++) {
    const from = index * HOP
    let rise = 0
    for (let at = 0; at < HOP; at++) {
      const place = from + 2 * at
      const value = Math.abs(samples[place] ?? 0) + Math.abs(samples[place + 1] ?? 0)
      current[at] = value
      if (value > previous[at]!) rise += value - previous[at]!
    }
    envelope[index] = rise
    ;[previous, current] = [current, previous]
  }
  return envelope
}

/** When something new begins to sound, in seconds. */
function detectOnsets(envelope: Float32Array, sampleRate: number): number[] {
  const reach = Math.floor((sampleRate / HOP) * 0.1)
  const onsets: number[] = []
  for (let at = 1; at < envelope.length - 1; at++) {
    const value = envelope[at]!
    if (value <= envelope[at - 1]! || value <= envelope[at + 1]!) continue
    const around = envelope.subarray(Math.max(0, at - reach), Math.min(envelope.length, at + reach))
    const mean = around.reduce((sum, other) => sum + other, 0) / around.length
    if (value > mean * (1 + SENSITIVITY)) onsets.push((at * HOP) / sampleRate)
  }
  return onsets
}

/** How fast the beat goes, by how well the music fits onto itself when it is shifted. */
function estimateTempo(envelope: Float32Array, sampleRate: number): number {
  const rate = sampleRate / HOP
  const shortest = Math.floor((rate * 60) / FASTEST)
  const longest = Math.floor((rate * 60) / SLOWEST)
  const mostAlike = (from: number, to: number) => {
    let best = { lag: from, value: 0 }
    for (let lag = from; lag < to && lag < envelope.length; lag++) {
      let sum = 0
      for (let at = 0; at + lag < envelope.length; at++) sum += envelope[at]! * envelope[at + lag]!
      const value = sum / (envelope.length - lag)
      if (value > best.value) best = { lag, value }
    }
    return best
  }
  let exact = mostAlike(shortest, longest).lag
  // A grid that is a little too slow is a beat late after a minute.
  for (let beats = 2; beats <= FAR && 2 * beats * exact < envelope.length; beats *= 2) {
    const far = Math.round(beats * exact)
    exact = mostAlike(far - 1, far + 2).lag / beats
  }
  return clamp((rate * 60) / exact, SLOWEST, FASTEST)
}

/** Lays an even beat so that it meets as many onsets as it can. */
function fitBeatGrid(bpm: number, onsets: readonly number[], duration: number): number[] {
  const period = 60 / bpm
  const gridFrom = (phase: number) => {
    const beats: number[] = []
    for (let beat = 0; phase + beat * period < duration; beat++) beats.push(phase + beat * period)
    return beats
  }
  const hits = (phase: number) => {
    const met = new Set<number>()
    for (const onset of onsets) {
      const beat = Math.round((onset - phase) / period)
      if (beat >= 0 && Math.abs(onset - phase - beat * period) < 0.15 * period) met.add(beat)
    }
    return met.size
  }
  let best = { phase: 0, score: 0 }
  for (let step = 0; step < PHASES; step++) {
    const phase = (step / PHASES) * period
    const score = hits(phase)
    if (score > best.score) best = { phase, score }
  }
  return gridFrom(best.phase)
}

/** Cuts where the music gets much louder or quieter from one bar to the next. */
function segmentSections(samples: Float32Array, sampleRate: number, beats: readonly number[]): Section[] {
  const duration = samples.length / sampleRate
  const bars: { start: number; end: number; energy: number }[] = []
  for (let at = 0; at + BEATS_PER_BAR < beats.length; at += BEATS_PER_BAR) {
    const [start, end] = [beats[at]!, beats[at + BEATS_PER_BAR]!]
    const heard = samples.subarray(Math.floor(start * sampleRate), Math.floor(end * sampleRate))
    bars.push({
      start,
      end,
      energy: heard.reduce((sum, value) => sum + value * value, 0) / (heard.length || 1),
    })
  }
  if (beats.length < LEAST_BEATS || bars.length === 0) return [{ start: 0, end: duration }]
  const sections: Section[] = []
  for (const [index, { start, end, energy }] of bars.entries()) {
    const ratio = index > 0 ? energy / (bars[index - 1]!.energy || 0.001) : Infinity
    const last = sections.at(-1)
    if (!last || ratio > 1.5 || ratio < 0.67) sections.push({ start, end, barCount: 1 })
    else Object.assign(last, { end, barCount: last.barCount! + 1 })
  }
  return sections
}

export function analyzeMusic(samples: Float32Array, sampleRate: number) {
  if (samples.length < FRAME) throw new Error('Die Musik ist zu kurz.')
  const envelope = onsetEnvelope(samples)
  const duration = samples.length / sampleRate
  const bpm = estimateTempo(envelope, sampleRate)
  const beats = fitBeatGrid(bpm, detectOnsets(envelope, sampleRate), duration)
  return { bpm, sections: segmentSections(samples, sampleRate, beats), duration }
}
