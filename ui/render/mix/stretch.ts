import type { PlannedSound } from '@/common/timeline'
import { BALANCE, Balance, buildEffectChain, type ClipAudioEffects, type Stereo } from '@/ui/render/audio'
import { follow } from './curves'

/** A clip's sound for one stretch of the mix. */
interface StretchPart {
  sound: PlannedSound
  effects?: ClipAudioEffects
  samples: Stereo
  /** Frame of the timeline at which the samples begin, and how late they come out of the effects. */
  first: number
  late: number
}

interface StretchPlace {
  /** Frames of the timeline: where the rendering begins, where it is first kept, and where it ends. */
  origin: number
  from: number
  to: number
  rate: number
  gain: number
}

/** Mixes the sounds of a stretch: own volume → effects → pan → level → master, as in the preview. */
export async function renderStretch(parts: readonly StretchPart[], place: StretchPlace): Promise<Stereo> {
  const { origin, from, to, rate } = place
  const context = new OfflineAudioContext(2, to - origin, rate)
  const master = new GainNode(context, { gain: place.gain })
  master.connect(context.destination)
  for (const { sound, effects, samples, first, late } of parts) {
    const frames = samples[0].length
    const buffer = new AudioBuffer({ numberOfChannels: 2, length: frames, sampleRate: rate })
    for (const side of [0, 1] as const) buffer.copyToChannel(samples[side], side)
    const start = (first - late - origin) / rate
    const source = new AudioBufferSourceNode(context, { buffer })
    const volume = new GainNode(context)
    follow(volume.gain, sound.volumeAt, { time: first / rate, at: start, duration: frames / rate })
    const { output } = buildEffectChain(source.connect(volume), effects)
    const balance = new Balance(context)
    const level = new GainNode(context)
    const whole = { time: origin / rate, at: 0, duration: (to - origin) / rate }
    for (const side of ['left', 'right'] as const)
      follow(balance[side].gain, (time) => BALANCE[side](sound.panAt(time)), whole)
    follow(level.gain, sound.levelAt, whole)
    output.connect(balance.input)
    balance.output.connect(level).connect(master)
    source.start(start)
  }
  const mix = await context.startRendering()
  return [0, 1].map((side) => mix.getChannelData(side).subarray(from - origin)) as Stereo
}
