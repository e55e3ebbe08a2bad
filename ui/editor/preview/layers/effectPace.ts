import { EDITING_SIZE, PlayingSize } from './playingSize'

/** While playing, effects that draw slowly leave the page room for everything else. */
const SLOW_MS = 16
const SLOW_INTERVAL_MS = 50

/** How often and how finely one clip's effects are drawn in the editor. */
export class EffectPace {
  private readonly size = new PlayingSize()
  private at = 0
  private took = 0

  /** Whether a playing clip's next drawing has to wait for the rest of the page. */
  isTooSoon = () => this.took > SLOW_MS && performance.now() - this.at < SLOW_INTERVAL_MS

  longestSide(isPlaying: boolean): number {
    if (!isPlaying) this.size.reset()
    return isPlaying ? this.size.longestSide : EDITING_SIZE
  }

  drawn(started: number) {
    this.at = started
    this.took = performance.now() - started
    this.size.note(this.took)
  }
}
