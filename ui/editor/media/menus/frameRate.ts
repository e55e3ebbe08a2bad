export const VFR_TARGET_RATES = [23.976, 24, 25, 29.97, 30, 50, 59.94, 60]

/** The usual rate next to a measured one; the smaller on a tie. */
export const suggestedRate = (fps: number | null | undefined): number =>
  fps
    ? VFR_TARGET_RATES.reduce((best, rate) => (Math.abs(rate - fps) < Math.abs(best - fps) ? rate : best))
    : 30

/** Beside the source: a/clip.mov at 25 gives a/clip_cfr25.mp4. */
export const constantRatePath = (source: string, rate: number, extension = '.mp4'): string =>
  `${source.replace(/\.[^./\\]+$/, '')}_cfr${rate}${extension}`
