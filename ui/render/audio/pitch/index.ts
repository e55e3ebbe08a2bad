/*
 * Loads the pitch worklet once per audio context and builds the stage that uses it. The loading
 * must have succeeded before the stage is built, since a worklet node can't be made under a name
 * its context doesn't know.
 */
import { getOrMake, mayFail } from '@/common/basics'
import type { AudioEffectParams } from '@/common/project'
import { type AudioStage, type ClipAudioEffects, isEnabled, numbersOf } from '../types'
import address from './worklet.ts?worker&url'

const loading = new WeakMap<BaseAudioContext, Promise<boolean>>()

/** Resolves when a context can shift pitches; without that the rest of a clip's effects still works. */
export const loadPitchShift = (context: BaseAudioContext): Promise<boolean> =>
  getOrMake(loading, context, async () => {
    const adding = () => context.audioWorklet.addModule(address)
    const added = await mayFail('PitchShift AudioWorklet failed to load, skipping pitch shift:', adding)
    // A failure is forgotten, so the next call tries again; calls made meanwhile share the one
    // promise.
    if (added === null) loading.delete(context)
    return added !== null
  })

const semitonesOf = (params: AudioEffectParams) => numbersOf(params, { semitones: 0 }).semitones

export const pitchShift: AudioStage = {
  isActive: (params) => isEnabled(params) && semitonesOf(params) !== 0,
  build(tail, params, keep) {
    // Two output channels are asked for outright, because otherwise a mono input would give a mono
    // output.
    const options = { outputChannelCount: [2], processorOptions: { semitones: semitonesOf(params) } }
    return tail.connect(keep(new AudioWorkletNode(tail.context, 'pitch-shift-processor', options)))
  },
  memory: () => 0,
}

/**
 * Answers 0 for a shift that is missing or switched off, just as for one of no semitones.
 */
export function pitchShiftOf(effects: ClipAudioEffects | null | undefined): number {
  const params = effects?.pitchShift
  return params && pitchShift.isActive(params) ? semitonesOf(params) : 0
}
