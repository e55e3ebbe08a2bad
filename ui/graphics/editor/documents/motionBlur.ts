import { type GraphicCompBody, type MotionBlurSettings, normalizeMotionBlur } from '@/common/graphics'

/** What changes only some of a composition's motion blur. */
export const motionBlurParams = (
  { motionBlur }: GraphicCompBody,
  compId: string,
  change: Partial<MotionBlurSettings>,
) => ({ compId, motionBlur: { ...normalizeMotionBlur(motionBlur), ...change } })
