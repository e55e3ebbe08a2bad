// How much the sound of the preview differs from the film's, with every effect at once, in decibels of the full scale.
// Run: node bench/sound.mjs
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { buildApp } from './app.mjs'

/**
 * As a root mean square, -60 dB is a thousandth of the full scale.
 */
const LIMIT = -60
const SECONDS = 9
/** Compressors and echoes that began a moment later have forgotten it by then. */
const SETTLED = 4
const { startApp, folder, close } = await buildApp()
const path = join(folder, 'noise.wav')
/**
 * The fixed seed gives the same noise in every run, and the tremolo makes its loudness rise and
 * fall. The file lasts 12 s, the duration that play and film state for their medium.
 */
const noise = `anoisesrc=r=48000:d=${SECONDS + 3}:a=0.4:seed=5,tremolo=f=0.3:d=0.8,aformat=channel_layouts=stereo`
execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', noise, path])

const on = (params) => ({ enabled: true, ...params })
const effects = {
  pitchShift: on({ semitones: 3 }),
  channelFill: on({ mode: 'swap' }),
  denoise: on(),
  voiceIsolate: on(),
  voiceEnhance: on(),
  bassTreble: on({ bass: 6, treble: -3 }),
  parametricEQ: on({ bands: [{ frequency: 1000, gain: -6, Q: 1 }] }),
  compressor: on(),
  reverb: on(),
  delay: on(),
  distortion: on({ drive: 20 }),
  autoLevel: on({ offsetDb: -3 }),
}
const clip = { id: 'c', type: 'audio', mediaId: 'm', start: 0.5, duration: SECONDS + 1, audio: { effects } }
const tracks = [{ id: 't', name: 't', type: 'audio', clips: [clip] }]

/**
 * Runs inside the page, so it can use only its argument and the page's own globals. What the
 * first, short listen returns is dropped; only the second one is compared.
 */
async function play({ tracks, path, seconds }) {
  const media = [{ id: 'm', name: 'm', type: 'audio', path, duration: seconds + 3 }]
  preview.show({ tracks, media })
  preview.seek(0)
  await preview.listen(0, 1)
  return preview.listen(0, seconds)
}

async function film({ tracks, path, seconds, sampleRate }) {
  const url = `local-media://${encodeURIComponent(path)}`
  const media = [{ id: 'm', name: 'm', type: 'audio', url, duration: seconds + 3 }]
  const sides = await soundMix.render({ tracks, media, durationSec: seconds, sampleRate })
  // Plain arrays, because the result crosses from the page to Node as JSON, where a typed array
  // wouldn't arrive as an array.
  return sides.map((samples) => [...samples])
}

/** Sum of squares of what is left of `heard`, moved by `shift` samples, after `filmed` was taken away. */
function rest(heard, filmed, shift, from, to) {
  let sum = 0
  // Sample i of the film belongs to sample i - shift of the recording; outside the recording,
  // silence is assumed.
  for (let i = from; i < to; i++) sum += ((heard[i - shift] ?? 0) - filmed[i]) ** 2
  return sum
}

try {
  const preview = await startApp({ devPage: 'preview' })
  await preview.page.waitForFunction('globalThis.preview')
  const { rate, at, channels } = await preview.page.evaluate(play, { tracks, path, seconds: SECONDS })
  await preview.stop()
  const mix = await startApp({ devPage: 'mix' })
  await mix.page.waitForFunction('globalThis.soundMix')
  // The film is rendered at the rate of the recording, so the preview has to be heard first; only
  // then can samples be compared one to one.
  const filmed = await mix.page.evaluate(film, { tracks, path, seconds: SECONDS, sampleRate: rate })
  await mix.stop()

  const from = SETTLED * rate
  const near = Math.round(at * rate)
  let best = { sum: Number.POSITIVE_INFINITY, shift: 0 }
  // Tries every shift within 5000 samples of the reported start, about 0.1 s at 48 kHz, on 500
  // samples of the left side. The smallest rest wins, and both sides are then measured with it.
  for (let shift = near - 5000; shift < near + 5000; shift++) {
    const sum = rest(channels[0], filmed[0], shift, from, from + 500)
    if (sum < best.sum) best = { sum, shift }
  }
  // Ends where the shorter one ends: i - shift must stay below the length of the recording.
  const to = Math.min(filmed[0].length, channels[0].length + best.shift)
  const sums = [0, 1].map((side) => rest(channels[side], filmed[side], best.shift, from, to))
  const level =
    10 * Math.log10(filmed[0].slice(from, to).reduce((sum, one) => sum + one * one, 0) / (to - from))
  // Two silent sounds would agree perfectly. Written with a negation, so that NaN from an empty
  // stretch fails as well.
  if (!(level > -50)) throw new Error('The film is silent')
  // The tiny addend keeps the logarithm finite when nothing is left, so the lowest result is -200
  // dB.
  const decibels = 10 * Math.log10((sums[0] + sums[1]) / (2 * (to - from)) + 1e-20)
  console.log(`preview and film differ by ${decibels.toFixed(1)} dB of the full scale (limit ${LIMIT})`)
  if (decibels > LIMIT) process.exitCode = 1
} finally {
  await close()
}
