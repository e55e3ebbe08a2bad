import { seededRandom } from '@/common/random'
import { type AudioStage, isEnabled, type Keep, numbersOf } from '../types'

const REVERB = { mix: 30, decay: 2, roomSize: 50 }
const DELAY = { delayTime: 0.3, feedback: 30, mix: 30 }
const LONGEST_DELAY = 5
const MOST_FEEDBACK = 0.95
/** Echoes this much quieter are no longer heard. */
const INAUDIBLE = 0.001

/** Mixes a changed sound with the one that came in. */
function blend(tail: AudioNode, changed: AudioNode, mix: number, keep: Keep): AudioNode {
  const sum = keep(new GainNode(tail.context))
  tail.connect(keep(new GainNode(tail.context, { gain: 1 - mix }))).connect(sum)
  changed.connect(keep(new GainNode(tail.context, { gain: mix }))).connect(sum)
  return sum
}

/** A room as fading noise, always the same one, so that a film repeats what was heard. */
function impulse(context: BaseAudioContext, params: typeof REVERB): AudioBuffer {
  const length = Math.max(1, Math.round(context.sampleRate * params.decay))
  const buffer = new AudioBuffer({ numberOfChannels: 2, length, sampleRate: context.sampleRate })
  const power = 2 + (1 - params.roomSize / 100) * 4
  for (let channel = 0; channel < 2; channel++) {
    const random = seededRandom(channel + 1)
    const samples = buffer.getChannelData(channel)
    for (let i = 0; i < length; i++) samples[i] = (2 * random() - 1) * (1 - i / length) ** power
  }
  return buffer
}

export const reverb: AudioStage = {
  id: 'reverb',
  isActive: isEnabled,
  build(tail, params, keep) {
    const settings = numbersOf(params, REVERB)
    const room = keep(new ConvolverNode(tail.context, { buffer: impulse(tail.context, settings) }))
    return blend(tail, tail.connect(room), settings.mix / 100, keep)
  },
  memory: (params) => numbersOf(params, REVERB).decay,
}

export const delay: AudioStage = {
  id: 'delay',
  isActive: isEnabled,
  build(tail, params, keep) {
    const { delayTime, feedback, mix } = numbersOf(params, DELAY)
    const echo = keep(new DelayNode(tail.context, { maxDelayTime: LONGEST_DELAY, delayTime }))
    const loop = keep(new GainNode(tail.context, { gain: Math.min(feedback / 100, MOST_FEEDBACK) }))
    echo.connect(loop).connect(echo)
    return blend(tail, tail.connect(echo), mix / 100, keep)
  },
  memory(params) {
    const { delayTime, feedback } = numbersOf(params, DELAY)
    const kept = Math.min(feedback / 100, MOST_FEEDBACK)
    const echoes = kept > 0 ? Math.ceil(Math.log(INAUDIBLE) / Math.log(kept)) : 0
    return Math.min(delayTime, LONGEST_DELAY) * (1 + echoes)
  },
}
