import { type Frame, type FrameRun, FrameStore, runsOf } from './store'

const DEFAULT_MB = 2048

/** The frames of a RAM preview, counted from the start of its range. */
export class DecodedFrameCache extends FrameStore<number> {
  constructor(megabytes = DEFAULT_MB) {
    super(megabytes)
  }

  /** The frame belongs to the cache from then on; one that is asked for is to be drawn at once. */
  put = (frameNumber: number, frame: Frame) => this.store(frameNumber, frame)
  get = (frameNumber: number) => this.use(frameNumber)
  has = (frameNumber: number) => this.frames.has(frameNumber)

  getCachedRanges = (): FrameRun[] => runsOf(this.frames.keys())

  /** The longest run, the first of equal ones. */
  getCachedRange = (): FrameRun | null =>
    this.getCachedRanges().reduce<FrameRun | null>(
      (best, run) => (best && run.end - run.start <= best.end - best.start ? best : run),
      null,
    )
}

export const decodedFrameCache = new DecodedFrameCache()
