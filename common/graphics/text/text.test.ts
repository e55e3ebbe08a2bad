/*
 * Checks what a text layer starts out with, how its style comes out at a given time, and how the
 * properties of a selector are read. Layers are built from a partial source plus overrides of
 * single text properties, and are then read back through textStyleAt. Selectors are built as bare
 * property groups, with no layer around them.
 */
import { describe, expect, test } from 'vitest'
import { makeKey } from '../keys/key'
import { makeGraphicLayer } from '../layers/create'
import { makeProperty, makePropertyGroup, updateGroup, updatePropertyAt } from '../model/tree'
import type { GraphicLeaf, TextSource } from '../model/types'
import { COMP, SECOND } from '../testing'
import { textSelectorAt, textStyleAt } from '.'

/**
 * Each entry of fields is merged into the leaf at its path, so a case can give only keys or only a
 * value and the rest of the leaf stays.
 */
const textLayer = (text: TextSource, fields: Record<string, Partial<GraphicLeaf>> = {}) =>
  Object.entries(fields).reduce(
    (layer, [field, more]) => updatePropertyAt(layer, `text/${field}`, (leaf) => ({ ...leaf, ...more })),
    makeGraphicLayer('text', { comp: COMP, source: { text } }),
  )

test('a new text keeps its defaults where the source names a field without a value', () => {
  // The explicit undefined matters: spreading the source over the defaults would wipe out the 72
  // expected below.
  const { source } = textLayer({ content: 'Größe', size: undefined })
  expect(source!.text).toEqual({ content: 'Größe', font: 'Inter', size: 72, color: '#ffffff', weight: 400 })
  // It is as large in the picture of a 4K graphic.
  const fine = makeGraphicLayer('text', { comp: { ...COMP, width: 3840, height: 2160 } })
  expect(fine.source!.text!.size).toBe(144)
})

describe('the style of a text at a time', () => {
  // Values lie one second apart, so leading(0, 40) is 0 at second 0 and 40 at second 1.
  const leading = (...values: number[]) => ({
    leading: { keys: values.map((value, second) => makeKey(second * SECOND, value)) },
  })

  // In the first case a straight way from 0 to 40 would pass 20; expecting 50 shows that a leading
  // of 0 isn't taken as a height of zero.
  test.each([
    [
      'automatic lines on the way to fixed ones',
      textLayer({ size: 50 }, leading(0, 40)),
      0.5,
      { leading: 50 },
    ],
    ['automatic lines all the time', textLayer({ size: 50 }, leading(0, 0)), 0.5, { leading: 'auto' }],
    ['no weight at all', textLayer({}, { weight: { value: 0 } }), 0, { weight: 400 }],
    [
      'a box without a width',
      textLayer({ box: { w: 9, h: 9 } }, { box: { value: [0, 100] } }),
      0,
      { box: undefined },
    ],
  ])('%s', (_, layer, seconds, style) => {
    // The leading box: undefined is for styles without that key, since toMatchObject wants an
    // expected key to be there even when its value is undefined.
    expect({ box: undefined, ...textStyleAt(layer, seconds * SECOND) }).toMatchObject(style)
  })

  test('follows an edit, and is the same record until one', () => {
    const layer = textLayer({ content: 'a' })
    // toBe compares identity, so equal but newly built records would fail here.
    expect(textStyleAt(layer, 0)).toBe(textStyleAt(layer, SECOND))
    const edited = updateGroup(layer, 'text', () => null)
    expect(textStyleAt({ ...edited, source: { text: { content: 'b' } } }, 0).content).toBe('b')
  })
})

test('a selector counts in percent unless it says "index", and unknown kinds select nothing', () => {
  const selector = (kind: string, units: string) =>
    textSelectorAt(
      makePropertyGroup('ts', 'S', [makeProperty('kind', 'K', kind), makeProperty('units', 'U', units)]),
      0,
    )
  // The capital letter makes the unit unknown, so it falls back to percent, and the end that the
  // group doesn't name becomes 100.
  expect(selector('range', 'Index')).toMatchObject({ units: 'percent', end: 100 })
  expect(selector('range', 'index')).toMatchObject({ units: 'index' })
  expect(selector('expression', 'index')).toBeNull()
})
