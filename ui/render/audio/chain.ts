import type { AudioEffectId } from '@/common/audio'
import { mayFail } from '@/common/basics'
import type { AudioEffectParams } from '@/common/project'
import { loadPitchShift, pitchShift } from './pitch'
import { autoLevel, channelFill } from './stages/channels'
import { distortion } from './stages/distortion'
import { bassTreble, compressor, parametricEQ, voiceEnhance } from './stages/filters'
import { delay, reverb } from './stages/space'
import type { AudioStage, ClipAudioEffects } from './types'

/** Samples that an audio context works on at once. */
export const AUDIO_BLOCK = 128

/** In the order in which a clip's sound passes through them; null for what was done when it was read. */
const STAGES: Readonly<Record<AudioEffectId, AudioStage | null>> = {
  denoise: null,
  voiceIsolate: null,
  pitchShift,
  channelFill,
  voiceEnhance,
  bassTreble,
  parametricEQ,
  compressor,
  reverb,
  delay,
  distortion,
  autoLevel,
}

type Effects = ClipAudioEffects | null | undefined

const activeStages = (effects: Effects): [AudioStage, AudioEffectParams][] =>
  Object.entries(STAGES).flatMap(([id, stage]) => {
    const params = effects?.[id]
    return params && stage?.isActive(params) ? [[stage, params]] : []
  })

export const hasAudioEffects = (effects: Effects) => activeStages(effects).length > 0

/** Seconds of silence behind a sound in which its filters ring out. They would fall silent with its last sample, and click. */
export const RINGS_OUT = 0.5

/** Seconds of sound before a moment that decide how it sounds. */
export const effectMemory = (effects: Effects) =>
  activeStages(effects).reduce((sum, [stage, params]) => sum + stage.memory(params), 0)

/** Samples by which all of them together come late: whoever plays a sound through them begins so much earlier. */
export const effectDelay = (effects: Effects, rate: number) =>
  activeStages(effects).reduce((sum, [stage, params]) => sum + (stage.late?.(params, rate) ?? 0), 0)

/** Whatever must be there before a context can build these effects. */
export async function prepareEffects(context: BaseAudioContext, effects: Effects): Promise<void> {
  if (activeStages(effects).some(([stage]) => stage === pitchShift)) await loadPitchShift(context)
}

/**
 * The effects of a clip behind `input`, which is the output itself when there are none, for the preview as for every
 * mix. A playing context is prepared first.
 */
export function buildEffectChain(input: AudioNode, effects: Effects) {
  const nodes: AudioNode[] = []
  const keep = <N extends AudioNode>(node: N): N => {
    nodes.push(node)
    return node
  }
  // One effect that this machine can't do must not silence the clip.
  const output = activeStages(effects).reduce(
    (tail, [stage, params]) =>
      mayFail('[audio] Effect left out:', () => stage.build(tail, params, keep)) ?? tail,
    input,
  )
  return { output, nodes }
}
