import { fontFamilyStack } from '@/common/fonts'
import type { ClipProps } from '@/common/project'
import { drawnWeight } from '../fonts'
import { codePointLength, defaultTextMeasure, fitFontString, type TextMeasure } from './measure'
import { applyTextTransform, isItalic } from './tokens'

/** The letters that a title is drawn in: their font, what becomes of its words, and how wide those are. */
export function lettersOf(
  props: ClipProps,
  text: string,
  fontSize: number,
  measure: TextMeasure = defaultTextMeasure(),
) {
  const family = fontFamilyStack(props.fontFamily, text)
  const font = fitFontString(isItalic(props.fontStyle), drawnWeight(props), fontSize, family)
  const spacing = Number(props.letterSpacing) || 0
  const drawn = (piece: string) => applyTextTransform(piece, props)
  const widthOf = (piece: string) => measure(drawn(piece), font) + spacing * codePointLength(drawn(piece))
  return { font, widthOf }
}
