import { fft } from '@/common/audio'

/** What lies under a recording all the time. Levels in dB of full scale. */
export interface Noise {
  /** Of each of FFmpeg's bands, as if all frequencies were as loud as that one. */
  bands: number[]
  /** Frequencies of a humming mains supply. */
  hum: number[]
  /** All of that together. */
  steady: number
  /** Of its quietest moments and of those in which somebody speaks. */
  quiet: number
  loud: number
  /** How much of what is loud differs between both sides: nothing of a voice in the middle does. */
  apart: number
  /** What brings each side to the level of both: who sits beside the middle is heard in it then. */
  levelled: [left: number, right: number]
}

/** The middles of the bands into which FFmpeg divides noise. */
const BANDS = Array.from({ length: 15 }, () => 80)
for (let i = 1; i < BANDS.length; i++) BANDS[i] = Math.round(1.5 * BANDS[i - 1]! + 5)
const WIDTH = 1.4
/** From one band to the next. */
const STEP = 1.22

const SIZE = 4096
/** Samples a second, and Hertz from one part of a spectrum to the next. */
const RATE = 48_000
const BIN = RATE / SIZE
const shape = Float64Array.from({ length: SIZE }, (_, i) => 0.5 - 0.5 * Math.cos((2 * Math.PI * i) / SIZE))
const SHAPE_POWER = 0.375 * SIZE
/** Less than that is no sound at all, as before a recording that begins late. */
const SILENT = 1e-10

const decibels = (power: number) => 10 * Math.log10(power + 1e-12)
const share = (values: ArrayLike<number>, part: number) =>
  Float64Array.from(values).sort()[Math.floor((values.length - 1) * part)] ?? 0

function powersOf(samples: Float32Array, from: number): Float64Array {
  const re = Float64Array.from(shape, (weight, i) => weight * samples[from + i]!)
  const im = new Float64Array(SIZE)
  fft(re, im)
  return re.slice(0, SIZE / 2).map((value, i) => (value * value + im[i]! * im[i]!) / SHAPE_POWER)
}

/** Tones stand out of a band, noise fills it: the middle one of its powers tells of noise alone. */
const bandPower = (powers: Float64Array, middle: number) => {
  const from = Math.min(powers.length - 4, Math.ceil(middle / WIDTH / BIN))
  return share(powers.subarray(from, Math.ceil((middle * WIDTH) / BIN)), 0.5) / Math.LN2
}

/** How loud noise is in each band at a moment, in dB. */
export function bandLevels(samples: Float32Array, from: number): number[] {
  const powers = powersOf(samples, from)
  return BANDS.map((middle) => decibels(bandPower(powers, middle)))
}

/** Multiples of 50 or 60 Hz that stick out of the quietest moments. */
function humIn(quietest: readonly Float64Array[]): number[] {
  const at = (hertz: number) => {
    const bin = Math.floor(hertz / BIN)
    return quietest.reduce((sum, powers) => sum + Math.max(powers[bin]!, powers[bin + 1]!), 0)
  }
  const lines = [50, 60].map((mains) =>
    [1, 2, 3, 4, 5, 6, 7, 8]
      .map((times) => mains * times)
      .filter((line) => at(line) > 10 * Math.min(at(line - mains / 2), at(line + mains / 2))),
  )
  return lines.find((found) => found.filter((line) => line <= 300).length > 2) ?? []
}

/** Moments of at least this part of the power of loud ones count. */
const LOUD_PART = 0.5

/** What differs between both sides, brought to one level, as a part of what they have in common, while it is loud. */
function sidesOf([left, right]: readonly Float32Array[], loud: number): Pick<Noise, 'apart' | 'levelled'> {
  let [first, second, both] = [1e-12, 1e-12, 0]
  for (let from = 0; left && right && from + SIZE <= left.length; from += SIZE) {
    let [one, other, common] = [0, 0, 0]
    for (let i = from; i < from + SIZE; i++) {
      one += left[i]! ** 2
      other += right[i]! ** 2
      common += left[i]! * right[i]!
    }
    if ((one + other) / (2 * SIZE) < LOUD_PART * 10 ** (loud / 10)) continue
    first += one
    second += other
    both += common
  }
  const alike = both / Math.sqrt(first * second)
  const level = (power: number) => Math.sqrt((first + second) / 2 / power)
  return { apart: (1 - alike) / (1 + alike + 1e-6), levelled: [level(first), level(second)] }
}

/** What is heard all the time in a sound, whose samples belong to its left and right side by turns. */
export function noiseIn(samples: Float32Array): Noise | null {
  const channels = [0, 1].map((side) => {
    const channel = new Float32Array(samples.length >> 1)
    for (let i = 0; i < channel.length; i++) channel[i] = samples[2 * i + side]!
    return channel
  })
  const each = channels.flatMap((samples): Omit<Noise, 'apart' | 'levelled'>[] => {
    const moments: Float64Array[] = []
    for (let from = 0; from + SIZE <= samples.length; from += SIZE) moments.push(powersOf(samples, from))
    const heard = moments
      .map((powers) => ({ powers, power: powers.reduce((sum, one) => sum + one, 0) / powers.length }))
      .filter(({ power }) => power > SILENT)
      .toSorted((a, b) => a.power - b.power)
    if (heard.length === 0) return []
    const levels = heard.map(({ power }) => power)
    const quietest = heard.slice(0, Math.max(3, Math.ceil(heard.length / 10))).map(({ powers }) => powers)
    const bands = BANDS.map((middle) =>
      share(
        heard.map(({ powers }) => bandPower(powers, middle)),
        0.1,
      ),
    )
    const steady = BANDS.reduce(
      (sum, middle, i) => sum + (bands[i]! * middle * (STEP - 1 / STEP) * 2) / RATE,
      0,
    )
    return [
      {
        bands: bands.map(decibels),
        hum: humIn(quietest),
        steady: decibels(steady),
        quiet: decibels(share(levels, 0.1)),
        // In a recording that ran for an hour before somebody spoke, few moments are.
        loud: decibels(Math.max(share(levels, 0.9), share(levels, 0.99) / 3)),
      },
    ]
  })
  const [first, ...others] = each
  const noise =
    first &&
    others.reduce(
      (all, one) => ({
        bands: all.bands.map((level, i) => Math.max(level, one.bands[i]!)),
        hum: all.hum.length > 0 ? all.hum : one.hum,
        steady: Math.max(all.steady, one.steady),
        quiet: Math.max(all.quiet, one.quiet),
        loud: Math.max(all.loud, one.loud),
      }),
      first,
    )
  return noise ? { ...noise, ...sidesOf(channels, noise.loud) } : null
}
