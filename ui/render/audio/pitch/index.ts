import { type AudioStage, isEnabled, numbersOf } from '../types'
import { PITCH_DELAY, WINDOW_SUM } from './shifter'
import address from './worklet.ts?worker&url'

const loading = new WeakMap<BaseAudioContext, Promise<boolean>>()

/** Resolves when a context can shift pitches; without that the rest of a clip's effects still works. */
export function loadPitchShift(context: BaseAudioContext): Promise<boolean> {
  let loaded = loading.get(context)
  if (!loaded) {
    loaded = context.audioWorklet.addModule(address).then(
      () => true,
      (error) => {
        console.warn('PitchShift AudioWorklet failed to load, skipping pitch shift:', error)
        loading.delete(context)
        return false
      },
    )
    loading.set(context, loaded)
  }
  return loaded
}

const semitonesOf = (params: Parameters<AudioStage['isActive']>[0]) =>
  numbersOf(params, { semitones: 0 }).semitones

export const pitchShift: AudioStage = {
  id: 'pitchShift',
  isActive: (params) => isEnabled(params) && semitonesOf(params) !== 0,
  build(tail, params, keep) {
    const options = { outputChannelCount: [2], processorOptions: { semitones: semitonesOf(params) } }
    const shifter = keep(new AudioWorkletNode(tail.context, 'pitch-shift-processor', options))
    return tail.connect(shifter).connect(keep(new GainNode(tail.context, { gain: 1 / WINDOW_SUM })))
  },
  memory: () => 0.1,
  delay: (_, sampleRate) => PITCH_DELAY / sampleRate,
}
