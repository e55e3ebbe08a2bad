import type { AudioEffects, ClipAudio } from '@/common/project'
import { share } from './numbers'

const above = (value: number | undefined): value is number => (value ?? 0) > 0

/** The effects of a clip's sound, each as the filters it adds. The order is the order in which they act. */
const EFFECTS: ((effects: AudioEffects) => string[])[] = [
  ({ autoLevel }) => {
    if (!autoLevel?.enabled) return []
    const { mode, targetLUFS = -14, maxPeak = -1 } = autoLevel
    return [
      ...(mode === 'normalize' || mode === 'both' ? [`loudnorm=I=${targetLUFS}:TP=${maxPeak}:LRA=11`] : []),
      ...(mode === 'compress' || mode === 'both'
        ? ['acompressor=threshold=-20dB:ratio=4:attack=5:release=50']
        : []),
    ]
  },
  ({ voiceEnhance }) => {
    if (!voiceEnhance?.enabled) return []
    const { deEsser, warmth, presence, compression, noiseGate } = voiceEnhance
    const filters: string[] = []
    if (above(deEsser)) filters.push(`highshelf=f=5000:g=${(-6 * share(deEsser)).toFixed(1)}`)
    if (above(warmth)) filters.push(`equalizer=f=250:width_type=o:w=1:g=${(4 * share(warmth)).toFixed(1)}`)
    if (above(presence))
      filters.push(`equalizer=f=3000:width_type=o:w=1:g=${(4 * share(presence)).toFixed(1)}`)
    if (above(compression)) {
      const ratio = (1 + 5 * share(compression)).toFixed(1)
      filters.push(`acompressor=threshold=-18dB:ratio=${ratio}:attack=10:release=100`)
    }
    if (above(noiseGate))
      filters.push(`agate=threshold=${(-60 + 40 * share(noiseGate)).toFixed(0)}dB:attack=10:release=100`)
    return filters
  },
  ({ denoise }) => {
    const strength = (0.001 * share(denoise?.strength)).toFixed(6)
    // FFmpeg refuses a denoiser that does nothing.
    return denoise?.enabled && Number(strength) > 0 ? [`anlmdn=s=${strength}:p=0.002:r=0.002`] : []
  },
  ({ voiceIsolate }) => {
    if (!voiceIsolate?.enabled) return []
    if (voiceIsolate.mode === 'background')
      return [500, 1000, 2000, 3000].map(
        (f, i) => `bandreject=f=${f}:width_type=o:w=${[1, 0.8, 0.6, 0.5][i]}`,
      )
    const strength = (voiceIsolate.strength || 50) / 100
    return [
      `highpass=f=${Math.max(80, 300 - 200 * strength)}:poles=2`,
      `lowpass=f=${3000 + 2000 * strength}:poles=2`,
      'acompressor=threshold=-20dB:ratio=3:attack=5:release=50',
    ]
  },
  ({ channelFill }) => {
    if (!channelFill?.enabled) return []
    const { mode = '', balance = 0 } = channelFill
    const filters = CHANNEL_FILLS[mode] ? [CHANNEL_FILLS[mode]] : []
    if (balance !== 0 && !mode.startsWith('mono')) {
      const [left, right] = [1 - share(balance), 1 + share(balance)].map((gain) =>
        Math.min(1, gain).toFixed(2),
      )
      filters.push(`pan=stereo|FL=${left}*FL|FR=${right}*FR`)
    }
    return filters
  },
]

const CHANNEL_FILLS: Record<string, string> = {
  'mono-left': 'pan=mono|c0=FL',
  'mono-right': 'pan=mono|c0=FR',
  'mono-mix': 'pan=mono|c0=0.5*FL+0.5*FR',
  stereo: 'pan=stereo|FL=c0|FR=c0',
  swap: 'pan=stereo|FL=FR|FR=FL',
}

/** Volume, fades and effects of a clip. They expect stereo sound, see `stereoSound`. */
export function buildAudioFilters(audio?: ClipAudio | null, clipDuration = 0): string[] {
  if (!audio) return []
  const { volume, fadeIn, fadeOut } = audio
  const filters: string[] = []
  if (volume !== undefined && volume !== 100) filters.push(`volume=${(volume / 100).toFixed(2)}`)
  if (above(fadeIn)) filters.push(`afade=t=in:st=0:d=${fadeIn.toFixed(2)}`)
  if (above(fadeOut) && clipDuration > 0)
    filters.push(`afade=t=out:st=${Math.max(0, clipDuration - fadeOut).toFixed(2)}:d=${fadeOut.toFixed(2)}`)
  const effects = (audio.effects ?? {}) as AudioEffects
  return [...filters, ...EFFECTS.flatMap((build) => build(effects))]
}

interface PreProcessing {
  requiresPreProcessing: boolean
  preProcessingType: 'voice_isolation' | 'translation' | null
  settings?: object
}

/** Names an effect that needs a model before FFmpeg can take the sound. */
export function checkAudioPreProcessing(audio?: ClipAudio | null): PreProcessing {
  const { voiceIsolate, translation } = (audio?.effects ?? {}) as AudioEffects
  if (voiceIsolate?.enabled)
    return { requiresPreProcessing: true, preProcessingType: 'voice_isolation', settings: voiceIsolate }
  if (translation?.enabled)
    return { requiresPreProcessing: true, preProcessingType: 'translation', settings: translation }
  return { requiresPreProcessing: false, preProcessingType: null }
}
