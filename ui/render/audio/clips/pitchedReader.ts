import { PITCH_DELAY, PitchShifter } from '../pitch/shifter'
import type { ClipReader } from './clipReader'
import { type Stereo, silence } from './samples'

/** Shifts the pitch of a clip from stretch to stretch without a seam, and without coming late. */
export class PitchedReader {
  private shifter: PitchShifter
  private samples = new Float32Array(0)
  private first = 0

  /** `memory`: frames before a new stretch that are asked for once more. */
  constructor(
    private readonly reader: ClipReader,
    private readonly semitones: number,
    private readonly memory: number,
  ) {
    this.shifter = new PitchShifter(semitones)
  }

  async read(first: number, frames: number): Promise<Stereo> {
    const known = this.first + this.samples.length
    if (first < this.first || first > known || !this.samples.length) {
      this.shifter = new PitchShifter(this.semitones)
      this.first = first
      this.samples = new Float32Array(0)
      this.shift((await this.reader.read(first, PITCH_DELAY))[0])
    }
    const next = this.first + this.samples.length
    const missing = first + frames - next
    const fresh =
      missing > 0 ? this.shift((await this.reader.read(next + PITCH_DELAY, missing))[0]) : silence(0)[0]
    const kept = this.samples.subarray(Math.max(0, Math.min(first, next - this.memory) - this.first))
    const samples = new Float32Array(kept.length + fresh.length)
    samples.set(kept)
    samples.set(fresh, kept.length)
    this.samples = samples
    this.first = next - kept.length
    const wanted = samples.slice(first - this.first, first - this.first + frames)
    return [wanted, wanted]
  }

  private shift(input: Float32Array) {
    const output = new Float32Array(input.length)
    this.shifter.process(input, output)
    return output
  }
}
