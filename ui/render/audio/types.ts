import type { AudioEffectParams, ClipAudio } from '@/common/project'

export type ClipAudioEffects = NonNullable<ClipAudio['effects']>

/** Notes a node, so that it can be disconnected with its clip. */
export type Keep = <N extends AudioNode>(node: N) => N

/** One kind of sound effect. Each takes what the one before gives. */
export interface AudioStage {
  isActive(params: AudioEffectParams): boolean
  /** Connects its nodes behind `tail` and answers the last one. Every node goes through `keep`. */
  build(tail: AudioNode, params: AudioEffectParams, keep: Keep): AudioNode
  /** Seconds for which what it once heard still changes what it gives. */
  memory(params: AudioEffectParams): number
  /** Samples by which it gives sound later than it takes it. */
  late?(params: AudioEffectParams, rate: number): number
}

export const isEnabled = ({ enabled }: AudioEffectParams) => enabled === true

/** The parameters of a stage as numbers; what is missing or no number takes its default. */
export function numbersOf<Key extends string>(
  params: AudioEffectParams,
  defaults: Record<Key, number>,
): Record<Key, number> {
  const read = (key: Key) => {
    const value = params[key] == null || params[key] === '' ? Number.NaN : Number(params[key])
    return Number.isFinite(value) ? value : defaults[key]
  }
  return Object.fromEntries((Object.keys(defaults) as Key[]).map((key) => [key, read(key)])) as Record<
    Key,
    number
  >
}
