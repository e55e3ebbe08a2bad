import type { AudioEffectParams } from '@/common/project'
import { seededRandom } from '@/common/random'
import { type AudioStage, isEnabled, type Keep, numbersOf } from '../types'

const REVERB = { amount: 30, decay: 2, roomSize: 50 }
const DELAY = { delayTime: 0.3, feedback: 30, amount: 30 }
const LONGEST_DELAY = 5
const MOST_FEEDBACK = 0.95
/** Echoes this much quieter are no longer heard. */
const INAUDIBLE = 0.001

/**
 * Mixes a changed sound with the one that came in. Both are as loud together as each of them alone; clips of earlier
 * versions stay quieter.
 */
function blend(tail: AudioNode, changed: AudioNode, params: AudioEffectParams, keep: Keep): AudioNode {
  const share = numbersOf(params, { amount: 30 }).amount / 100
  const angle = (share * Math.PI) / 2
  const [dry, wet] = params.isQuieter ? [1 - share, share] : [Math.cos(angle), Math.sin(angle)]
  const sum = keep(new GainNode(tail.context))
  tail.connect(keep(new GainNode(tail.context, { gain: dry }))).connect(sum)
  changed.connect(keep(new GainNode(tail.context, { gain: wet }))).connect(sum)
  return sum
}

/** A room as fading noise, always the same one, so that a film repeats what was heard. It gives as much as it takes. */
function impulse(context: BaseAudioContext, params: typeof REVERB): AudioBuffer {
  const length = Math.max(1, Math.round(context.sampleRate * params.decay))
  const buffer = new AudioBuffer({ numberOfChannels: 2, length, sampleRate: context.sampleRate })
  const power = 2 + (1 - params.roomSize / 100) * 4
  for (let channel = 0; channel < 2; channel++) {
    const random = seededRandom(channel + 1)
    const samples = buffer.getChannelData(channel)
    let energy = 0
    for (let i = 0; i < length; i++) {
      samples[i] = (2 * random() - 1) * (1 - i / length) ** power
      energy += samples[i]! ** 2
    }
    for (let i = 0; i < length; i++) samples[i]! /= Math.sqrt(energy)
  }
  return buffer
}

export const reverb: AudioStage = {
  isActive: isEnabled,
  build(tail, params, keep) {
    const buffer = impulse(tail.context, numbersOf(params, REVERB))
    const room = keep(new ConvolverNode(tail.context, { buffer, disableNormalization: !params.isQuieter }))
    return blend(tail, tail.connect(room), params, keep)
  },
  memory: (params) => numbersOf(params, REVERB).decay,
}

export const delay: AudioStage = {
  isActive: isEnabled,
  build(tail, params, keep) {
    const { delayTime, feedback } = numbersOf(params, DELAY)
    const kept = Math.min(feedback / 100, MOST_FEEDBACK)
    const echo = keep(new DelayNode(tail.context, { maxDelayTime: LONGEST_DELAY, delayTime }))
    echo.connect(keep(new GainNode(tail.context, { gain: kept }))).connect(echo)
    // All echoes together are as loud as the first would be alone.
    const gain = params.isQuieter ? 1 : Math.sqrt(1 - kept ** 2)
    const echoes = tail.connect(echo).connect(keep(new GainNode(tail.context, { gain })))
    return blend(tail, echoes, params, keep)
  },
  memory(params) {
    const { delayTime, feedback } = numbersOf(params, DELAY)
    const kept = Math.min(feedback / 100, MOST_FEEDBACK)
    const echoes = kept > 0 ? Math.ceil(Math.log(INAUDIBLE) / Math.log(kept)) : 0
    return Math.min(delayTime, LONGEST_DELAY) * (1 + echoes)
  },
}
