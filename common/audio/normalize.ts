import { mean } from '@/common/basics'
import type { LoudnessTarget } from '@/common/project'
import { powerToLufs } from './meter'

const BLOCK_SECONDS = 0.4
const ABSOLUTE_GATE = -70
const RELATIVE_GATE = -10

/** Measures a programme piece by piece and tells what brings it to a target. Silence and pauses don't count. */
export class ProgrammeLoudness {
  private readonly blockFrames: number
  private readonly blocks: number[] = []
  private sum = 0
  private count = 0

  constructor(sampleRate: number) {
    this.blockFrames = Math.round(BLOCK_SECONDS * sampleRate)
  }

  push(channels: readonly Float32Array[]): void {
    const frames = channels[0]?.length ?? 0
    for (let frame = 0; frame < frames; frame++) {
      for (const samples of channels) this.sum += samples[frame]! ** 2
      if (++this.count < this.blockFrames) continue
      this.blocks.push(this.sum / (this.blockFrames * channels.length))
      this.sum = 0
      this.count = 0
    }
  }

  /** LUFS; null for a programme that is too quiet to measure. */
  get integrated(): number | null {
    const audible = this.blocks.filter((power) => powerToLufs(power) >= ABSOLUTE_GATE)
    if (!audible.length) return null
    const gate = powerToLufs(mean(audible)) + RELATIVE_GATE
    return powerToLufs(mean(audible.filter((power) => powerToLufs(power) >= gate)))
  }

  /** Linear gain that brings the programme to the target. */
  gainTo({ targetLUFS }: Pick<LoudnessTarget, 'targetLUFS'>): number {
    const { integrated } = this
    return integrated === null ? 1 : 10 ** ((targetLUFS - integrated) / 20)
  }
}

/** Makes samples louder or quieter, but never louder than the limit in dBTP. */
export function applyGain(channels: readonly Float32Array[], gain: number, truePeakLimit?: number): void {
  const ceiling = truePeakLimit == null ? 1 : 10 ** (truePeakLimit / 20)
  for (const samples of channels)
    for (let i = 0; i < samples.length; i++)
      samples[i] = Math.min(ceiling, Math.max(-ceiling, samples[i]! * gain))
}
