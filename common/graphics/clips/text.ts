import type { ClipProps } from '@/common/project'
import { isAnimated } from '../keys/value'
import { findGroup, isPropertyGroup } from '../model/tree'
import type { GraphicLayer } from '../model/types'
import { textAnimatorGroups } from '../text/animators'
import { hasIndents, textStyleAt } from '../text/style'

const JUSTIFIED = /^justify/

/** A text layer's words and typography at one moment, as properties of a text clip. */
export function textLook(layer: GraphicLayer, t: number): { props: ClipProps; lost: string[] } {
  const style = textStyleAt(layer, t)
  const { size, tracking, leading, box, align, strokeWidth } = style
  const group = findGroup(layer.root, 'text')
  const lost: string[] = []
  if (textAnimatorGroups(layer).length > 0) lost.push('Textanimatoren')
  if (group?.children.some((entry) => !isPropertyGroup(entry) && isAnimated(entry)))
    lost.push('Animierte Schrift')
  if (!box && align !== 'center' && style.content.length > 0) lost.push('Ausrichtung von Texten ohne Rahmen')
  if (style.baselineShift !== 0 || style.caps === 'smallCaps') lost.push('Kapitälchen und Grundlinienversatz')
  if (hasIndents(style)) lost.push('Einzüge und Absatzabstände')
  return {
    lost,
    props: {
      // A clip without any text shows its title.
      text: style.content || ' ',
      fontFamily: style.font,
      fontSize: size,
      fontWeight: style.weight,
      fontStyle: style.italic ? 'italic' : 'normal',
      color: style.color,
      textAlign: JUSTIFIED.test(align) ? 'full' : align,
      ...(tracking !== 0 && { letterSpacing: (tracking * size) / 1000 }),
      ...(leading !== 'auto' && size > 0 && { lineHeight: leading / size }),
      ...(style.caps === 'allCaps' && { textTransform: 'uppercase' }),
      ...(box && { textBoxWidth: box.w, textBoxHeight: box.h }),
      ...(strokeWidth > 0 && {
        outlineColor: style.strokeColor,
        outlineWidth: style.strokeOverFill ? strokeWidth : strokeWidth / 2,
        paintOrder: style.strokeOverFill ? 'fill stroke' : 'stroke fill',
      }),
    },
  }
}
