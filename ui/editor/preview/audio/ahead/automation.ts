/** Seconds between two points; the parameter moves straight from one to the next. */
const STEP = 0.01

export type ClockMap = (timelineTime: number) => number

/** Lets a parameter follow a function of the timeline's time, planned a little ahead of what is heard. */
export class Automation {
  private until = Number.NaN
  private last = 0
  private isFlat = false

  constructor(private readonly parameter: AudioParam) {}

  /** Plans on, from `from` at the earliest, up to `to`. `at` is the clock of the audio context. */
  extend(valueAt: (time: number) => number, from: number, to: number, at: ClockMap): void {
    if (Number.isNaN(this.until)) {
      this.until = from
      this.last = valueAt(from)
      this.isFlat = true
      this.parameter.setValueAtTime(this.last, at(from))
    }
    for (; this.until < to; this.until += STEP) {
      const value = valueAt(this.until + STEP)
      if (value !== this.last) {
        if (this.isFlat) this.parameter.setValueAtTime(this.last, at(this.until))
        this.parameter.linearRampToValueAtTime(value, at(this.until + STEP))
      }
      this.isFlat = value === this.last
      this.last = value
    }
  }

  /** Forgets what was planned from a moment on. The next `extend` glides on from the value that it has then. */
  cut(time: number, at: ClockMap): void {
    if (!(this.until > time)) return
    this.parameter.cancelAndHoldAtTime(at(time))
    this.until = time
    this.last = Number.NaN
    this.isFlat = false
  }
}
