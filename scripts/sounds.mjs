// Makes the editor's own sound effects: `node scripts/sounds.mjs`. The catalogue says how long and loud each one is.
import { mkdirSync, writeFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { runnerImport } from 'vite'

/**
 * Vite's runner compiles TypeScript on the way, so this plain Node script can use the modules in
 * `common` directly.
 */
const load = async (file) => (await runnerImport(resolve(import.meta.dirname, '../common', file))).module
const { SFX_LIBRARY } = await load('sfx/library.ts')
const { wavHeader } = await load('audio/wav.ts')

const RATE = 48_000
/**
 * 2400 samples, the stretch over which loudness is measured.
 */
const WINDOW = 0.05 * RATE

/**
 * Yields -1 up to, but not including, 1. The product stays below 2 ** 53, so no digit is lost
 * before the cut to 32 bits, and a seed gives the same sound on each run.
 */
const random = (seed) => () => {
  seed = (seed * 1_664_525 + 1_013_904_223) >>> 0
  return seed / 2 ** 31 - 1
}
/**
 * Moves by equal ratios, as pitch is heard: halfway from 90 to 880 lies 281, not 485. Both ends
 * must be above zero.
 */
const smooth = (from, to, at) => from * (to / from) ** Math.min(1, Math.max(0, at))
/** Rises and falls around a moment, each in its own time. */
const swell = (t, at, rise, fall) => Math.exp(-(((t - at) / (t < at ? rise : fall)) ** 2))
/**
 * Is 1 at its moment; before it, the level climbs within a few milliseconds, and `length` seconds
 * after it 37 % are left.
 */
const decay = (t, at, length) => (t < at ? Math.exp((t - at) / 0.0006) : Math.exp((at - t) / length))

/** Noise through a band that moves. */
function wind(seed, hertz, resonance = 0.7) {
  // The filter remembers its last output, so the function must be called once for each sample, in
  // order; `t` only chooses the pitch.
  const noise = random(seed)
  let low = 0
  let band = 0
  return (t) => {
    // The cap at 6857 Hz keeps `f` below 0.87; with a larger one this feedback can run away.
    const f = 2 * Math.sin((Math.PI * Math.min(hertz(t), RATE / 7)) / RATE)
    low += f * band
    band += f * (noise() - low - resonance * band)
    return band
  }
}
/** A tone whose pitch moves. */
function tone(hertz, shape = Math.sin) {
  // Adding up the phase lets the pitch change without a jump in the wave, which `sin(hertz * t)`
  // would make.
  let phase = 0
  return (t) => {
    phase += (2 * Math.PI * hertz(t)) / RATE
    return shape(phase)
  }
}
const rough = (phase) => Math.sin(phase) + 0.5 * Math.sin(2 * phase) + 0.33 * Math.sin(3 * phase)

/**
 * The pitch climbs from `far` to `near` at the loudest moment and is back at `far` when the sound
 * ends.
 */
const passing = (seed, at, [near, far], rise, fall, length) => {
  const air = wind(seed, (t) => smooth(far, near, 1 - Math.abs(t - at) / (t < at ? at : length - at)))
  return (t) => air(t) * swell(t, at, rise, fall)
}

/**
 * By the id in the catalogue. Each entry makes a new generator with its own state, which then
 * gives one sample a call.
 */
const SOUNDS = {
  whoosh: () => passing(3, 0.31, [1900, 300], 0.13, 0.17, 0.7),
  'whoosh-long': () => passing(5, 0.85, [1500, 180], 0.36, 0.24, 1.4),
  swoosh: () => passing(7, 0.13, [3200, 700], 0.06, 0.14, 0.45),
  swish: () => passing(11, 0.13, [5200, 1800], 0.045, 0.05, 0.25),
  impact: () => {
    const body = tone((t) => 48 + 110 * Math.exp(-t / 0.04), rough)
    const crack = wind(13, () => 900)
    return (t) => body(t) * decay(t, 0.01, 0.17) + 0.9 * crack(t) * decay(t, 0.01, 0.03)
  },
  boom: () => {
    const body = tone((t) => 34 + 40 * Math.exp(-t / 0.12))
    const rumble = wind(17, () => 110)
    return (t) => body(t) * decay(t, 0.01, 0.42) + 0.5 * rumble(t) * decay(t, 0.01, 0.3)
  },
  riser: () => {
    const voice = tone((t) => smooth(90, 880, t / 1.97), rough)
    const air = wind(19, (t) => smooth(300, 6000, t / 1.97))
    // Both branches give 1 at 1.97 s, so the long rise turns into the 30 ms fall without a step.
    return (t) =>
      (0.5 * voice(t) + 1.5 * air(t)) * (t < 1.97 ? Math.max(0, t / 1.97) ** 2.2 : Math.max(0, 2 - t) / 0.03)
  },
  glitch: () => {
    const noise = random(23)
    let held = 0
    let gate = 1
    let index = 0
    return (t) => {
      // Holds a random level for 37 samples, later for 71, which gives a coarse, stepped noise.
      if (index % (t < 0.2 ? 37 : 71) === 0) held = Math.sign(noise()) * (0.4 + 0.6 * Math.abs(noise()))
      // Decides every 1320 samples, 27.5 ms, whether the sound stutters. The first decision that
      // can close the gate is at call 6600.
      if (index++ % 1320 === 0) gate = index < 6000 || noise() > -0.2 ? 1 : 0.05
      return held * gate * (swell(t, 0.05, 0.05, 0.2) + 1.3 * swell(t, 0.05, 0.002, 0.006))
    }
  },
  'camera-shutter': () => {
    const blade = wind(29, () => 3100, 0.4)
    return (t) =>
      blade(t) * (decay(t, 0.01, 0.005) + 0.7 * decay(t, 0.135, 0.008) + 0.12 * decay(t, 0.05, 0.03))
  },
  pop: () => {
    const drop = tone((t) => 260 + 900 * Math.min(1, t / 0.05))
    return (t) => drop(t) * decay(t, 0.01, 0.028)
  },
  click: () => {
    const key = tone(() => 2400)
    const snap = wind(31, () => 4200)
    return (t) => (key(t) + snap(t)) * decay(t, 0.01, 0.0016)
  },
  'light-leak-shimmer': () => {
    const draw = random(37)
    const places = Array.from({ length: 22 }, () => 0.12 + 0.34 * Math.abs(draw()))
    // Pitches are drawn here, once a bell; drawn within `tone` they would change with every
    // sample.
    const bells = places.map((at) => {
      const hertz = 1300 + 4700 * Math.abs(draw())
      return { at, ring: tone(() => hertz) }
    })
    const air = wind(41, () => 6500)
    return (t) =>
      (bells.reduce((sum, { ring, at }) => sum + ring(t) * swell(t, at, 0.03, 0.2), 0) / 8 + 0.4 * air(t)) *
      swell(t, 0.33, 0.2, 0.33)
  },
}

/** A sound may begin a little earlier or later, so that its own loudest sample is the peak. */
const PAD = 0.03 * RATE
function loudestNear(samples, at) {
  let best = at
  for (let i = at - PAD; i <= at + PAD; i++) if (Math.abs(samples[i]) > Math.abs(samples[best] ?? 0)) best = i
  return best
}

const toDb = (value) => 20 * Math.log10(value)
function loudestWindow(samples) {
  // A running sum: each step adds the new square and takes off the one that leaves the window.
  let sum = 0
  let most = 0
  samples.forEach((value, i) => {
    sum += value ** 2 - (i >= WINDOW ? samples[i - WINDOW] ** 2 : 0)
    most = Math.max(most, sum)
  })
  return Math.sqrt(most / WINDOW)
}

/** Makes a sound as loud as told: its loudest stretch by gain and a soft limit, its peak by the one moment. */
function master(raw, { peakS, peakDb, loudestWindowDb }) {
  const peak = 10 ** (peakDb / 20)
  const at = Math.round(peakS * RATE)
  const shaped = (gain) => {
    // Bends loud samples towards 97 % of the peak, while quiet ones pass almost unchanged.
    const samples = raw.map((value) => 0.97 * peak * Math.tanh((gain * value) / (0.97 * peak)))
    const sign = Math.sign(samples[at]) || 1
    const missing = peak - Math.abs(samples[at])
    // Lifts the chosen moment to the exact peak and its neighbours along a bell of 1 ms to each
    // side. They stop at 98.5 %, so the middle stays the single loudest sample. All 97 samples
    // must lie within the sound.
    for (let i = -48; i <= 48; i++) {
      const lift = missing * Math.cos((Math.PI * i) / 98) ** 4
      const value = samples[at + i] + sign * lift
      samples[at + i] = i === 0 ? sign * peak : Math.max(-0.985 * peak, Math.min(0.985 * peak, value))
    }
    return samples
  }
  let low = 1e-4
  let high = 1e4
  // Halves the range of gains by ratio, beginning at 1. `low` stays on the quiet side of the
  // target, so the result does not exceed it.
  for (let step = 0; step < 40; step++) {
    const middle = Math.sqrt(low * high)
    if (toDb(loudestWindow(shaped(middle))) < loudestWindowDb) low = middle
    else high = middle
  }
  return shaped(low)
}

const wave = (samples) => {
  // Samples must lie within -1 and 1, as an Int16Array wraps larger values round instead of
  // limiting them.
  const integers = Int16Array.from(samples, (value) => Math.round(value * 32_767))
  return Buffer.concat([wavHeader(1, RATE, samples.length), Buffer.from(integers.buffer)])
}

const folder = resolve(import.meta.dirname, '../resources/public/sfx')
mkdirSync(folder, { recursive: true })
for (const entry of SFX_LIBRARY) {
  const sound = SOUNDS[entry.id]()
  const length = Math.round(entry.duration * RATE)
  // Computed from 30 ms before the start to 30 ms after the end, so that the cut can move either
  // way.
  const long = Array.from({ length: length + 2 * PAD }, (_, i) => sound((i - PAD) / RATE))
  const start = loudestNear(long, PAD + Math.round(entry.peakS * RATE)) - Math.round(entry.peakS * RATE)
  // The ends fade, so that neither clicks.
  const raw = long
    .slice(start, start + length)
    .map((value, i) => value * Math.min(1, i / 96, (length - 1 - i) / 480))
  // Comes after the fades, which would otherwise change the level just set.
  const samples = master(raw, entry)
  writeFileSync(resolve(folder, entry.file), wave(samples))
  console.log(
    entry.file,
    toDb(Math.max(...samples.map(Math.abs))).toFixed(1),
    toDb(loudestWindow(samples)).toFixed(1),
  )
}
