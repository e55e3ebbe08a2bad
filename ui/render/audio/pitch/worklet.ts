import { PitchShifter } from './shifter'

/** The part of the audio thread's own names that is needed here. */
declare class AudioWorkletProcessor {}
declare function registerProcessor(
  name: string,
  processor: new (options: { processorOptions?: { semitones?: number } }) => AudioWorkletProcessor,
): void

class PitchShiftProcessor extends AudioWorkletProcessor {
  private readonly shifters: PitchShifter[]

  constructor(options: { processorOptions?: { semitones?: number } }) {
    super()
    const semitones = options.processorOptions?.semitones ?? 0
    this.shifters = [new PitchShifter(semitones), new PitchShifter(semitones)]
  }

  process([input]: Float32Array[][], [output]: Float32Array[][]): boolean {
    if (!input?.[0] || !output) return true
    for (const [side, shifter] of this.shifters.entries()) {
      // A source of one channel is heard on both sides.
      const heard = input[side] ?? input[0]
      const shifted = output[side]
      if (!shifted) continue
      if (shifter.isNeutral) shifted.set(heard)
      else shifter.process(heard, shifted)
    }
    return true
  }
}

registerProcessor('pitch-shift-processor', PitchShiftProcessor)
