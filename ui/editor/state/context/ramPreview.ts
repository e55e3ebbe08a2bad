interface CachedFrame {
  width: number
  height: number
  close(): void
}

export interface FrameRange {
  start: number
  end: number
}

/** What the clock needs of the cache that keeps decoded frames. */
export interface FrameCache {
  has(key: number): boolean
  put(key: number, frame: CachedFrame): void
  clear(): void
  getCachedRange(): FrameRange | null
  getCachedRanges(): FrameRange[]
}

export type RenderFrame = (
  frameIndex: number,
  time: number,
) => Promise<CachedFrame | null | undefined> | CachedFrame | null | undefined
