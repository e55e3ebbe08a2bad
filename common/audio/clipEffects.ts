import { numberOr } from '@/common/basics'
import type { AudioEffectParams, ClipAudio, TimelineClip } from '@/common/project'

/** The sound of a clip that nobody has changed. */
export const DEFAULT_CLIP_AUDIO: Readonly<ClipAudio> = {
  volume: 100,
  pan: 0,
  fadeIn: 0,
  fadeOut: 0,
  muted: false,
}

/** A clip's sound as it is heard; what nobody has set here may be told by its properties. */
export const clipAudioOf = ({ audio, props }: Pick<TimelineClip, 'audio' | 'props'>): ClipAudio => ({
  ...DEFAULT_CLIP_AUDIO,
  volume: numberOr(props?.volume, 100),
  pan: numberOr(props?.pan, 0),
  ...audio,
})

/** Whether a clip is mute, or as good as that: its volume was taken away. */
export const isSilenced = (clip: Pick<TimelineClip, 'audio' | 'props' | 'keyframes'>): boolean => {
  const { muted, volume, clipGain, volumeKeyframes } = clipAudioOf(clip)
  const isDrawn = clip.keyframes?.volume?.length || volumeKeyframes?.length
  return muted === true || clipGain === 0 || (volume === 0 && !isDrawn)
}

/** How many seconds of a clip each of its fades takes. */
export const fadesWithin = ({ fadeIn = 0, fadeOut = 0, fadeInCut = 0, fadeOutCut = 0 }: ClipAudio) => ({
  fadeIn: Math.max(0, fadeIn - fadeInCut),
  fadeOut: Math.max(0, fadeOut - fadeOutCut),
})

/** Whether an effect's own settings make it do something. Its keys are all effects that a clip's sound can have. */
const AUDIO_EFFECT_ENABLE_RULES = {
  reverb: ({ amount }) => numberOr(amount) > 0,
  delay: ({ amount }) => numberOr(amount) > 0,
  distortion: ({ drive }) => numberOr(drive) > 0,
  bassTreble: ({ bass, treble }) => numberOr(bass) !== 0 || numberOr(treble) !== 0,
  compressor: ({ ratio }) => numberOr(ratio, 1) > 1,
  parametricEQ: ({ bands }) => Array.isArray(bands) && bands.some((band) => numberOr(band?.gain) !== 0),
  pitchShift: ({ semitones }) => numberOr(semitones) !== 0,
  channelFill: ({ mode }) => (mode ?? 'stereo') !== 'stereo',
  denoise: ({ strength }) => numberOr(strength) > 0,
  voiceIsolate: ({ strength }) => numberOr(strength) > 0,
  voiceEnhance: (params) =>
    ['deEsser', 'warmth', 'presence', 'compression', 'noiseGate'].some((key) => numberOr(params[key]) > 0),
  autoLevel: () => true,
} satisfies Record<string, (params: AudioEffectParams) => boolean>

export type AudioEffectId = keyof typeof AUDIO_EFFECT_ENABLE_RULES

/** A clip's sound with some settings of one effect changed; the effect turns itself on and off. */
export function withAudioEffect(
  audio: ClipAudio | undefined,
  effect: AudioEffectId,
  change: AudioEffectParams,
): ClipAudio {
  const merged = { ...audio?.effects?.[effect], ...change }
  const enabled = change.enabled ?? AUDIO_EFFECT_ENABLE_RULES[effect](merged)
  return {
    ...(audio ?? DEFAULT_CLIP_AUDIO),
    effects: { ...audio?.effects, [effect]: { ...merged, enabled } },
  }
}

export function withoutAudioEffect(audio: ClipAudio | undefined, effect: AudioEffectId): ClipAudio {
  const { [effect]: _, ...effects } = audio?.effects ?? {}
  return { ...audio, effects }
}
