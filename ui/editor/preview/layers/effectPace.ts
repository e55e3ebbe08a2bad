import { EDITING_SIZE, PlayingSize } from './playingSize'

/** While playing, effects that draw slowly leave the page room for everything else. */
const SLOW_MS = 16
const SLOW_INTERVAL_MS = 50
/** A whole picture that takes longer waits until nothing changes any more. */
const SLOW_WHOLE_MS = 60
const RESTS_AFTER_MS = 200

/** How often and how finely one clip's effects are drawn in the editor. */
export class EffectPace {
  private readonly size = new PlayingSize()
  private at = 0
  private took = 0
  private tookWhole = 0
  private rest: ReturnType<typeof setTimeout> | undefined

  /** Whether a playing clip's next drawing has to wait for the rest of the page. */
  isTooSoon = () => this.took > SLOW_MS && performance.now() - this.at < SLOW_INTERVAL_MS

  /** Whether a picture that stands is drawn as in the film at once; else that is asked for later. */
  isWhole(drawWhole: () => void): boolean {
    this.stop()
    if (this.tookWhole < SLOW_WHOLE_MS) return true
    this.rest = setTimeout(drawWhole, RESTS_AFTER_MS)
    return false
  }

  stop = () => clearTimeout(this.rest)

  longestSide(isPlaying: boolean): number {
    if (!isPlaying) this.size.reset()
    return isPlaying ? this.size.longestSide : EDITING_SIZE
  }

  drawn(started: number, isWhole: boolean) {
    const took = performance.now() - started
    if (isWhole) {
      this.tookWhole = took
      return
    }
    this.at = started
    this.took = took
    this.size.note(took)
  }
}
