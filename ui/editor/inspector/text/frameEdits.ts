import { finerThanHd, type Size } from '@/common/geometry'
import type { ClipProps } from '@/common/project'
import { isFittedText } from '@/common/text'
import { numberOf } from './TextProps'

export type TextFit = NonNullable<ClipProps['textFit']>

const FREE: TextFit = { fixed: false, autoWrap: false, autoSize: false }

/** The properties that make a text a paragraph in a box of its own, or a free text again. */
export const textBoxProps = ({ textFit }: ClipProps, box: Size | null): ClipProps =>
  box
    ? {
        textBoxWidth: box.width,
        textBoxHeight: box.height,
        paragraphMode: true,
        textBox: box,
        paragraphJustification: 'left',
        overflowBehavior: 'clip',
        // A frame that the text fits itself into would hide the box.
        ...(isFittedText({ textFit }) && { textFit: { ...textFit, ...FREE } }),
      }
    : {
        textBoxWidth: null,
        textBoxHeight: null,
        paragraphMode: false,
        textBox: null,
        paragraphJustification: null,
        overflowBehavior: null,
        // It would push a free text aside, where no row takes it back.
        indent: null,
      }

/** The picture as letters are measured, which are larger in a finer film than in HD. */
export function frameOfLetters(canvas: Size): Size {
  const finer = finerThanHd(canvas)
  return { width: canvas.width / finer, height: canvas.height / finer }
}

/** A frame as large as it was, or as most of the picture. */
function frameSize({ textFit }: ClipProps, canvas: Size): TextFit {
  const { width, height } = frameOfLetters(canvas)
  return { w: textFit?.w || Math.round(0.8 * width), h: textFit?.h || Math.round(0.3 * height) }
}

/** How a text fits itself; a paragraph does so in the frame that its box was. */
export function textFitProps(props: ClipProps, patch: TextFit, canvas: Size): ClipProps {
  const isNew = !isFittedText(props) && isFittedText({ textFit: patch })
  const textFit = {
    ...props.textFit,
    ...(patch.fixed && frameSize(props, canvas)),
    // A long title would lose both its ends, or become small.
    ...(isNew && Boolean(props.wrapToWidth) && { autoWrap: true }),
    ...patch,
  }
  const w = numberOf(props, 'textBoxWidth', 0)
  // In older films a fitted text can have a box as well, which isn't seen.
  if (!w || isFittedText(props) || !isFittedText({ textFit })) return { textFit }
  const h = numberOf(props, 'textBoxHeight', 0) || null
  return { ...textBoxProps(props, null), textFit: { ...textFit, fixed: true, autoWrap: true, w, h } }
}
