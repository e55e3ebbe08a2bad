import { type CaptionData, captionTitle } from '@/common/captions'
import { updateClipById } from '../ops/find'
import { merging } from '../reducer/definition'

export const captionActions = {
  /** A style is changed by its parts. */
  UPDATE_CAPTION: merging(
    (state, { clipId, caption }: { clipId: string; caption: CaptionData }) =>
      updateClipById(state, clipId, (clip) => ({
        ...clip,
        ...(caption.text !== undefined && { title: captionTitle(caption.text.replaceAll('\n', ' ')) }),
        captionData: {
          ...clip.captionData,
          ...caption,
          ...(caption.style && { style: { ...clip.captionData?.style, ...caption.style } }),
        },
      })),
    'Untertitel',
  ),
}
