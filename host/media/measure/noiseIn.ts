import { fft } from '@/common/audio'
import { sum } from '@/common/basics'

/** What lies under a recording all the time. Levels in dB of full scale. */
export interface Noise {
  /** Of each of FFmpeg's bands, as if all frequencies were as loud as that one. */
  bands: number[]
  /** Frequencies of a humming mains supply. */
  hum: number[]
  /** Gusts are loud where neither voices nor notes are. */
  isWindy: boolean
  /** All of that together. */
  steady: number
  /** Of its quietest moments and of those in which somebody speaks. */
  quiet: number
  loud: number
  /** How much of what is loud differs between both sides; 0 where that is only the room in which a voice is heard. */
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

const powerOf = (parts: Float64Array) => parts.reduce((sum, one) => sum + one, 0)

/** No voice has anything below: a gust isn't somebody who speaks. */
const LOWEST = Math.ceil(70 / BIN)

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

/** Hertz by which a hum may miss its line; notes of music miss it by more. */
const OFF_LINE = 1.5

/** Multiples of 50 or 60 Hz that stick out of the quietest moments. */
function humIn(quietest: readonly Float64Array[]): number[] {
  const sum = quietest[0]!.map((_, bin) => quietest.reduce((all, powers) => all + powers[bin]!, 0))
  const at = (hertz: number) => Math.max(sum[Math.floor(hertz / BIN)]!, sum[Math.floor(hertz / BIN) + 1]!)
  /** The tone that lies between two parts of the spectrum, from how it is spread over both. */
  const toneNear = (hertz: number) => {
    const bin = Math.floor(hertz / BIN)
    const ratio = Math.sqrt(sum[bin + 1]! / sum[bin]!)
    return BIN * (bin + (2 * ratio - 1) / (ratio + 1))
  }
  const lines = [50, 60].map((mains) =>
    [1, 2, 3, 4, 5, 6, 7, 8]
      .map((times) => mains * times)
      .filter((line) => at(line) > 10 * Math.min(at(line - mains / 2), at(line + mains / 2)))
      .filter((line) => Math.abs(toneNear(line) - line) < OFF_LINE),
  )
  return lines.find((found) => found.filter((line) => line <= 300).length > 1) ?? []
}

/** Whether what lies below 30 Hz is half of the time not much quieter than a voice, and comes and goes. */
function isWindy(moments: readonly Float64Array[]): boolean {
  const lowest = moments.map((powers) => powers[1]! + powers[2]!)
  const voices = moments.map((powers) => share(powers.subarray(10, 40), 0.9))
  return share(lowest, 0.5) > 0.01 * share(voices, 0.9) && share(lowest, 0.9) > 15 * share(lowest, 0.1)
}

/** Moments of at least this part of the power of loud ones count. */
const LOUD_PART = 0.5

/** A room answers whenever somebody speaks; music beside a voice goes its own way. */
const AS_ONE = 0.8

/** How alike two curves run: 1 for the same, 0 for what has nothing to do with each other. */
function correlation(one: readonly number[], other: readonly number[]): number {
  const around = (values: readonly number[]) => {
    const mean = values.reduce((sum, value) => sum + value, 0) / values.length
    return values.map((value) => value - mean)
  }
  const [a, b] = [around(one), around(other)]
  const product = (x: readonly number[], y: readonly number[]) =>
    x.reduce((sum, value, i) => sum + value * y[i]!, 0)
  return product(a, b) / Math.sqrt(product(a, a) * product(b, b) + 1e-9)
}

/** What differs between both sides, brought to one level, as a part of what they have in common, while it is loud. */
function sidesOf([left, right]: readonly Float32Array[], loud: number): Pick<Noise, 'apart' | 'levelled'> {
  const moments: [one: number, other: number, common: number][] = []
  for (let from = 0; left && right && from + SIZE <= left.length; from += SIZE) {
    let [one, other, common] = [0, 0, 0]
    for (let i = from; i < from + SIZE; i++) {
      one += left[i]! ** 2 / SIZE
      other += right[i]! ** 2 / SIZE
      common += (left[i]! * right[i]!) / SIZE
    }
    if (one + other > SILENT) moments.push([one, other, common])
  }
  let [first, second, both] = [1e-12, 1e-12, 0]
  for (const [one, other, common] of moments) {
    if ((one + other) / 2 < LOUD_PART * 10 ** (loud / 10)) continue
    first += one
    second += other
    both += common
  }
  const alike = both / Math.sqrt(first * second)
  const level = (power: number) => Math.sqrt((first + second) / 2 / power)
  const [a, b] = [level(first), level(second)]
  const curve = (sign: 1 | -1) =>
    moments.map(([one, other, common]) =>
      decibels(Math.max(0, a * a * one + b * b * other + 2 * sign * a * b * common)),
    )
  const isRoom = correlation(curve(1), curve(-1)) > AS_ONE
  return { apart: isRoom ? 0 : (1 - alike) / (1 + alike + 1e-6), levelled: [a, b] }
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
    const windy = isWindy(moments)
    const heard = moments
      .map((powers) => ({ powers, power: powerOf(powers.subarray(windy ? LOWEST : 0)) / powers.length }))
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
    const steady = sum(BANDS.map((middle, i) => (bands[i]! * middle * (STEP - 1 / STEP) * 2) / RATE))
    return [
      {
        bands: bands.map(decibels),
        hum: humIn(quietest),
        isWindy: windy,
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
        isWindy: all.isWindy || one.isWindy,
        steady: Math.max(all.steady, one.steady),
        quiet: Math.max(all.quiet, one.quiet),
        loud: Math.max(all.loud, one.loud),
      }),
      first,
    )
  return noise ? { ...noise, ...sidesOf(channels, noise.loud) } : null
}
