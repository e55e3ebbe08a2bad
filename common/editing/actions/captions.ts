/*
 * Merges the caption in the payload over the one that the clip has, field by field, and keeps the
 * clip's title in step with its text.
 */
import { type CaptionData, captionTitle } from '@/common/captions'
import { withText } from '@/common/text'
import { merging } from '../reducer/definition'
import { onClip } from './clipField'

export const captionActions = {
  /** A style is changed by its parts. */
  UPDATE_CAPTION: merging(
    onClip((found, { caption }: { caption: CaptionData }) => {
      const { text, style } = caption
      const clip = { ...found, captionData: found.captionData ?? {} }
      const said = text === undefined ? clip : { ...withText(clip, text), title: captionTitle(text) }
      // Spread last into the result, since the payload's own partial style would otherwise replace
      // the whole one.
      const styled = style && { style: { ...clip.captionData.style, ...style } }
      return { ...said, captionData: { ...said.captionData, ...caption, ...styled } }
    }),
    'Untertitel',
  ),
}
