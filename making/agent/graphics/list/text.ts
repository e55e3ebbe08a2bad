/*
 * Describes what only text layers have: the text, the style fields that differ from the default,
 * the text box and the animators. Style and box are read at time t, while animators are told by
 * their structure alone.
 */
import { filterValues, hundredths, mapValues } from '@/common/basics'
import {
  animatorName,
  animatorProperties,
  animatorSelectors,
  childGroups,
  DEFAULT_TEXT_STYLE,
  findLeafProperty,
  type GraphicLayer,
  leavesOf,
  textAnimatorGroups,
  textStyleAt,
  valuesEqual,
} from '@/common/graphics'
import { roundedValue } from './items'

export function describeTextLayer(layer: GraphicLayer, t: number) {
  // Content and box get fields of their own, so they are taken out before the rest is compared
  // with the default style.
  const { content, box, ...style } = textStyleAt(layer, t)
  const usual: Readonly<Record<string, unknown>> = DEFAULT_TEXT_STYLE
  // If the default size were 60 and the layer had 60, size would be left out; a reader has to take
  // a missing field as the default.
  const fields = filterValues(style, (value, name) => !valuesEqual(value, usual[name]))
  // An animator without a group of properties gets an empty list, and a selector without a kind is
  // told by its own name.
  const animators = textAnimatorGroups(layer).map((group) => {
    const [properties, selectors] = [animatorProperties(group), animatorSelectors(group)]
    return {
      id: group.matchName,
      name: animatorName(group),
      properties: properties ? leavesOf(properties).map(({ matchName }) => matchName) : [],
      selectors: childGroups(selectors).map(
        (selector) => findLeafProperty(selector, 'kind')?.value ?? selector.matchName,
      ),
    }
  })
  return {
    text: content,
    ...(Object.keys(fields).length > 0 && { textFields: mapValues(fields, (one) => roundedValue(one)) }),
    ...(box && { textBox: { w: hundredths(box.w), h: hundredths(box.h) } }),
    ...(animators.length > 0 && { textAnimators: animators }),
  }
}
