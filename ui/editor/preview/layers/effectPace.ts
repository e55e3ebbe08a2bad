/** Longer side of the picture that effects are drawn on while editing; a film gets all its pixels. */
export const EDITING_SIZE = 960
/** While playing it gives way, step by step, until the machine keeps up. */
const PLAYING_SIZES = [EDITING_SIZE, 720, 540, 400]
const TOO_SLOW_MS = 25
/** While playing, effects that draw slowly leave the page room for everything else. */
const SLOW_MS = 16
const SLOW_INTERVAL_MS = 50

/** How often and how finely one clip's effects are drawn in the editor. */
export class EffectPace {
  private at = 0
  private took = 0
  private step = 0

  /** Whether a playing clip's next drawing has to wait for the rest of the page. */
  isTooSoon = () => this.took > SLOW_MS && performance.now() - this.at < SLOW_INTERVAL_MS

  longestSide(isPlaying: boolean): number {
    if (!isPlaying) this.step = 0
    return PLAYING_SIZES[this.step]!
  }

  drawn(started: number) {
    this.at = started
    this.took = performance.now() - started
    if (this.took > TOO_SLOW_MS && this.step < PLAYING_SIZES.length - 1) this.step++
  }
}
