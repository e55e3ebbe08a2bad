/*
 * Keeps frames of many compositions in one store with one memory budget, under text keys. Storing
 * and reading build the same key, so a frame is found only with the rate it was stored under.
 * Invalidating and listing read the frame numbers back out of the keys and disregard the rate.
 */
import { type Frame, type FrameRun, FrameStore, runsOf } from './store'

const DEFAULT_MB = 512

/** Frames of nested compositions. Two clips may play one composition at different rates. */
export class PrecompFrameCache extends FrameStore<string> {
  constructor(megabytes = DEFAULT_MB) {
    super(megabytes)
  }

  /**
   * Frame 12 of `a` at 30 becomes `a:12@30`; without a rate, or with 0, it is `a:12`.
   */
  key = (compositionId: string, frameNumber: number, fps?: number) =>
    `${compositionId}:${frameNumber}${fps ? `@${fps}` : ''}`

  put = (compositionId: string, frameNumber: number, frame: Frame, fps?: number) =>
    this.store(this.key(compositionId, frameNumber, fps), frame)
  get = (compositionId: string, frameNumber: number, fps?: number) =>
    this.use(this.key(compositionId, frameNumber, fps))
  has = (compositionId: string, frameNumber: number, fps?: number) =>
    this.frames.has(this.key(compositionId, frameNumber, fps))

  invalidate = (compositionId: string) =>
    this.invalidateRange(compositionId, Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY)

  invalidateRange = (compositionId: string, first: number, last: number) => {
    for (const [key, number] of this.framesOf(compositionId))
      if (number >= first && number <= last) this.drop(key)
  }

  /**
   * The set lets a frame held at two rates count once; a repeated number would begin another run.
   */
  getCachedRanges = (compositionId: string): FrameRun[] =>
    runsOf(new Set(this.framesOf(compositionId).map(([, number]) => number)))

  private framesOf(compositionId: string): [key: string, frameNumber: number][] {
    const head = `${compositionId}:`
    // An id may hold a colon itself: `a:b:5` starts with `a:`, but its rest `b:5` shows that it
    // belongs to `a:b`. Parsing stops at the `@`.
    return [...this.frames.keys()]
      .filter((key) => key.startsWith(head) && !key.slice(head.length).includes(':'))
      .map((key) => [key, Number.parseInt(key.slice(head.length), 10)])
  }
}

export const precompFrameCache = new PrecompFrameCache()
