/*
 * Describes a text layer as the properties of a text clip, read from its style at the start of the
 * span. Changes of the words inside the span are returned next to them as timed values. Whatever
 * these two can't express is named in a list of German labels, so that a caller can tell what the
 * clip lacks.
 */
import type { TimelineClip } from '@/common/project'
import { ticksToSeconds } from '@/common/time'
import { inTimeOrder } from '../keys/key'
import { isAnimated, steppedValueAt } from '../keys/value'
import { findGroup, findProperty, isPropertyGroup } from '../model/tree'
import type { GraphicLayer, GraphicProperty } from '../model/types'
import { textAnimatorGroups } from '../text/animators'
import { hasIndents, textStyleAt } from '../text/style'
import type { Span } from './keyframes'

/**
 * Every kind of justified text becomes the single value 'full'.
 */
const JUSTIFIED = /^justify/

/** A clip without any text shows its title. */
const shown = (text: unknown) => String(text) || ' '

/** Words that follow each other, times counted from the clip's start. */
function wordsOver(layer: GraphicLayer, { start, end }: Span): TimelineClip['sourceTextKeyframes'] {
  const content = findProperty(layer, 'text/content')
  // Both ends are left out: the value at the start is sampled anyway, and the end no longer
  // belongs to the span. With keys at 10, 15 and 20 in a span from 10 to 20 only 15 counts, and
  // the result has entries for 10 and 15.
  const later = (content?.keys ?? []).filter(({ t }) => t > start && t < end)
  if (!content || later.length === 0) return undefined
  // The first entry has time 0, so the clip has words before the first change comes.
  return [start, ...inTimeOrder(later).map(({ t }) => t)].map((t) => ({
    time: ticksToSeconds(t - start),
    value: shown(steppedValueAt(content, t)),
  }))
}

export function textLook(layer: GraphicLayer, span: Span) {
  const style = textStyleAt(layer, span.start)
  const { size, tracking, leading, box, align, strokeWidth } = style
  const group = findGroup(layer.root, 'text')
  const lost: string[] = []
  if (textAnimatorGroups(layer).length > 0) lost.push('Textanimatoren')
  // Animated content is no loss because wordsOver carries it. Groups pass without a look inside.
  const isHeld = (entry: GraphicProperty) =>
    isPropertyGroup(entry) || entry.matchName === 'content' || !isAnimated(entry)
  if (group && !group.children.every(isHeld)) lost.push('Animierte Schrift')
  // Empty text is left out, as its alignment can't be seen.
  if (!box && align !== 'center' && style.content.length > 0) lost.push('Ausrichtung von Texten ohne Rahmen')
  if (style.baselineShift !== 0 || style.caps === 'smallCaps') lost.push('Kapitälchen und Grundlinienversatz')
  if (hasIndents(style)) lost.push('Einzüge und Absatzabstände')
  // Optional properties are missing rather than set to a default. Tracking of 50 at size 40 gives
  // a letterSpacing of 2, and a leading of 60 at that size a lineHeight of 1.5; size 0 must not
  // reach that division.
  return {
    lost,
    words: wordsOver(layer, span),
    props: {
      text: shown(style.content),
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
