/*
 * Checks two promises of the shape model: older single-shape contents turn into nested items with
 * repeatable addresses, and a newly built star gets the right geometry. The legacy layers come
 * from one helper, go through the migration or its outline, and are then looked up by path or by
 * item kind.
 */
import { describe, expect, test } from 'vitest'
import { makeKey } from '../keys/key'
import { makeGraphicLayer } from '../layers/create'
import { findProperty, updatePropertyAt } from '../model/tree'
import { COMP } from '../testing'
import { buildShapeContents, copySourceOf, findItem, migrateLegacyContents, shapeContentsOutline } from '.'

/**
 * The fixed ids 'L' and 'k' are what make exact paths and keys testable. A trimEnd below 100 cuts
 * the outline.
 */
const legacy = (trimEnd: number) => {
  const layer = { ...makeGraphicLayer('shape', { comp: COMP, legacyContents: true }), id: 'L' }
  const trimmed = updatePropertyAt(layer, 'contents/trim/end', (leaf) => ({ ...leaf, value: trimEnd }))
  const keys = [makeKey(0, '#ff0000', 'k')]
  return updatePropertyAt(trimmed, 'contents/fill/color', (leaf) => ({ ...leaf, keys }))
}

describe('contents of older documents', () => {
  test('become items whose addresses are the same each time', () => {
    const layer = legacy(100)
    const first = migrateLegacyContents(layer)
    // The clone shares no object with the first layer, so equal results show that item ids do not
    // depend on object identity or chance.
    expect(migrateLegacyContents(structuredClone(layer))).toEqual(first)
    const path = 'contents/sh_L_g/items/sh_L_f/color'
    const { contents } = shapeContentsOutline(layer)
    const root = { ...layer.root, children: [contents!] }
    expect(findProperty({ root }, path)).toMatchObject({ uid: `L:${path}`, keys: [{ id: 'k' }] })
  })

  test('keep the whole fill where only the outline is trimmed', () => {
    const { items } = shapeContentsOutline(legacy(40))
    const kinds = items.map((group) => group.items!.map(({ kind }) => kind))
    expect(kinds).toEqual([
      ['rect', 'trim', 'stroke'],
      ['rect', 'fill'],
    ])
    // The rect beside the fill records the outline's rect as the one it was copied from.
    expect(copySourceOf(items[1]!.items![0]!.node)).toBe(items[0]!.items![0]!.id)
  })
})

test('a star of 100 px is a star of radius 50 in a group that is scaled to its size', () => {
  const contents = buildShapeContents({ type: 'star', innerRatio: 0.4 }, { layerId: 'L' })
  const star = { root: findItem(contents, ['sh_L_g', 'sh_L_sg', 'sh_L_s'])! }
  // Half of 100 gives the outer radius 50, and 50 × 0.4 gives the inner 20.
  expect([findProperty(star, 'outer')!.value, findProperty(star, 'inner')!.value]).toEqual([50, 20])
  const group = { root: findItem(contents, ['sh_L_g', 'sh_L_sg'])! }
  expect(findProperty(group, 'transform/scale')!.value).toEqual([200, 200])
})
