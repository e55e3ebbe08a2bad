import type { Frame } from '@/ui/render/frame-cache'

export interface FrameRange {
  start: number
  end: number
}

/** What the clock needs of the cache that keeps decoded frames. */
export interface FrameCache {
  has(key: number): boolean
  put(key: number, frame: Frame): void
  clear(): void
  getCachedRange(): FrameRange | null
  getCachedRanges(): FrameRange[]
}

export type RenderFrame = (
  frameIndex: number,
  time: number,
) => Promise<Frame | null | undefined> | Frame | null | undefined
