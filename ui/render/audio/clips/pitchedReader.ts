import { PITCH_DELAY, PitchShifter } from '../pitch/shifter'
import type { ClipReader } from './clipReader'
import { type Stereo, silence } from './samples'

/** Shifts the pitch of a clip from stretch to stretch without a seam, and without coming late. */
export class PitchedReader {
  private shifters: PitchShifter[] = []
  private samples: Stereo = silence(0)
  private first = 0

  /** `memory`: frames before a new stretch that are asked for once more. */
  constructor(
    private readonly reader: ClipReader,
    private readonly semitones: number,
    private readonly memory: number,
  ) {}

  async read(first: number, frames: number): Promise<Stereo> {
    const known = this.first + this.samples[0].length
    if (first < this.first || first > known || known === this.first) {
      this.shifters = [new PitchShifter(this.semitones), new PitchShifter(this.semitones)]
      this.first = first
      this.samples = silence(0)
      this.shift(await this.reader.read(first, PITCH_DELAY))
    }
    const next = this.first + this.samples[0].length
    const missing = first + frames - next
    const fresh = missing > 0 ? this.shift(await this.reader.read(next + PITCH_DELAY, missing)) : silence(0)
    const from = Math.max(0, Math.min(first, next - this.memory) - this.first)
    this.first += from
    this.samples = this.samples.map((old, side) => {
      const samples = new Float32Array(old.length - from + fresh[side]!.length)
      samples.set(old.subarray(from))
      samples.set(fresh[side]!, old.length - from)
      return samples
    }) as Stereo
    const at = first - this.first
    return this.samples.map((samples) => samples.slice(at, at + frames)) as Stereo
  }

  private shift(input: Stereo): Stereo {
    return input.map((samples, side) => {
      const output = new Float32Array(samples.length)
      this.shifters[side]!.process(samples, output)
      return output
    }) as Stereo
  }
}
