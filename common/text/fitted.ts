import type { ClipProps } from '@/common/project'

/** Whether a text fits itself into a frame. One that was taken back leaves its size for the next time. */
export const isFittedText = ({ textFit }: ClipProps): boolean =>
  Boolean(textFit?.fixed || textFit?.autoWrap || textFit?.autoSize)
