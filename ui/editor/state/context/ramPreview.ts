import type { DecodedFrameCache, Frame } from '@/ui/render/frame-cache'

/** What the clock needs of the cache that keeps decoded frames. */
export type FrameCache = Pick<
  DecodedFrameCache,
  'has' | 'put' | 'clear' | 'getCachedRange' | 'getCachedRanges'
>

export type RenderFrame = (
  frameIndex: number,
  time: number,
) => Promise<Frame | null | undefined> | Frame | null | undefined
