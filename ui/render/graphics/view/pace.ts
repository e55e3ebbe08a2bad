import type { CompFrame } from '@/common/graphics'

/** What a picture may take while others follow it. */
const BUDGET_MS = 16
const FEWEST = 2
const USUAL = 16

/** Moments that a frame's blurred movements are drawn from, also within its compositions; 0 where nothing is blurred. */
export const momentsIn = ({ motionSamples = [], layers }: CompFrame): number =>
  Math.max(
    motionSamples.length,
    ...layers.map(({ source }) => (source.kind === 'precomp' ? momentsIn(source.frame) : 0)),
  )

/** How many moments of a blurred movement there is time for. */
export class BlurPace {
  private most = Number.POSITIVE_INFINITY

  /** After a picture with so many moments. */
  took(ms: number, samples = USUAL) {
    this.most = ms > 0 ? Math.max(FEWEST, Math.floor((samples * BUDGET_MS) / ms)) : Number.POSITIVE_INFINITY
  }

  /** Nothing when there is time for all. */
  get limit(): number | undefined {
    return this.most < USUAL ? this.most : undefined
  }
}
