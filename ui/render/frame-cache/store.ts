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

/** Runs of consecutive numbers, in their order. */
export function runsOf(numbers: Iterable<number>): FrameRun[] {
  const runs: FrameRun[] = []
  for (const number of [...numbers].sort((a, b) => a - b)) {
    const last = runs.at(-1)
    if (last && number === last.end + 1) last.end = number
    else runs.push({ start: number, end: number })
  }
  return runs
}

/** Owns frames up to a budget of memory; what was used longest ago goes first. */
export class FrameStore<Key> {
  /** The least recently used first. */
  protected readonly frames = new Map<Key, Frame>()
  estimatedMemoryUsage = 0
  readonly maxMemoryBytes: number

  constructor(megabytes: number) {
    this.maxMemoryBytes = megabytes * MEGABYTE
  }

  estimateFrameSize = ({ width, height }: Pick<Frame, 'width' | 'height'>) => width * height * 4

  clear = () => {
    for (const key of [...this.frames.keys()]) this.drop(key)
  }

  getMemoryUsageMB = () => this.estimatedMemoryUsage / MEGABYTE
  getFrameCount = () => this.frames.size

  protected store(key: Key, frame: Frame) {
    const size = this.estimateFrameSize(frame)
    this.drop(key)
    for (const oldest of this.frames.keys()) {
      if (this.estimatedMemoryUsage + size <= this.maxMemoryBytes) break
      this.drop(oldest)
    }
    this.frames.set(key, frame)
    this.estimatedMemoryUsage += size
  }

  protected use(key: Key): Frame | null {
    const frame = this.frames.get(key)
    if (!frame) return null
    this.frames.delete(key)
    this.frames.set(key, frame)
    return frame
  }

  protected drop(key: Key) {
    const frame = this.frames.get(key)
    if (!frame) return
    // Closing it takes its size away.
    this.estimatedMemoryUsage -= this.estimateFrameSize(frame)
    this.frames.delete(key)
    frame.close()
  }
}
