import { runJob } from '@/host/media'

interface CountedJob {
  /** Frames that it has to write. */
  count: number
  onFrames(count: number): void
  /** Leaves the processor to windows that draw. */
  background?: boolean
  signal: AbortSignal
}

/** Has FFmpeg make a part of a film, and tells of its frames as they come. One that lacks some is none. */
export async function runCounted(args: readonly string[], { count, onFrames, ...run }: CountedJob) {
  let written = 0
  const tell = (frames: number) => {
    onFrames(frames - written)
    written = frames
  }
  try {
    await runJob(['-stats_period', '0.2', ...args], { ...run, onProgress: ({ frames }) => tell(frames) })
    if (written !== count) throw new Error(`${written} of ${count} frames were written`)
  } catch (error) {
    tell(0)
    throw error
  }
}
