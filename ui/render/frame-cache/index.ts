import { joinedSpans } from '@/common/basics'

/** A picture whose memory is given back at once when it is closed. */
export interface Frame {
  readonly width: number
  readonly height: number
  close(): void
}

/** Bounds are included. */
export interface FrameRun {
  start: number
  end: number
}

const MEGABYTE = 1024 ** 2
/** 2 GB, but never more than a quarter of the memory; browsers tell its gigabytes. */
const DEFAULT_MB = Math.min(
  2048,
  ((globalThis.navigator as { deviceMemory?: number } | undefined)?.deviceMemory ?? 8) * 256,
)

/**
 * The frames of a RAM preview, counted from the start of its range. It owns them up to a budget of memory; what was
 * used longest ago goes first.
 */
export class DecodedFrameCache {
  /** The least recently used first. */
  private readonly frames = new Map<number, Frame>()
  estimatedMemoryUsage = 0
  readonly maxMemoryBytes: number

  constructor(megabytes = DEFAULT_MB) {
    this.maxMemoryBytes = megabytes * MEGABYTE
  }

  estimateFrameSize = ({ width, height }: Pick<Frame, 'width' | 'height'>) => width * height * 4
  getMemoryUsageMB = () => this.estimatedMemoryUsage / MEGABYTE
  getFrameCount = () => this.frames.size
  has = (frameNumber: number) => this.frames.has(frameNumber)

  /** The frame belongs to the cache from then on; one that is asked for is to be drawn at once. */
  put(frameNumber: number, frame: Frame) {
    const size = this.estimateFrameSize(frame)
    this.drop(frameNumber)
    for (const oldest of this.frames.keys()) {
      if (this.estimatedMemoryUsage + size <= this.maxMemoryBytes) break
      this.drop(oldest)
    }
    this.frames.set(frameNumber, frame)
    this.estimatedMemoryUsage += size
  }

  get(frameNumber: number): Frame | null {
    const frame = this.frames.get(frameNumber)
    if (!frame) return null
    this.frames.delete(frameNumber)
    this.frames.set(frameNumber, frame)
    return frame
  }

  clear() {
    for (const frameNumber of [...this.frames.keys()]) this.drop(frameNumber)
  }

  /** Runs of consecutive frames, in their order. */
  getCachedRanges(): FrameRun[] {
    const frames = [...this.frames.keys()].map((frame) => [frame, frame] as const)
    return joinedSpans(frames, 1).map(([start, end]) => ({ start, end }))
  }

  /** The longest run, the first of equal ones. */
  getCachedRange = (): FrameRun | null =>
    this.getCachedRanges().reduce<FrameRun | null>(
      (best, run) => (best && run.end - run.start <= best.end - best.start ? best : run),
      null,
    )

  private drop(frameNumber: number) {
    const frame = this.frames.get(frameNumber)
    if (!frame) return
    // Closing it takes its size away.
    this.estimatedMemoryUsage -= this.estimateFrameSize(frame)
    this.frames.delete(frameNumber)
    frame.close()
  }
}

export const decodedFrameCache = new DecodedFrameCache()
