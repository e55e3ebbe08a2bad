import type { Stereo } from './samples'

/** Seconds from one grain of sound to the next; each lasts twice as long. */
const HOP = 0.01
/** Seconds around its place in which the best fitting grain is sought. */
const SEARCH = 0.015
const COARSE = 4

/**
 * Plays sound faster or slower at its own pitch: short grains are laid over each other where their waves fit.
 * Chosen places are kept, so that a stretch that is asked for again sounds the same.
 */
export class PitchKeeper {
  readonly hop: number
  private readonly search: number
  private places: number[] = []
  /** Number of the grain that `places` begins with. */
  private base = 0

  /** `placeAt` gives the source frame that belongs to a frame of the clip. */
  constructor(
    rate: number,
    private readonly placeAt: (frame: number) => number,
  ) {
    this.hop = Math.round(rate * HOP)
    this.search = Math.round(rate * SEARCH)
  }

  /** Source frames needed around those that `placeAt` names. */
  get margin() {
    return this.search + 3 * this.hop
  }

  private grains(first: number, frames: number) {
    return { from: Math.floor(first / this.hop), to: Math.ceil((first + frames) / this.hop) }
  }

  /** The source frames from which a stretch of the clip is made. */
  needs(first: number, frames: number): { from: number; to: number } {
    const { from, to } = this.grains(first, frames)
    const places = []
    for (let grain = from - 1; grain <= to; grain++) places.push(this.placeAt(grain * this.hop))
    return {
      from: Math.floor(Math.min(...places)) - this.margin,
      to: Math.ceil(Math.max(...places)) + this.margin,
    }
  }

  /** Adds frames of the clip from `first` on to `target`; `source` begins at the source frame `begins`. */
  render(source: Stereo, begins: number, target: Stereo, first: number, frames: number, at: number): void {
    const { hop } = this
    const { from, to } = this.grains(first, frames)
    if (from < this.base || from > this.base + this.places.length) {
      this.base = from
      this.places = []
    }
    const mono = source[0].map((sample, i) => sample + source[1][i]!)
    for (let grain = from; grain <= to; grain++) {
      const place = (this.places[grain - this.base] ??= this.choose(mono, begins, grain))
      const start = (grain - 1) * hop
      const low = Math.max(first, start)
      const high = Math.min(first + frames, start + 2 * hop)
      for (let frame = low; frame < high; frame++) {
        const weight = 0.5 * (1 - Math.cos((Math.PI * (frame - start)) / hop))
        const from = place - begins + frame - start - hop
        for (const side of [0, 1] as const)
          target[side][at + frame - first]! += weight * (source[side][from] ?? 0)
      }
    }
  }

  /** The place near the wanted one where the sound goes on most like the grain before. */
  private choose(mono: Float32Array, begins: number, grain: number): number {
    const wanted = Math.round(this.placeAt(grain * this.hop))
    const before = this.places[grain - 1 - this.base]
    if (before === undefined) return wanted
    const follows = before - begins
    const likeness = (place: number, step: number) => {
      let [product, power] = [0, 1e-9]
      for (let i = 0, k = place - begins - this.hop; i < this.hop; i += step, k += step) {
        const sample = mono[k] ?? 0
        product += sample * (mono[follows + i] ?? 0)
        power += sample * sample
      }
      return product / Math.sqrt(power)
    }
    const best = (from: number, to: number, step: number, start: number) => {
      let [found, value] = [start, likeness(start, step)]
      for (let place = from; place <= to; place += step) {
        const next = likeness(place, step)
        if (next > value) [found, value] = [place, next]
      }
      return found
    }
    const near = best(wanted - this.search, wanted + this.search, COARSE, wanted)
    return best(near - COARSE + 1, near + COARSE - 1, 1, near)
  }
}
