import { type CaptionData, captionTitle } from '@/common/captions'
import { withText } from '@/common/text'
import { updateClipById } from '../ops/find'
import { merging } from '../reducer/definition'

export const captionActions = {
  /** A style is changed by its parts. */
  UPDATE_CAPTION: merging(
    (state, { clipId, caption }: { clipId: string; caption: CaptionData }) =>
      updateClipById(state, clipId, (found) => {
        const { text, style } = caption
        const clip = { ...found, captionData: found.captionData ?? {} }
        const said = text === undefined ? clip : { ...withText(clip, text), title: captionTitle(text) }
        return {
          ...said,
          captionData: {
            ...said.captionData,
            ...caption,
            ...(style && { style: { ...clip.captionData.style, ...style } }),
          },
        }
      }),
    'Untertitel',
  ),
}
