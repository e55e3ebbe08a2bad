/*
 * Two stages that only weigh and reroute channels, so they hold no earlier sound and report a
 * memory of 0. One takes stereo apart, scales the parts and joins them anew by a table of routes;
 * the other applies a fixed gain in decibels.
 */
import type { AudioEffectParams } from '@/common/project'
import { type AudioStage, isEnabled, numbersOf } from '../types'

/** Which channels, and how much of each, come out left and right. */
const ROUTES: Record<string, [from: 0 | 1, to: 0 | 1, gain: number][]> = {
  'mono-left': [
    [0, 0, 1],
    [0, 1, 1],
  ],
  'mono-right': [
    [1, 0, 1],
    [1, 1, 1],
  ],
  'mono-mix': [
    [0, 0, 0.5],
    [1, 0, 0.5],
    [0, 1, 0.5],
    [1, 1, 0.5],
  ],
  swap: [
    [0, 1, 1],
    [1, 0, 1],
  ],
}

/**
 * A missing mode counts as a mono mix, so an enabled stage without one does change the sound.
 */
const modeOf = ({ mode }: AudioEffectParams) => String(mode ?? 'mono-mix')

export const channelFill: AudioStage = {
  isActive: (params) => isEnabled(params) && modeOf(params) !== 'stereo',
  build(tail, params, keep) {
    const routes = ROUTES[modeOf(params)]
    // An unknown mode counts as active but adds no nodes.
    if (!routes) return tail
    // A mono source must reach both sides before they are taken apart.
    const stereo = keep(new GainNode(tail.context, { channelCount: 2, channelCountMode: 'explicit' }))
    const apart = keep(new ChannelSplitterNode(tail.context, { numberOfOutputs: 2 }))
    const together = keep(new ChannelMergerNode(tail.context, { numberOfInputs: 2 }))
    tail.connect(stereo).connect(apart)
    for (const [from, to, gain] of routes) {
      const part = keep(new GainNode(tail.context, { gain }))
      apart.connect(part, from)
      // Parts that meet at one input are summed: in a mono mix, 0.8 left and 0.2 right give 0.5 on
      // both sides.
      part.connect(together, 0, to)
    }
    return together
  },
  memory: () => 0,
}

export const autoLevel: AudioStage = {
  // A missing offset becomes NaN, because Number(null) would be 0 and pass as finite.
  isActive: (params) => isEnabled(params) && Number.isFinite(Number(params.offsetDb ?? Number.NaN)),
  // An offset of -6 dB gives a gain of about 0.5, and 0 dB gives 1.
  build: (tail, params, keep) =>
    tail.connect(
      keep(new GainNode(tail.context, { gain: 10 ** (numbersOf(params, { offsetDb: 0 }).offsetDb / 20) })),
    ),
  memory: () => 0,
}
