import { PitchShifter } from './shifter'

/** The part of the audio thread's own names that is needed here. */
declare class AudioWorkletProcessor {}
declare function registerProcessor(
  name: string,
  processor: new (options: { processorOptions?: { semitones?: number } }) => AudioWorkletProcessor,
): void

class PitchShiftProcessor extends AudioWorkletProcessor {
  private readonly shifter: PitchShifter

  constructor(options: { processorOptions?: { semitones?: number } }) {
    super()
    this.shifter = new PitchShifter(options.processorOptions?.semitones ?? 0)
  }

  process([input]: Float32Array[][], [output]: Float32Array[][]): boolean {
    const heard = input?.[0]
    if (!heard || !output?.[0]) return true
    if (this.shifter.isNeutral) {
      for (const [channel, samples] of input.entries()) output[channel]?.set(samples)
      return true
    }
    this.shifter.process(heard, output[0])
    for (const other of output.slice(1)) other.set(output[0])
    return true
  }
}

registerProcessor('pitch-shift-processor', PitchShiftProcessor)
