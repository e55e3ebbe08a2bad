/*
 * Builds the filter and compressor stages of a clip's effect chain. Each stage appends its nodes
 * to the tail it is given, hands them to `keep` and answers the new tail. Beside that it tells how
 * many seconds of earlier sound can still affect it and, where it compresses, by how many samples
 * it comes late.
 */
import { voiceCompressor } from '@/common/audio'
import { clamp } from '@/common/basics'
import type { AudioEffectParams } from '@/common/project'
import { type AudioStage, isEnabled, type Keep, numbersOf } from '../types'

/** Filters forget what they heard within this time, narrow ones last. */
const FILTER_MEMORY = 1
/** Compressors reach the same state from any other within this time and a few releases. */
const COMPRESSOR_MEMORY = 2

/** They listen ahead for so many seconds. */
const COMPRESSOR_AHEAD = 0.006
/**
 * At 48000 this is 288 samples, at 44100 it is 264. The tiny addend keeps a product that rounding
 * left just below a whole number from losing a sample.
 */
const compressorDelay = (rate: number) => Math.floor(COMPRESSOR_AHEAD * rate + 1e-6)

type Filter = [type: BiquadFilterType, frequency: number, options?: { Q?: number; gain?: number }]

/**
 * The filters run one after another in list order; an empty list gives back the tail itself.
 */
const filterChain = (tail: AudioNode, keep: Keep, filters: readonly Filter[]) =>
  filters.reduce<AudioNode>(
    (tail, [type, frequency, options]) =>
      tail.connect(keep(new BiquadFilterNode(tail.context, { type, frequency, ...options }))),
    tail,
  )

const compress = (tail: AudioNode, keep: Keep, options: DynamicsCompressorOptions) =>
  tail.connect(keep(new DynamicsCompressorNode(tail.context, options)))

const VOICE = { warmth: 20, presence: 30, compression: 40 }

export const voiceEnhance: AudioStage = {
  isActive: isEnabled,
  build(tail, params, keep) {
    const { warmth, presence, compression } = numbersOf(params, VOICE)
    // Strengths are percentages of 12 dB: a warmth of 20 lifts the lows by 2.4 dB, a presence of
    // 30 its band by 3.6 dB. The highpass is always there.
    const filters: [boolean, Filter][] = [
      [true, ['highpass', 80, { Q: 0.7 }]],
      [warmth > 0, ['lowshelf', 200, { gain: (warmth / 100) * 12 }]],
      [presence > 0, ['peaking', 3500, { Q: 1, gain: (presence / 100) * 12 }]],
    ]
    const voice = filterChain(
      tail,
      keep,
      filters.filter(([isUsed]) => isUsed).map(([, filter]) => filter),
    )
    if (compression <= 0) return voice
    return compress(voice, keep, voiceCompressor(compression / 100))
  },
  // Longer than the filters' own memory, so it covers them even when nothing is compressed.
  memory: () => COMPRESSOR_MEMORY,
  // Must follow the same condition as `build`: without a compressor there is no delay to report.
  late: (params, rate) => (numbersOf(params, VOICE).compression > 0 ? compressorDelay(rate) : 0),
}

export const bassTreble: AudioStage = {
  isActive: isEnabled,
  build(tail, params, keep) {
    const { bass, treble } = numbersOf(params, { bass: 0, treble: 0 })
    const filters: Filter[] = []
    // A shelf of 0 dB would change nothing, so it is left out; with both at 0 the tail passes
    // through as it is.
    if (bass !== 0) filters.push(['lowshelf', 250, { gain: bass }])
    if (treble !== 0) filters.push(['highshelf', 4000, { gain: treble }])
    return filterChain(tail, keep, filters)
  },
  memory: () => FILTER_MEMORY,
}

/**
 * Anything but a list counts as no bands, which makes the equaliser inactive.
 */
const bandsOf = ({ bands }: AudioEffectParams) => (Array.isArray(bands) ? bands : [])

export const parametricEQ: AudioStage = {
  isActive: (params) => isEnabled(params) && bandsOf(params).length > 0,
  build: (tail, params, keep) =>
    filterChain(
      tail,
      keep,
      bandsOf(params).map((band): Filter => {
        const { frequency, gain, Q } = numbersOf(band ?? {}, { frequency: 1000, gain: 0, Q: 1 })
        // Out-of-range values are pulled to the nearest limit, so 30000 Hz becomes 20000 and -40
        // dB becomes -24.
        return ['peaking', clamp(frequency, 20, 20_000), { gain: clamp(gain, -24, 24), Q: clamp(Q, 0.1, 18) }]
      }),
    ),
  memory: () => FILTER_MEMORY,
}

const COMPRESSOR = { threshold: -24, knee: 30, ratio: 4, attack: 0.003, release: 0.25 }

export const compressor: AudioStage = {
  isActive: isEnabled,
  build: (tail, params, keep) => compress(tail, keep, numbersOf(params, COMPRESSOR)),
  // The default release of 0.25 seconds makes this 3.25 seconds.
  memory: (params) => COMPRESSOR_MEMORY + 5 * numbersOf(params, COMPRESSOR).release,
  late: (_, rate) => compressorDelay(rate),
}
