import { clamp } from '@/common/basics'
import type { AudioEffectParams } from '@/common/project'
import { type AudioStage, isEnabled, type Keep, numbersOf } from '../types'

/** Filters forget what they heard within this time, narrow ones last. */
const FILTER_MEMORY = 1
/** Compressors reach the same state from any other within this time and a few releases. */
const COMPRESSOR_MEMORY = 2

type Filter = [type: BiquadFilterType, frequency: number, options?: { Q?: number; gain?: number }]

const filterChain = (tail: AudioNode, keep: Keep, filters: readonly Filter[]) =>
  filters.reduce<AudioNode>(
    (tail, [type, frequency, options]) =>
      tail.connect(keep(new BiquadFilterNode(tail.context, { type, frequency, ...options }))),
    tail,
  )

const compress = (tail: AudioNode, keep: Keep, options: DynamicsCompressorOptions) =>
  tail.connect(keep(new DynamicsCompressorNode(tail.context, options)))

export const denoise: AudioStage = {
  id: 'denoise',
  isActive: isEnabled,
  build(tail, params, keep) {
    const { strength, sensitivity } = numbersOf(params, { strength: 50, sensitivity: 50 })
    const care = sensitivity / 100
    const amount = (strength / 100) * (0.5 + 0.5 * care)
    const keepsVoice = params.preserveVoice ?? true
    const Q = 0.7 + 0.6 * care
    return filterChain(tail, keep, [
      ['highpass', 80 + (keepsVoice ? 200 : 320) * amount, { Q }],
      ['notch', 60, { Q: 10 + 20 * care }],
      ...(amount > 0.1 ? [['peaking', 350, { Q: 0.8, gain: -8 * amount }] satisfies Filter] : []),
      ['lowpass', keepsVoice ? 14_000 - 6000 * amount : 16_000 - 10_000 * amount, { Q }],
    ])
  },
  memory: () => FILTER_MEMORY,
}

export const voiceIsolate: AudioStage = {
  id: 'voiceIsolate',
  isActive: isEnabled,
  build(tail, params, keep) {
    const strength = numbersOf(params, { strength: 50 }).strength / 100
    if ((params.mode ?? 'voice') !== 'voice')
      return filterChain(tail, keep, [
        ['notch', 1000 + 500 * strength, { Q: 0.5 + strength }],
        ['notch', 2500 + 500 * strength, { Q: 0.5 + strength }],
      ])
    const voice = filterChain(tail, keep, [
      ['highpass', 120 + 100 * strength, { Q: 0.8 }],
      ['lowpass', 9000 - 2000 * strength, { Q: 0.8 }],
    ])
    return compress(voice, keep, { threshold: -24, ratio: 2 + 4 * strength, attack: 0.003, release: 0.1 })
  },
  memory: () => COMPRESSOR_MEMORY,
}

export const voiceEnhance: AudioStage = {
  id: 'voiceEnhance',
  isActive: isEnabled,
  build(tail, params, keep) {
    const { deEsser, warmth, presence, compression, noiseGate } = numbersOf(params, {
      deEsser: 30,
      warmth: 20,
      presence: 30,
      compression: 40,
      noiseGate: 20,
    })
    const gate = noiseGate / 100
    const filters: [boolean, Filter][] = [
      [true, ['highpass', 80, { Q: 0.7 }]],
      [gate > 0, ['highpass', 60 + 240 * gate, { Q: 0.7 }]],
      [gate > 0, ['lowpass', 16_000 - 8000 * gate, { Q: 0.7 }]],
      [warmth > 0, ['lowshelf', 200, { gain: (warmth / 100) * 12 }]],
      [presence > 0, ['peaking', 3500, { Q: 1, gain: (presence / 100) * 12 }]],
      [deEsser > 0, ['highshelf', 5000, { gain: (-deEsser / 100) * 15 }]],
    ]
    const voice = filterChain(
      tail,
      keep,
      filters.filter(([isUsed]) => isUsed).map(([, filter]) => filter),
    )
    if (compression <= 0) return voice
    const amount = compression / 100
    return compress(voice, keep, {
      threshold: -24 - 16 * amount,
      ratio: 1 + 11 * amount,
      attack: 0.005,
      release: 0.08,
      knee: 6,
    })
  },
  memory: () => COMPRESSOR_MEMORY,
}

export const bassTreble: AudioStage = {
  id: 'bassTreble',
  isActive: isEnabled,
  build(tail, params, keep) {
    const { bass, treble } = numbersOf(params, { bass: 0, treble: 0 })
    const filters: Filter[] = []
    if (bass !== 0) filters.push(['lowshelf', 250, { gain: bass }])
    if (treble !== 0) filters.push(['highshelf', 4000, { gain: treble }])
    return filterChain(tail, keep, filters)
  },
  memory: () => FILTER_MEMORY,
}

const bandsOf = ({ bands }: AudioEffectParams) => (Array.isArray(bands) ? bands : [])

export const parametricEQ: AudioStage = {
  id: 'parametricEQ',
  isActive: (params) => isEnabled(params) && bandsOf(params).length > 0,
  build: (tail, params, keep) =>
    filterChain(
      tail,
      keep,
      bandsOf(params).map((band): Filter => {
        const { frequency, gain, Q } = numbersOf(band ?? {}, { frequency: 1000, gain: 0, Q: 1 })
        return ['peaking', clamp(frequency, 20, 20_000), { gain: clamp(gain, -24, 24), Q: clamp(Q, 0.1, 18) }]
      }),
    ),
  memory: () => FILTER_MEMORY,
}

const COMPRESSOR = { threshold: -24, knee: 30, ratio: 4, attack: 0.003, release: 0.25 }

export const compressor: AudioStage = {
  id: 'compressor',
  isActive: isEnabled,
  build: (tail, params, keep) => compress(tail, keep, numbersOf(params, COMPRESSOR)),
  memory: (params) => COMPRESSOR_MEMORY + 5 * numbersOf(params, COMPRESSOR).release,
}
